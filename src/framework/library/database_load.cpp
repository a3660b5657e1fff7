#include "framework/library/database.h"

#include "framework/library/database_paths.h"
#include "framework/library/packed_file.h"
#include "framework/library/property_list.h"
#include "platform/files.h"

#include <algorithm>

namespace {

constexpr size_t deepest_folder = 12;

// Packed or not, binary content begins with "VZBN", or with the same bytes in reverse.
bool is_binary_tag(uint32_t tag)
{
    return tag == fourcc("NBZV") || tag == fourcc("VZBN");
}

// Packed or not, a file of a binary library may hold text. Older files of phrases begin with their first one.
bool holds_binary_items(const PBuffer& content)
{
    return is_binary_tag(content.PeekUInt32()) || content.PeekUInt32() == fourcc("PDef");
}

bool is_blank(std::string_view line)
{
    return line.find_first_not_of(" \t") == std::string_view::npos;
}

PString group_of_file(const PString& library_folder, const PString& path)
{
    PString folder = path.GetDirectory();
    if (!folder.StartsWith(library_folder + "/"))
        return {};
    return group_of_folders(folder.View().substr(library_folder.Length()));
}

// Older records have their group under another name, with slashes between its levels.
PString group_of_record(TaggedRecord& record, const PString& otherwise)
{
    if (record.IndexOf("group2") >= 0)
        return record.GetValue("group2");
    if (record.IndexOf("group") < 0)
        return otherwise;
    PString group = record.GetValue("group").Replace("/", "\\").Replace("^", "/");
    record.ReplaceValue("group", "group2", group);
    return group;
}

PString title_of_file(const PString& path)
{
    PString name = path.GetFileName();
    std::string_view title = name.View().substr(0, name.View().rfind('.'));
    return title.substr(title.starts_with("MIDI_") ? 5 : 0);
}

}

struct Database2::Scan {
    PString library_folder;
    PString pattern;
    std::vector<platform::PathInfo> way; // the folders from the library down to the present one
};

// The file that is being read.
struct Database2::Source {
    int file;
    PString group; // for items whose records name none
    bool left_out = false; // some items were refused

    std::unique_ptr<DatabaseItem> NewItem() const
    {
        auto item = std::make_unique<DatabaseItem>();
        item->file = file;
        return item;
    }
};

void Database2::LoadFolder(const PString& library_folder, const PString& pattern)
{
    Scan scan{platform::absolute_path(library_folder.CStr()), pattern, {}};
    ScanFolder(scan, scan.library_folder);
}

void Database2::ScanFolder(Scan& scan, const PString& folder)
{
    platform::PathInfo place = platform::path_info(folder.CStr());
    bool leads_back_up = std::any_of(scan.way.begin(), scan.way.end(), [&](const platform::PathInfo& above) {
        return above.device == place.device && above.inode == place.inode;
    });
    if (!scans_enabled_ || leads_back_up || scan.way.size() > deepest_folder)
        return;
    scan.way.push_back(place);
    for (const platform::Entry& entry : platform::list_folder(folder.CStr(), scan.pattern.CStr())) {
        if (scans_enabled_ && !entry.is_folder && !entry.name.starts_with('.'))
            LoadFile(scan.library_folder, folder + "/" + entry.name);
    }
    for (const platform::Entry& entry : platform::list_folder(folder.CStr())) {
        if (entry.is_folder && !entry.name.starts_with('.'))
            ScanFolder(scan, folder + "/" + entry.name);
    }
    scan.way.pop_back();
}

int Database2::LoadFile(const PString& library_folder, const PString& path)
{
    LockGuard guard(*this);
    PString full_path = platform::absolute_path(path.CStr());
    Source source{FileIndexOf(full_path), {}};
    if (!(options_ & flat))
        source.group = group_of_file(platform::absolute_path(library_folder.CStr()), full_path);
    int result = options_ & binary ? LoadBinaryFile(source) : LoadTextFile(source);
    if (result != 0 || source.left_out)
        KeepUnread(source.file);
    else
        copies_to_keep_.erase(source.file);
    return result;
}

