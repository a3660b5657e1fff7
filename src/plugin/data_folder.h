#pragma once

#include <string_view>

class PApplication;

constexpr std::string_view settings_subfolder = "/Settings"; // in the data folder

// Finds the folder where the user's data lies, gives it a copy of everything that we ship and that it lacks,
// and reads the settings. Where it can't be made, phrases play all the same: the user hears of it when
// something is to be saved there.
void open_data_folder(PApplication& application);
