#include "transforms/melody/melody_settings.h"

#include "music/scales/scale.h"
#include "transforms/draws.h"

namespace {

int step_of_note(const Scale& scale, int note)
{
    NearestTone tone = scale.PitchToDegree(std::clamp(note, 0, 127));
    return tone.index + tone.octave * scale.notes.Count();
}

}

MelodyEditorSettings::MelodyEditorSettings() : random_state(draw_seed(nullptr)) { }

void MelodyEditorSettings::ApplyScale(const Scale* scale)
{
    if (scale && !scale->notes.IsEmpty()) {
        low_step = step_of_note(*scale, note_range_low);
        high_step = step_of_note(*scale, note_range_high);
        steps_per_octave = scale->notes.Count();
    }
    for (MelodySegment& segment : segments) {
        segment.steps_per_octave = steps_per_octave;
        segment.length_mode = length_mode;
        segment.velocity = velocity;
    }
}

std::unique_ptr<GeneratorState> MelodyEditorSettings::Clone() const
{
    auto clone = std::make_unique<MelodyEditorSettings>(*this);
    clone->session = {};
    return clone;
}

void MelodyEditorSettings::Reseed()
{
    for (MelodySegment& segment : segments) {
        for (MelodyVariation& variation : segment.variations)
            variation.seed = draw_seed(nullptr);
    }
    random_state = draw_seed(nullptr);
}

const NoteListWithOptions* MelodyEditorSettings::FindMotif(int number) const
{
    return number >= 1 && number <= motifs.Count() ? &motifs[number - 1] : nullptr;
}
