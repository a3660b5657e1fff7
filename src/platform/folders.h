#pragma once

#include <string>

// The user's folders, without a final slash.
namespace platform {

std::string documents_folder(); // "" when there is none

// $XDG_DATA_HOME, else ~/.local/share: the product's data folder lies in it. It may still have to be made.
std::string public_documents_folder();

std::string temp_folder();

}
