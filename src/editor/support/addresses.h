#pragma once

#include "framework/string.h"

class PMessage;

// Where the Support page leads. Whoever distributes the plug-in may name them in the settings; an empty one
// doesn't exist.
struct Addresses {
    PString update_url; // http://host[:port]/path
    PString download_url;
    PString user_guide_url;
    PString forum_url;
    PString support_email;
};

// A page that is neither "http:" nor "https:" is left out: the desktop would open anything.
Addresses read_addresses(const PMessage& settings);

// For the desktop to open. All that has a meaning in an address is encoded.
PString mail_address(std::string_view receiver, std::string_view subject, std::string_view body);
