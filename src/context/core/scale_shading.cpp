#include "context/core/scale_shading.h"

#include "context/core/phrase_harmony.h"
#include "music/ticks.h"

namespace {

using Mark = ShadingEntry::Mark;

ShadingEntry shade_scale(const Scale& scale, int phrase_length)
{
    constexpr int beyond_phrase = 80 * ticks_per_whole;

    ShadingEntry entry;
    entry.length = phrase_length + beyond_phrase;
    entry.reference_pitch = scale.root;
    for (int interval : scale.notes) {
        int note = pitch_class(scale.root + interval);
        entry.notes.Add(static_cast<int16_t>(note));
        entry.marks[note] = Mark::member;
    }
    return entry;
}

ShadingEntry shade_chord(const MyChord& chord, const Scale& scale)
{
    ShadingEntry entry;
    entry.reference_pitch = chord.GetBassPitch(&scale);
    entry.first_note = chord.tones[0];
    for (int16_t note : chord.tones) {
        entry.notes.Add(note);
        entry.marks[pitch_class(note)] = note - entry.first_note > 12 ? Mark::extension : Mark::member;
    }
    return entry;
}

}

ScaleShading make_scale_shading(const PhraseHarmony& harmony)
{
    TArray<ShadingEntry> of_chords;
    for (const MyChord& chord : harmony.Chords())
        of_chords.Add(shade_chord(chord, harmony.GetScale()));

    const PhraseHarmony::Section& last = harmony.Sections().back();
    ScaleShading shading;
    shading.scale = shade_scale(harmony.GetScale(), last.start + last.length);
    for (const PhraseHarmony::Section& section : harmony.Sections()) {
        ShadingEntry& entry = shading.chords.Add(of_chords[section.chord]);
        entry.start = section.start;
        entry.length = section.length;
    }
    return shading;
}
