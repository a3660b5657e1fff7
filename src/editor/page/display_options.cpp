#include "editor/page/display_options.h"

#include "editor/page/rows/panel_rows.h"

namespace {

using namespace panel;
using O = ContextOptions;

}

std::unique_ptr<UIElement> build_display_options(PageCalls& calls)
{
    const Entries shadings = {
        {"None", 0}, {"Black keys", 1}, {"White keys", 4}, {"Scale notes", 2}, {"Out-of-scale notes", 3}};
    const Entries lengths = with_numbers({{"Import all", 0}, {"1 Bar", 1}}, "%d Bars", 2, 64);
    const Table table = {
        captioned("Show note names on keyboard:", no_or_yes("Note names", &O::show_note_names)),
        captioned("Show scale degrees on keyboard:", no_or_yes("Scale degrees", &O::show_scale_degrees)),
        captioned("Background shading:", Choices{"Background shading", &O::row_shading, shadings}),
        captioned("Shade Chord Notes:", no_or_yes("Shade chord notes", &O::shade_chord_notes)),
        captioned("Display short chord names:",
            no_or_yes("Short chord names", &O::short_chord_names,
                "Display long or short chord names.\n'M' is displayed for Major chords instead of omitting "
                "the name.")),
        captioned(
            "Show info inside notes:", Choices{"Note labels", &O::note_labels, {{"None", 0}, {"Note", 2}}}),
        alone(Line{}),
        captioned("Crop empty space for dropped MIDI:",
            no_or_yes("Crop dropped MIDI", &O::crop_dropped_files,
                "Empty space is removed by default from dropped MIDI files.")),
        captioned("Limit dropped MIDI length:",
            Chooser{"Limit dropped MIDI", &O::dropped_bars, lengths,
                "Chop the end of dropped MIDI files (in 4/4 Bars)."}),
    };
    return build_rows(calls, table);
}
