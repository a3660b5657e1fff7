// The tab "Chords": voicings and progressions of a polyphonic phrase.

#include "context/quorvane_context.h"
#include "editor/page/panels/operation_panels.h"
#include "editor/page/rows/panel_rows.h"

namespace {

using namespace panel;
using O = ContextOptions;

Row voicing_row(MakeElement more_settings)
{
    return {{
        {Button{"Extend voicing", "Extend voicing['down']",
            "Add a voicing note below the lowest note\n(unless the lowest note is locked)",
            always(&QuorvaneContext::ExtendVoicing)}},
        {Button{"Widen voicing", "['dice'] Widen voicing",
            "Select the voicing with the biggest distance between pitches\n"
            "based on 'density' and 'note range' (only the unlocked notes)",
            always(&QuorvaneContext::Revoice, Voicing::widest)}},
        {Button{"Randomize voicing", "['dice'] Randomize voicing",
            "Create random chord voicing based on 'density' and 'note range'\n(only the unlocked notes)",
            always(&QuorvaneContext::Revoice, Voicing::random)}},
        {Slider{"voicing density", &O::voicing_density, "Density", "%0F %%", "Min", "Max",
            "Min     Density: 100 %      Max", "This value determines the number of voicing notes to use"}},
        {Slider{"voicing range", &O::voicing_range, "Note range", "%0F %%", "Min", "Max",
             "Min     Note range: 100 %      Max",
             "The distance between the lowest and highest allowed chord note."},
            Opener{{"More chord settings", std::move(more_settings)}}},
    }};
}

Row progression_row()
{
    return {{
        {Button{"Randomize progression", "['dice'] Randomize progression",
            "Use a random chord progression based on the 'chords count'.",
            always(&QuorvaneContext::RandomizeProgression)}},
        {Label{"using chords:"},
            Chooser{"progression chords", &O::progression_chords,
                {{"Same", 0}, {"2", 2}, {"3", 3}, {"4", 4}, {"5+", 5}},
                "The number of chords to use for the progression.\n"
                "'Same' means keeping the harmonic rhythm."}},
        {Button{"Form new chords", "['dice'] Form new chords:",
             "Change some chord notes to form another chord.\n"
             "This is not always possible, only when chords are repeated.",
             &QuorvaneContext::FormNewChords},
            Chooser{"chords to form", &O::chords_to_form, with_numbers({}, "%d", 1, 6),
                "The number of chords to add (where there are repeated chord notes)."}},
    }};
}

Row monophonic_row()
{
    return alone(Button{"Make monophonic", "Make monophonic",
        "Remove parallel notes to make a monophonic phrase.", always(&QuorvaneContext::MakeMonophonic)});
}

}

std::unique_ptr<UIElement> OperationPanels::BuildVoicingPanel()
{
    return build_rows(calls_,
        {
            only_when(for_melodies, alone(Label{"Options displayed for polyphonic phrase only"})),
            only_when(for_chords, voicing_row([this] { return BuildChordNoteOptions(); })),
            only_when(for_chords, progression_row()),
            only_when(for_chords, monophonic_row()),
        });
}
