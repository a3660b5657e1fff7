#pragma once

#include <span>
#include <string>
#include <string_view>
#include <vector>

// Lists of files as programs hand them to each other: `text/uri-list`, one address a line.

// The paths of the addresses that lie on this machine; all others are left out.
std::vector<std::string> read_uri_list(std::string_view text);

// Takes absolute paths.
std::string write_uri_list(std::span<const std::string> paths);

// The address of one absolute path.
std::string file_address(std::string_view path);

// As a piece of an address: all that could have a meaning there is encoded, but for `also_kept`.
std::string percent_encoded(std::string_view text, std::string_view also_kept = {});
