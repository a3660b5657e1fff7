#include "framework/threads/application.h"

#include "framework/buffer.h"
#include "framework/file.h"
#include "platform/folders.h"
#include "platform/message_box.h"

namespace {

constexpr uint32_t packed_settings = fourcc("Sett");

}

PApplication::PApplication()
    : PLooper("APP"), documents_folder_(platform::documents_folder()),
      common_documents_folder_(platform::public_documents_folder()),
      temporary_folder_(platform::temp_folder())
{
}

PApplication::~PApplication()
{
    Quit();
    if (is_saved_at_end_)
        SaveSettingsFile(Save::last);
}

int PApplication::LoadSettingsFile(const PString& path)
{
    if (path == settings_file_)
        return 0;
    settings_file_ = path;
    PBuffer file;
    if (file.ReadFile(path) != 0)
        return -1;

    PBuffer unpacked;
    bool is_packed = file.PeekUInt32() == packed_settings;
    if (is_packed)
        unpacked.Uncompress(file, PBuffer::Tag::still_ahead);
    const PBuffer& content = is_packed ? unpacked : file;
    int result = settings.Unflatten(content.Data(), content.Size());
    settings.RemovePointers();
    return result;
}

int PApplication::SaveSettingsFile(Save save)
{
    is_saved_at_end_ = save == Save::interim;
    if (settings_file_.IsEmpty())
        return -1;

    PBuffer content;
    settings.Flatten(content);
    PBuffer file;
    make_directories(settings_file_.GetDirectory());
    if (content.Compress(file, packed_settings) == 0 && file.WriteFile(settings_file_) == 0)
        return 0;
    platform::show_message_box("File Write Error",
        PString::Format("Cannot save settings file into\n%s", settings_file_.CStr()).CStr());
    return -1;
}
