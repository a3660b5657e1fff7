#include "framework/database_paths.h"

#include "framework/list.h"

namespace {

constexpr std::string_view harmless_dot = "\u2024";

PString without_leading_dot(const PString& name)
{
    return name.StartsWith(".") ? PString(harmless_dot) + name.PtrAt(1) : name;
}

}

PString folders_of_group(const PString& group)
{
    TObjectList<PString*> levels;
    group.Replace("/", "^").EncodeFilePath().Split(levels, '\\');
    PString folders;
    for (const PString* level : levels) {
        if (!level->IsEmpty())
            folders = folders + "/" + without_leading_dot(*level);
    }
    return folders;
}

PString group_of_folders(const PString& folders)
{
    PString group = folders.Replace("/", "\\").Replace("^", "/").DecodeFileName();
    group.ReplaceAll(PString("\\") + harmless_dot, "\\.");
    return group.View().substr(group.StartsWith("\\"));
}

PString file_title(const PString& item_name, bool has_group)
{
    PString title = item_name.Replace("/", "^");
    title = has_group ? title.EncodeFileName() : title.Replace("\\", PString("\\").EncodeFileName());
    return title.IsEmpty() ? PString("_") : without_leading_dot(title);
}

PString restore_time_signatures(const PString& name)
{
    constexpr std::string_view signatures[] = {
        "1/2", "1/8", "2/4", "3/4", "3/8", "3/16", "4/4", "5/4", "6/8"};
    PString restored = name;
    for (std::string_view signature : signatures) {
        for (const char* slash : {"-", "~"})
            restored.ReplaceAll(PString(signature).Replace("/", slash), signature);
    }
    return restored;
}
