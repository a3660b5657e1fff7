#pragma once

#include "framework/string.h"

// The libraries belong to the process: every plug-in instance uses the same ones. The first call loads them
// and sets their pointers, and those through which phrases ask for services; later ones only count. The last
// user's release saves what has changed and frees them. In between no pointer changes.
void load_databases(const PString& data_folder);
void release_databases();
