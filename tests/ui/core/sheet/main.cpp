// Paints boxes, menus and edit boxes in a dark and a light theme into a PNG file, to be looked at.

#include "tests/ui/core/sheet/scene_sheet.h"
#include "tests/ui/core/sheet/scenes.h"

namespace {

constexpr Scene scenes[] = {
    {0, 0, 720, 210, show_boxes},
    {0, 210, 460, 200, show_menus},
    {460, 210, 260, 35, show_selected_line},
    {460, 245, 260, 40, show_centred_line},
    {460, 285, 260, 125, show_several_lines},
};

} // namespace

int main(int count, char** arguments)
{
    return run_scene_sheet(scenes, count, arguments);
}
