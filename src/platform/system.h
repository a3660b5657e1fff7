#pragma once

#include <string>

namespace platform {

// For reports of faults: "6.1.0-13-amd64".
std::string kernel_release();

}
