#include "ui/paint/embedded_file.h"

#include "framework/embedded_files.h"

#include <unordered_map>

extern const EmbeddedFiles ui_paint_files;

std::span<const uint8_t> embedded_file(std::string_view name)
{
    static const auto files = [] {
        std::unordered_map<std::string_view, std::span<const uint8_t>> by_name;
        for (const EmbeddedFile& file : ui_paint_files)
            by_name[file.name] = file.Bytes();
        return by_name;
    }();
    const auto found = files.find(name);
    return found != files.end() ? found->second : std::span<const uint8_t>();
}
