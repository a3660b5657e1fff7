#pragma once

#include "framework/string.h"

// Loads and releases the libraries (chords, scales, instruments and so on), which all plug-ins of a process
// share. The first load reads them and sets the global pointers to them and to the services of phrases; later
// loads only count a user. The last release saves what has changed and frees them. In between no pointer
// changes.
void load_databases(const PString& data_folder);
void release_databases();
