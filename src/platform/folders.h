#pragma once

#include <string>

// Folders of the user and of the program, without a final slash.
namespace platform {

std::string documents_folder(); // "" when there is none

// $XDG_DATA_HOME, else ~/.local/share: the product's data folder lies in it. It may still have to be made.
std::string public_documents_folder();

std::string temp_folder();

// Where this plug-in or program itself lies, with links resolved: files are shipped beside it.
std::string library_folder();

}
