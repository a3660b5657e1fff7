#pragma once

#include "framework/buffer.h"
#include "framework/fourcc.h"

// Files whose content is compressed behind the bytes "VZCD". Results are 0 or -1.
constexpr uint32_t packed_file_tag = fourcc("DCZV");

// Gives the unpacked content. Plain files are read as they are.
int read_packed_file(PBuffer& content, const PString& path);

// The old file stays when this fails.
int write_packed_file(const PBuffer& content, const PString& path);
