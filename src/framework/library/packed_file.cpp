#include "framework/library/packed_file.h"

int read_packed_file(PBuffer& content, const PString& path)
{
    PBuffer file;
    if (file.ReadFile(path) != 0)
        return -1;
    if (file.PeekUInt32() == packed_file_tag)
        return content.Uncompress(file, PBuffer::Tag::still_ahead);
    content = std::move(file);
    return 0;
}

int write_packed_file(const PBuffer& content, const PString& path)
{
    PBuffer packed;
    if (content.Compress(packed, packed_file_tag) != 0)
        return -1;
    return packed.WriteFile(path);
}
