#include "framework/threads/application.h"

#include "framework/buffer.h"
#include "framework/file.h"
#include "platform/folders.h"
#include "platform/message_box.h"

namespace {

constexpr uint32_t packed_settings = fourcc("Sett");

// A missing file leaves the settings as they are.
int read_settings(const PString& path, PMessage& settings)
{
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

}

struct PApplication::LastChanges {
    static std::shared_ptr<LastChanges> Get()
    {
        static std::mutex getting;
        static std::weak_ptr<LastChanges> current;
        std::lock_guard guard(getting);
        std::shared_ptr<LastChanges> changes = current.lock();
        if (!changes)
            current = changes = std::make_shared<LastChanges>();
        return changes;
    }

    std::mutex mutex;
    PMessage settings;
};

PApplication::PApplication()
    : PLooper("APP"), last_changes_(LastChanges::Get()), documents_folder_(platform::documents_folder()),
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
    int result = read_settings(path, settings);
    stored_settings_ = result == 0 ? settings : PMessage();
    return result;
}

void PApplication::RefreshSettings()
{
    PMessage stored;
    if (read_settings(settings_file_, stored) == 0) {
        PMessage newest = stored;
        newest.TakeChanges(stored_settings_, settings);
        settings = std::move(newest);
        stored_settings_ = std::move(stored);
    }
    TakeLastChanges();
}

void PApplication::SettingChanged(const PMessage& change)
{
    std::lock_guard guard(last_changes_->mutex);
    last_changes_->settings.TakeChanges({}, change);
}

void PApplication::TakeLastChanges(PMessage& target) const
{
    std::lock_guard guard(last_changes_->mutex);
    target.TakeChanges({}, last_changes_->settings);
}

int PApplication::SaveSettingsFile(Save save)
{
    is_saved_at_end_ = save == Save::interim;
    if (settings_file_.IsEmpty())
        return -1;

    if (StoreChanges())
        return 0;
    platform::show_message_box("File Write Error",
        PString::Format("Cannot save settings file into\n%s", settings_file_.CStr()).CStr());
    return -1;
}

bool PApplication::StoreChanges()
{
    static std::mutex mutex; // of all instances, from reading the file to writing it
    std::lock_guard guard(mutex);
    PMessage newest;
    read_settings(settings_file_, newest);
    newest.TakeChanges(stored_settings_, settings);
    TakeLastChanges(newest); // also one back to what this instance has read

    PBuffer content;
    newest.Flatten(content);
    PBuffer file;
    make_directories(settings_file_.GetDirectory());
    if (content.Compress(file, packed_settings) != 0 || file.WriteFile(settings_file_) != 0)
        return false;
    stored_settings_ = settings;
    return true;
}
