// The tab "Accents": velocities by a pattern, or at random.

#include "context/quorvane_context.h"
#include "editor/page/panels/operation_panels.h"
#include "editor/page/rows/panel_rows.h"

namespace {

using namespace panel;
using O = ContextOptions;

Row pattern_row()
{
    const char* place_help = "Place strong accent on every Nth beat (signature denominator) or rhythm event";
    return {{
        {Button{"Set accents", "Set accents:", on_selected_notes("Set 'note on' velocities"),
            always(&QuorvaneContext::ApplyAccents)}},
        {Label{"strong accent: "},
            Number{
                "strong accent", &O::strong_level, "", "'Note On' velocity of strong accents, up to 100."}},
        {Label{"  at  "},
            Chooser{"accent period", &O::accent_every,
                {{"every", 1}, {"every 2nd", 2}, {"every 3rd", 3}, {"every 4th", 4}, {"every 5th", 5},
                    {"every 6th", 6}},
                place_help},
            Chooser{"accent unit", &O::accent_counts_events, {{"beat", 0}, {"event", 1}}, place_help}},
        {Label{"weak accent: "},
            Number{"weak accent", &O::weak_level, "",
                "'Note On' velocity of all other (not strong) notes, up to 100."}},
    }};
}

Row random_row()
{
    return {{
        {Button{"Randomize accents", "['dice'] Randomize accents",
            on_selected_notes(
                "Randomize 'note on' velocities\n"
                "Ctrl-click for successive randomization, that is applying this again on the current notes."),
            &QuorvaneContext::RandomizeVelocities}},
        {Chooser{"velocity unit", &O::velocity_per_note, {{"for events", 0}, {"for notes", 1}},
            "Select notes or events.\n"
            "An 'event' is multiple notes beginning at the same position (e.g. a chord)."}},
        {Slider{"velocity amount", &O::velocity_spread, "Amount", "%0F %%", "0%", "100%",
            "Min   Amount:32/1024      1/16", "This value determines the percentage of random change"}},
    }};
}

}

std::unique_ptr<UIElement> OperationPanels::BuildAccentPanel()
{
    return build_rows(calls_, {pattern_row(), random_row()});
}
