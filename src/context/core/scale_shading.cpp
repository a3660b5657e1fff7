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

ShadingEntry shade_chord(const HarmonySegment& segment)
{
    const MyChord& chord = segment.chord;
    ShadingEntry entry;
    entry.start = segment.start;
    entry.length = chord.length;
    entry.reference_pitch = chord.GetBassPitch(&segment.scale);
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
    std::span<const HarmonySegment> segments = harmony.Segments();
    const HarmonySegment& last = segments.back();
    ScaleShading shading;
    shading.scale = shade_scale(last.scale, last.start + last.chord.length);
    shading.chords.Reserve(static_cast<int>(segments.size()));
    for (const HarmonySegment& segment : segments)
        shading.chords.Add(shade_chord(segment));
    return shading;
}
