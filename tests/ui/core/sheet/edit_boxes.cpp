#include "tests/test_window.h"
#include "tests/ui/core/sheet/scenes.h"
#include "ui/core/editing/edit_options.h"
#include "ui/desktop/input/keyboard.h"

namespace {

void begin(TestWindow& test, const char* text, const EditOptions& options, float height)
{
    test.Do([&] {
        test.Window().BeginTextEditing(text, options, {10, 10, 250, 10 + height}, {}, {}, nullptr);
    });
}

} // namespace

void show_selected_line(TestWindow& test)
{
    begin(test, "Étude für Bläser, [b]jazzy", {}, 18);
    test.DoubleClick({80, 20});
}

void show_centred_line(TestWindow& test)
{
    begin(test, "", {.centred = true}, 24);
    test.Type("120.5");
}

void show_several_lines(TestWindow& test)
{
    begin(test,
        "Notes on the bridge\nKeep the bass on the root for two bars, then walk up to the fifth.\n\n"
        "Try the piano an octave higher, with every second chord left out.\nAsk about the ending.",
        {.single_line = false, .wraps = true, .vertical_bar = true}, 100);
    test.Drag({120, 38}, {90, 84});
}
