#pragma once

#include <string>
#include <vector>

// Folders of the user and of the program, without a final slash.
namespace platform {

std::string home_folder();
std::string documents_folder(); // "" when there is none

// $XDG_DATA_HOME, else ~/.local/share: the product's data folder lies in it. It may still have to be made.
std::string public_documents_folder();

std::string temp_folder();

// Where packages put what programs share: fonts, sounds. Not all of them may exist.
std::vector<std::string> shared_folders();

// Where fonts are installed, the user's own first. Not all of them may exist.
std::vector<std::string> font_folders();

// Where this plug-in or program itself lies, with links resolved.
std::string library_folder();

}
