#pragma once

#include "framework/string.h"

#include <vector>

// The attributes of a library item, stored as `key=value; key=value; `.
// Keys match without regard to case, and without the "@" that a stored one may begin with.
class TaggedRecord {
public:
    TaggedRecord() = default;
    explicit TaggedRecord(std::string_view text) { Parse(text); }

    // Replaces everything by the fields of a record line.
    void Parse(std::string_view text);

    // All entries as they are stored. Values stand between quotes only where they must.
    PString GetText() const;

    // Reading. A key also finds a longer one that begins with it: "group" finds "group2" if that comes first.

    int Count() const { return static_cast<int>(entries_.size()); }
    int IndexOf(std::string_view key) const; // or -1
    const PString& KeyAt(int index) const { return entries_[index].key; }
    PString GetValue(std::string_view key) const; // empty when there is none
    bool GetEntry(int index, PString& key, PString& value) const; // false for an index outside

    // Changing. These take the exact key.

    // An added key with an empty value has none: it is stored as `key; `.
    void SetValue(std::string_view key, std::string_view value);

    // Gives an entry another key and value. Without such an entry it adds one, unless the value is empty.
    // False when nothing was there and nothing was added.
    bool ReplaceValue(std::string_view key, std::string_view new_key, std::string_view value);

    void RemoveKey(std::string_view key); // all entries that have it

private:
    struct Entry {
        PString key;
        PString stored_value;
        bool has_value = true;
    };

    int IndexOfExactly(std::string_view key) const;

    std::vector<Entry> entries_;
};
