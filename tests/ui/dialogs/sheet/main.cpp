// Paints bubbles, help, dialogs, a prompt and questions in a dark and a light theme into a PNG file, to be
// looked at.

#include "tests/ui/core/sheet/scene_sheet.h"
#include "ui/dialogs/bubbles.h"
#include "ui/dialogs/dialog.h"
#include "ui/dialogs/floating_label.h"
#include "ui/dialogs/help_bubble.h"
#include "ui/dialogs/prompts.h"
#include "ui/widgets/texts/string.h"

namespace {

void show_bubbles(TestWindow& test)
{
    UIWindowBase& window = test.Window();
    show_bubble_layer(window, TailSide::left, "Left", {10, 30});
    show_bubble_layer(window, TailSide::top, "Top", {125, 12});
    show_bubble_layer(window, TailSide::bottom, "Bottom", {195, 48});
    show_bubble_layer(window, TailSide::right, "Right", {310, 30});
    show_tick_bubble(window, "State saved as [b]Verse[/b]", {20, 100});
    test.Do([&window] {
        const UIFloatingLabel label(window, "C#4, 96", 0xFFFFC040, nullptr, {230, 65});
        window.Wait(1'000'000);
    });
}

void show_help(TestWindow& test)
{
    install_help(test.Window());
    test.Window().SetHelpMode(HelpMode::bubble);
    test.Window().ShowHelp(
        "Drop a [b]MIDI file[/b] here!\nRhythm is extracted from the first track that contains notes.",
        nullptr, {0, 0});
    test.Advance(400'000);
}

void show_message(TestWindow& test)
{
    show_message_bubble(test.Window(), "No progression found.", message_look::error);
    test.Advance(400'000);
}

void show_dialogs(TestWindow& test)
{
    const std::pair<TailSide, PPoint> places[] = {{TailSide::left, {10, 40}}, {TailSide::top, {290, 8}},
        {TailSide::bottom, {550, 142}}, {TailSide::right, {950, 40}}};
    for (const auto& [side, tip] : places) {
        show_dialog(test.Window(), std::make_unique<UIString>("Notes from C2 to C5"),
            {.title = "Range",
                .target = {tip.x, tip.y, tip.x, tip.y},
                .tail = side,
                .has_ok = true,
                .has_cancel = true});
    }
}

void show_prompt(TestWindow& test)
{
    test.Do([&test] { prompt_text(test.Window(), "Preset name", "Verse"); });
}

void show_question(TestWindow& test)
{
    test.Do([&test] {
        ask_yes_no_cancel(test.Window(), "Save preset",
            "There is a preset \"Blues [m]\" already, which other projects may use. Replace it?");
    });
}

void show_error(TestWindow& test)
{
    test.Do([&test] {
        show_message_box(test.Window(), "Import theme", "Night.theme is not a file.", MessageKind::error);
    });
}

constexpr Scene scenes[] = {
    {0, 0, 320, 110, show_bubbles},
    {320, 0, 300, 110, show_help},
    {620, 0, 340, 110, show_message},
    {0, 110, 960, 150, show_dialogs},
    {0, 260, 280, 160, show_prompt},
    {280, 260, 440, 160, show_question},
    {720, 260, 240, 160, show_error},
};

}

int main(int count, char** arguments)
{
    return run_scene_sheet(scenes, count, arguments);
}
