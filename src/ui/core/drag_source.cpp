#include "ui/core/drag_source.h"

bool drag_files_out(std::span<const std::string>, const PBufferWindow*, int, int, const std::stop_token&)
{
    return false;
}
