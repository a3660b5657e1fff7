#include "editor/page/toolbar.h"

#include "editor/page/icon_button.h"
#include "editor/page/page_calls.h"
#include "editor/page/rows/panel_rows.h"
#include "editor/page/toolbar_drags.h"
#include "ui/desktop/input/keyboard.h"

namespace {

using O = ContextOptions;
using Acts = IconButton::Acts;

// The endings that several help texts share
#define WHOLE_CHORD_HELP "\n\n[m]Shift-click[/m] on a note to select all notes under the same chord"
#define WHICH_NOTES_HELP                                                                                     \
    "\n\nThis is applied on unlocked selected notes, or all unlocked notes if there is no selection."

constexpr IconButton::Look snap = {"Snap", fourcc("snap"), "Snap", 0.9f};
constexpr IconButton::Look grid = {"Grid", fourcc("grd2"), "Grid", 0.9f};
constexpr IconButton::Look quantize = {"Quantize", fourcc("quan"),
    "Quantize\n\nAfter selecting the quantize division, you can set the amount here from 0 to 100% (fully "
    "quantized)."};
constexpr IconButton::Look lock = {"Lock", fourcc("lock"),
    "Lock selected notes (prevent editing)\n\n[m]Double-click[/m] to lock all notes\n"
    "[m]Shift-click[/m] to lock the unselected notes"};
constexpr IconButton::Look unlock = {"Unlock", fourcc("unlo"),
    "Unlock selected notes (allow editing).\n\n[m]Double-click[/m] to unlock all notes\n"
    "[m]Shift-click[/m] to unlock the unselected notes"};
constexpr IconButton::Look same_start = {"Select same start", fourcc("AliV"),
    "Automatically select other notes beginning at the same position" WHOLE_CHORD_HELP};
constexpr IconButton::Look same_end = {"Select same end", fourcc("AlVR"),
    "Automatically select other notes ending at the same position" WHOLE_CHORD_HELP};
constexpr IconButton::Look same_pitch = {"Select same pitch", fourcc("AliH"),
    "Automatically select other notes of the same pitch" WHOLE_CHORD_HELP};
constexpr IconButton::Look mirror_times = {
    "Mirror H", fourcc("mirH"), "['mirH'] Invert notes horizontally" WHICH_NOTES_HELP};
constexpr IconButton::Look mirror_pitches = {"Mirror V", fourcc("mirV"),
    "['mirV'] Invert notes vertically\n\n[m]Click[/m]: diatonic inversion\n"
    "[m]Ctrl-Click[/m]: chromatic inversion" WHICH_NOTES_HELP};
constexpr IconButton::Look transpose = {"Transpose", fourcc("artb"),
    "['artb'] Transpose notes\n\n[m]Drag/mouse-wheel[/m]: diatonic transposition\n"
    "[m]Ctrl-Drag/Ctrl-mouse-wheel[/m]: chromatic transposition",
    0.9f};
constexpr IconButton::Look velocity = {"Change velo", fourcc("velo"),
    "['velo'] Change 'note on' velocities.\n\n[m]Ctrl-drag[/m]: set all 'note on' velocities to the same "
    "value\n"
    "[m]Double-click[/m]: set all 'note on' velocities to 100 (maximum is 127)" WHICH_NOTES_HELP,
    0.9f};
constexpr IconButton::Look length = {"Change length", fourcc("wid2"),
    "['wid2'] Change note lengths by 1/32's.\n\n[m]Ctrl-drag[/m]: set all notes to the same length\n"
    "[m]Double-click[/m]: set all notes to maximum length (no overlap)" WHICH_NOTES_HELP,
    0.9f};

// In ticks
panel::Entries note_values_and(panel::Entry last)
{
    return {{"2/4", 512}, {"1/4", 256}, {"1/8", 128}, {"1/16", 64}, {"1/32", 32}, {"1/64", 16}, {"1/4T", 170},
        {"1/8T", 85}, {"1/16T", 42}, std::move(last)};
}

// The values are those of QuantizeGrid.
panel::Entries quantize_divisions()
{
    return {{"Off", -1}, {"1/64", 4}, {"1/32", 3}, {"1/16", 2}, {"1/8", 1}, {"1/4", 0}, {"Duplet", 5},
        {"1/16T", 8}, {"1/8T", 7}, {"1/4T", 6}, {"Quadruplets", 9}, {"Quintuplets 5:3", 10},
        {"Quintuplets 5:4", 11}, {"Septuplets 7:4", 12}, {"Septuplets 7:6", 13}};
}

class Toolbar : public FlowRow {
public:
    explicit Toolbar(PageCalls& calls);

private:
    void AddCaption(const IconButton::Look& look);
    void AddChooser(const char* name, Option option, panel::Entries entries, const char* help);
    void AddQuantizing();
    void AddLocking(const IconButton::Look& look, Locking locking);
    void AddSwitch(const IconButton::Look& look, Option option);
    void AddMirrors();
    IconButton& AddDragged(const IconButton::Look& look, DraggedTool tool);

