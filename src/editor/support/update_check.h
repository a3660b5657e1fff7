#pragma once

#include "framework/string.h"

#include <stop_token>

enum class UpdateResult { failed = -1, up_to_date, newer_version };

// Asks the server at "http://host[:port]/path" for its "Latest version: ...", and gives that when it is newer
// than ours. It blocks for up to 20 seconds, or until the stop.
UpdateResult check_for_update(std::string_view url, PString& newer_version, std::stop_token stop = {});

// Times as the settings keep them: seconds since 1970, without a sign.
uint32_t update_clock();

// An interval below 1 second is never over.
bool is_update_check_due(uint32_t now, uint32_t last_check, int32_t interval);
