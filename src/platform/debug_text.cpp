#include "platform/debug_text.h"

#include <cstdio>
#include <cstdlib>

namespace platform {

bool wants_debug_text()
{
    return std::getenv("QUORVANE_DEBUG") != nullptr;
}

void debug_text(std::string_view line)
{
    if (wants_debug_text())
        std::fprintf(stderr, "%.*s\n", static_cast<int>(line.size()), line.data());
}

}
