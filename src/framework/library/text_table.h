#pragma once

#include "framework/string.h"

#include <unordered_map>
#include <vector>

// Distinct texts, numbered from 0 in the order in which they came. Texts stay where they are.
class TextTable {
public:
    int Count() const { return static_cast<int>(texts_.size()); }

    // Adds the text when it is missing.
    int IndexOf(const PString& text)
    {
        auto [entry, is_new] = indices_.try_emplace(text, Count());
        if (is_new)
            texts_.push_back(&entry->first);
        return entry->second;
    }

    // -1 when it is missing.
    int Find(const PString& text) const
    {
        auto entry = indices_.find(text);
        return entry == indices_.end() ? -1 : entry->second;
    }

    // Empty for an index outside the table.
    const PString& At(int index) const
    {
        static const PString empty;
        return index >= 0 && index < Count() ? *texts_[index] : empty;
    }

private:
    std::unordered_map<PString, int> indices_;
    std::vector<const PString*> texts_;
};
