#pragma once

#include "framework/string.h"

class PApplication;

constexpr std::string_view settings_subfolder = "/Settings"; // in the data folder

// Where the user's data of this application lies, whether the folder exists or not.
PString find_data_folder(const PApplication& application);

// Makes the folder with a copy of everything that we ship and that it lacks, and reads the settings. False
// when there is no such folder and none can be made.
bool open_data_folder(PApplication& application);
