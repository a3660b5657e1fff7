#include "ui/paint/embedded_file.h"

#include <unordered_map>

std::span<const uint8_t> embedded_file(std::string_view name)
{
    static const auto files = [] {
        std::unordered_map<std::string_view, std::span<const uint8_t>> by_name;
        for (const EmbeddedFile& file : std::span(embedded_files, embedded_file_count))
            by_name[file.name] = {file.begin, file.end};
        return by_name;
    }();
    const auto found = files.find(name);
    return found != files.end() ? found->second : std::span<const uint8_t>();
}
