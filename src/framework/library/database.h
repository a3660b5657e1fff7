#pragma once

#include "framework/library/database_item.h"
#include "framework/library/text_table.h"
#include "framework/list.h"
#include "framework/threads/lock.h"

#include <atomic>
#include <map>
#include <set>

class PBuffer;
class PropertyList;

// What a reader made of an item.
enum class ItemResult {
    keep,
    skip, // leave this one out and go on
    stop, // the rest of the file can't be read
};

// The base of every library: chords, scales, progressions, phrases, instruments, variations.
// It owns the items, finds them by name and group, and moves them between memory and files: one text file
// with many records, one file for each item in a folder for each group, or binary files. What an item is
// and how it is written is up to the derived library.
//
// Results are 0, or -1 when something could not be read or written. Groups are paths such as `Basic\Triads`.
// Every operation takes the library's lock by itself. Hold it (`LockGuard guard(library);`) while walking
// through the items or using one that another thread might remove.
class Database2 {
public:
    enum Options {
        flat = 1, // groups are named by the records, not by the folders that the files lie in
        binary = 2, // files are binary containers
    };
    explicit Database2(int options = 0) : options_(options) { }

    // The destructor of a derived library begins with Save(): here its writers are gone.
    virtual ~Database2() = default;

    Database2(const Database2&) = delete;
    Database2& operator=(const Database2&) = delete;

    // Where new items go: all into one file, or each into a file of its own below a folder.
    void UseFile(const PString& path);
    void UseFolder(const PString& folder, const PString& extension);

    bool Lock() const { return lock_.Lock(); }
    void Unlock() const { lock_.Unlock(); }

    // Items

    const TList<DatabaseItem*>& Items() const { return items_; }

    // Changes with every item that comes or goes: what was derived from the items is then out of date.
    int Revision() const { return revision_; }

    // The first item of that name, in any case of its letters, or null. A null group or folder means any;
    // the folder is the one that the item's group starts from.
    DatabaseItem* FindItem(
        std::string_view name, const char* group = nullptr, const char* base_folder = nullptr) const;

    // Appends an item as it is. Only InsertItem stores it.
    DatabaseItem* AddItem(std::unique_ptr<DatabaseItem> item);

    // Adds the user's new item and saves. It replaces the one of the same name and group, whose file, if it
    // had one of its own, is kept under a name that begins with a dot. After -1 the item is in the library,
    // and the next save tries again.
    enum class Folder { of_group, top }; // where its file goes, when each item has one
    int InsertItem(
        std::unique_ptr<DatabaseItem> item, const PString& group = {}, Folder folder = Folder::of_group);

    // Deletes the item. A file that becomes empty is kept under a name that begins with a dot; a shared one
    // changes at the next save. When the file can't be moved, the item stays.
    int RemoveItem(DatabaseItem* item);

    void Clear();
    void SortByName();

    // What the library works out about an item, as text, for columns and filters. False for an unknown key.
    virtual bool ItemPropertyText(const DatabaseItem& item, std::string_view key, PString& text) const
    {
        return false;
    }

    // Groups, files and attributes

    int GroupIndexOf(const PString& group); // adds it when it is new; -1 for an empty one
    const PString& GroupPathAt(int index) const; // empty for -1
    int FileIndexOf(const PString& path);
    const PString& FilePathAt(int index) const;
    void ItemsInFile(TList<DatabaseItem*>& items, const PString& path) const;
    PString ItemBaseFolder(const DatabaseItem& item) const;

    struct LessNoCase {
        bool operator()(const PString& a, const PString& b) const;
    };

    // Every key that the items' records use, but those that begin with "_".
    const std::set<PString, LessNoCase>& KeyNames() const { return key_names_; }

    // Files. What a damaged or partly understood file held is kept beside it, under a name that begins with
    // a dot, before the library writes over it.

    // Loads the files that match, also those of folders inside, but none whose name begins with a dot.
    void LoadFolder(const PString& library_folder, const PString& pattern);
    int LoadFile(const PString& library_folder, const PString& path);

    // Loads what a text file would hold that can't be made. A save tries to write it there.
    int LoadText(const PString& path, std::string_view text);

    // While this is off LoadFolder loads nothing, and one that runs ends behind the file in hand. Any thread
    // may switch it.
    void EnableScans(bool enabled) { scans_enabled_ = enabled; }

    // Writes every file that holds a modified item.
    int Save();

protected:
    // For the derived library to fill in. Readers find the item's file set, and set its name and payload.

    // The base keeps the whole record as the item's attributes: call it first.
    virtual ItemResult ParseItem(DatabaseItem& item, const PropertyList& record);

    // False when the library can't be written as text: then the whole save is abandoned.
    virtual bool WriteItem(const DatabaseItem& item, PropertyList& record) { return false; }

    virtual ItemResult ReadBinaryItem(DatabaseItem& item, PBuffer& data) { return ItemResult::skip; }
    virtual void WriteBinaryItem(const DatabaseItem& item, PBuffer& data) { }

    // The comment lines at the beginning of a text file: ASCII, and more than 32 bytes.
    virtual void WriteHeader(PropertyList& file);

    // Writes the item's attributes except those that the library has written itself.
    static void WriteAttributes(
        const DatabaseItem& item, PropertyList& record, std::initializer_list<std::string_view> written_keys);

private:
    struct Scan;
    struct Source;
    enum class SaveResult { saved, failed, abandoned };

    PString NewItemPath(const DatabaseItem& item, Folder folder) const;
    void TakeOut(DatabaseItem* item);

    void ScanFolder(Scan& scan, const PString& folder);
    int LoadTextFile(Source& source);
    int LoadList(Source& source, PropertyList& list);
    int LoadOnlyRecord(const Source& source, const PropertyList& record);
    int LoadRecords(Source& source, PropertyList& list);
    int LoadBinaryFile(Source& source);
    int LoadBinaryItems(Source& source, PBuffer& data);
    bool AddOneOfMany(Source& source, std::unique_ptr<DatabaseItem> item, ItemResult result);
    DatabaseItem* FindTwin(const DatabaseItem& item) const;

    std::vector<TList<DatabaseItem*>> ModifiedFiles() const;
    SaveResult SaveTextFile(const TList<DatabaseItem*>& items);
    SaveResult SaveBinaryFile(const TList<DatabaseItem*>& items);
    int PrepareFile(int file);
    void KeepReplaced(int file);
    void KeepUnread(int file);
    int SetAside(int file);

    int options_;
    PString own_path_;
    PString extension_;
    bool single_file_ = false;
    std::atomic<bool> scans_enabled_ = true;
    mutable PLock lock_{"DB"};

    TObjectList<DatabaseItem*> items_;
    std::unordered_map<PString, TList<DatabaseItem*>> items_by_name_; // in lower case, in the items' order
    std::atomic<int> revision_ = 0;
    TextTable files_;
    TextTable groups_;
    std::set<PString, LessNoCase> key_names_{"name"};

    // By file index: the path of the backup that is made before that file is written again.
    std::map<int, PString> copies_to_keep_;
};
