#pragma once

struct DatabaseItem;

// The library item that a stored articulation was taken from, by the two keys and the name's checksum that
// are stored with it. Quorvane has no library of articulations, so the answer is always null.
inline const DatabaseItem* find_database_item_by_keys(int /*key*/, int /*second_key*/, int /*name_checksum*/)
{
    return nullptr;
}