int Database2::LoadText(const PString& path, std::string_view text)
{
    LockGuard guard(*this);
    Source source{FileIndexOf(path), {}};
    PropertyList list(text);
    return LoadList(source, list);
}

int Database2::LoadTextFile(Source& source)
{
    PropertyList list(FilePathAt(source.file), PropertyList::Mode::read);
    return list.Status() == 0 ? LoadList(source, list) : -1;
}

int Database2::LoadList(Source& source, PropertyList& list)
{
    if (list.IsAtEnd())
        return 0;
    return list.IsLastRecord() ? LoadOnlyRecord(source, list) : LoadRecords(source, list);
}

// An item with a file of its own is named after it, unless its record has a name.
int Database2::LoadOnlyRecord(const Source& source, const PropertyList& record)
{
    auto item = source.NewItem();
    item->name = title_of_file(FilePathAt(source.file));
    if (ParseItem(*item, record) != ItemResult::keep)
        return -1;
    item->group = GroupIndexOf(options_ & flat ? group_of_record(item->record, {}) : source.group);
    AddItem(std::move(item));
    return 0;
}

int Database2::LoadRecords(Source& source, PropertyList& list)
{
    if (FilePathAt(source.file).GetFileName().StartsWith("MIDI_"))
        source.group += "\\MIDI";
    for (; !list.IsAtEnd(); list.NextRecord()) {
        if (is_blank(list.RecordText()))
            continue;
        auto item = source.NewItem();
        ItemResult result = ParseItem(*item, list);
        if (!AddOneOfMany(source, std::move(item), result))
            return -1;
    }
    return 0;
}

// Blocks of items, packed or not, one after another.
int Database2::LoadBinaryFile(Source& source)
{
    PBuffer file;
    if (file.ReadFile(FilePathAt(source.file)) != 0)
        return -1;
    for (bool is_first = true; is_first || file.Remaining() >= 4; is_first = false) {
        PBuffer unpacked;
        bool is_packed = file.PeekUInt32() == packed_file_tag;
        if (is_packed && unpacked.Uncompress(file, PBuffer::Tag::still_ahead) != 0)
            return -1;
        PBuffer& block = is_packed ? unpacked : file;
        if (is_first && !holds_binary_items(block))
            return LoadTextFile(source);
        source.group = restore_time_signatures(source.group);
        if (LoadBinaryItems(source, block) != 0)
            return -1;
    }
    return 0;
}

// Reads up to the end or to the next packed block. One to three bytes more are the end, too.
int Database2::LoadBinaryItems(Source& source, PBuffer& data)
{
    while (data.Remaining() >= 4 && data.PeekUInt32() != packed_file_tag) {
        int start = data.Position();
        if (is_binary_tag(data.PeekUInt32())) {
            data.SetPosition(start + 4);
            continue;
        }
        auto item = source.NewItem();
        ItemResult result = ReadBinaryItem(*item, data);
        if (data.Position() <= start) // it would read the same bytes for ever
            result = ItemResult::stop;
        if (!AddOneOfMany(source, std::move(item), result))
            return -1;
    }
    return 0;
}

// False when the file can't be read any further.
bool Database2::AddOneOfMany(Source& source, std::unique_ptr<DatabaseItem> item, ItemResult result)
{
    if (result == ItemResult::keep) {
        item->group = GroupIndexOf(group_of_record(item->record, source.group));
        if (!FindTwin(*item)) {
            AddItem(std::move(item));
            return true;
        }
    }
    source.left_out = true;
    return result != ItemResult::stop;
}

// The item of that very name and group that its file has already, or null.
DatabaseItem* Database2::FindTwin(const DatabaseItem& item) const
{
    auto named = items_by_name_.find(to_lower(item.name));
    if (named == items_by_name_.end())
        return nullptr;
    return named->second.FindIf([&](const DatabaseItem* other) {
        return other->name == item.name && other->group == item.group && other->file == item.file;
    });
}
