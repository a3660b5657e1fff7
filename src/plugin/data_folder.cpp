#include "plugin/data_folder.h"

#include "framework/file.h"
#include "framework/threads/application.h"
#include "music/libraries.h"

namespace {

constexpr std::string_view product_folder = "/Quorvane";

}

PString find_data_folder(const PApplication& application)
{
    PString alternative = application.alternative_base_folder + product_folder;
    if (!application.alternative_base_folder.IsEmpty() && PFile(alternative).IsFolder())
        return alternative;
    return application.GetCommonDocumentsFolder() + product_folder;
}

bool open_data_folder(PApplication& application)
{
    PString folder = find_data_folder(application);
    // What can't be copied may be there from another time.
    if (install_libraries(folder) != 0 && !PFile(folder + "/DB").IsFolder())
        return false;
    application.data_folder = folder;
    application.LoadSettingsFile(folder + settings_subfolder + "/settings");
    return true;
}
