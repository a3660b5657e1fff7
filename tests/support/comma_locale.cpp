#include "platform/folders.h"

#include <clocale>
#include <cstdlib>

// Runs before the first test. Without the locale, one test of PString fails and says what is missing.
[[maybe_unused]] static const char* const locale = [] {
    setenv("LOCPATH", (platform::library_folder() + "/locales").c_str(), 1);
    return setlocale(LC_NUMERIC, "de_DE.UTF-8");
}();
