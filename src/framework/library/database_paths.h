#pragma once

#include "framework/string.h"

// How the groups and names of library items become folders and files, and back. A slash is written as "^",
// a dot in front of a name as a look-alike: names that begin with a dot are never loaded. What is too long
// for a file is cut.

// `Basic\Triads` is "/Basic/Triads", without a group it is "".
PString folders_of_group(const PString& group);
PString group_of_folders(const PString& folders);

// An item's file name without the extension. Only for items in a group are the characters replaced that
// other systems refuse in file names.
PString file_title(const PString& item_name, bool has_group);

// "3-4" and "3~4" were "3/4" before they became a part of a file name.
PString restore_time_signatures(const PString& name);