    PageCalls& calls_;
};

Toolbar::Toolbar(PageCalls& calls) : FlowRow("toolbar"), calls_(calls)
{
    spacing = 2;
    padding.bottom = 2;
    AddCaption(snap);
    AddChooser("Snap division", &O::snap, note_values_and({"Off", 1}),
        "Snap setting in the editor.\nHold down Shift during moving notes to disable snap.");
    BeginGroup();
    AddCaption(grid);
    AddChooser("Grid division", &O::grid, note_values_and({"(Snap)", 0}), "Grid setting in the editor.");
    BeginGroup();
    AddQuantizing();
    BeginGroup();
    AddLocking(lock, Locking::lock);
    AddLocking(unlock, Locking::unlock);
    BeginGroup();
    AddSwitch(same_start, &O::select_same_start);
    AddSwitch(same_end, &O::select_same_end);
    AddSwitch(same_pitch, &O::select_same_pitch);
    BeginGroup();
    AddMirrors();
    BeginGroup();
    AddDragged(transpose, DraggedTool::transpose);
    BeginGroup();
    AddDragged(velocity, DraggedTool::velocity);
    BeginGroup();
    AddDragged(length, DraggedTool::length);
}

void Toolbar::AddCaption(const IconButton::Look& look)
{
    Add<IconButton>(look, Acts::at_press)->SetEnabled(false);
}

void Toolbar::AddChooser(const char* name, Option option, panel::Entries entries, const char* help)
{
    add_cell(calls_, *this,
        panel::Chooser{
            .name = name, .option = option, .entries = std::move(entries), .help = help, .reverse = false});
}

void Toolbar::AddQuantizing()
{
    IconButton& amount = AddDragged(quantize, DraggedTool::quantize);
    calls_.AddOptionDisplay(
        amount, &O::quantize_division, [&amount](double division) { amount.SetEnabled(division >= 0); });
    AddChooser(
        "Quantize division", &O::quantize_division, quantize_divisions(), "Select the quantize division.");
}

void Toolbar::AddLocking(const IconButton::Look& look, Locking locking)
{
    Add<IconButton>(look, Acts::at_release, [this, locking](IconButton& button) {
        const WhichNotes which = button.WasDoubleClicked() ? WhichNotes::all
            : button.WasPressedWith(ModifierKey::shift)    ? WhichNotes::unselected
                                                           : WhichNotes::selected;
        calls_.Call([=](QuorvaneContext& context) { context.SetLocks(locking, which); });
    });
}

void Toolbar::AddSwitch(const IconButton::Look& look, Option option)
{
    IconButton& button = *Add<IconButton>(look, Acts::at_press,
        [this, option](IconButton& pressed) { calls_.SetOption(pressed, option, pressed.GetValue() == 0); });
    calls_.AddOptionDisplay(button, option, [&button](double is_on) { button.SetLit(is_on != 0); });
}

void Toolbar::AddMirrors()
{
    Add<IconButton>(
        mirror_times, Acts::at_release, [this](IconButton&) { calls_.Call(&QuorvaneContext::MirrorTimes); });
    Add<IconButton>(mirror_pitches, Acts::at_release, [this](IconButton& button) {
        const bool is_chromatic = button.WasPressedWith(ModifierKey::ctrl);
        calls_.Call([=](QuorvaneContext& context) {
            context.MirrorPitches(is_chromatic ? PitchSteps::chromatic : PitchSteps::diatonic);
        });
    });
}

IconButton& Toolbar::AddDragged(const IconButton::Look& look, DraggedTool tool)
{
    IconButton& button = *Add<IconButton>(
        look, Acts::at_press, [this, tool](IconButton& pressed) { track_tool(calls_, tool, pressed); });
    button.on_wheel = [this, tool, &button](
                          UIElement&, const WheelEvent& wheel) { wheel_tool(calls_, tool, button, wheel); };
    return button;
}

}

std::unique_ptr<UIElement> build_toolbar(PageCalls& calls)
{
    return std::make_unique<Toolbar>(calls);
}
