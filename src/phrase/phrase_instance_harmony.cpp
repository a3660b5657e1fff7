// How the notes of an instance follow chords and scales.

#include "music/pitch_class.h"
#include "phrase/phrase_controller.h"
#include "phrase/phrase_instance.h"
#include "phrase/services.h"

#include <algorithm>
#include <array>
#include <climits>

namespace {

// What number the chord and the scale give to a pitch class; -1 = none.
struct PitchClassNumbers {
    int tone = -1;
    int tone_degree = -1; // as chord symbols count: 9 for the ninth
    int scale_degree = -1;
};
using HarmonyNumbers = std::array<PitchClassNumbers, 12>;

HarmonyNumbers number_pitch_classes(const MyChord& chord, const Scale& scale)
{
    HarmonyNumbers numbers;
    for (int i = chord.tones.Count() - 1; i >= 0; i--) {
        int interval = chord.tones[i] - chord.tones[0];
        PitchClassNumbers& entry = numbers[pitch_class(chord.tones[i])];
        entry.tone = i;
        entry.tone_degree = interval_to_degree_number(interval < 22 ? interval : interval % 12);
    }
    for (int i = scale.notes.Count() - 1; i >= 0; i--)
        numbers[pitch_class(scale.root + scale.notes[i])].scale_degree = i;
    return numbers;
}

void set_note(PhraseNoteEvent& event, const ResolvedPitch& resolved, const HarmonyNumbers& numbers)
{
    event.note = static_cast<int16_t>(resolved.note);
    event.flags &= ~note_beyond_chord;
    if (resolved.note == unplaceable_note)
        return;
    event.flags |= resolved.beyond_chord ? note_beyond_chord : 0;
    event.pitch_class_kind = resolved.pitch_class_kind;

    const PitchClassNumbers& entry = numbers[pitch_class(resolved.note)];
    if (resolved.pitch_class_kind == 0) {
        event.pitch_class_index = static_cast<uint8_t>(resolved.note);
    } else if (resolved.pitch_class_kind == 1) {
        event.pitch_class_index = static_cast<uint8_t>(entry.scale_degree);
    } else if (entry.tone >= 0) {
        event.pitch_class_index = static_cast<uint8_t>(entry.tone);
        event.pitch_class_degree = static_cast<uint8_t>(entry.tone_degree);
    }
}

void widen(PhraseInstance::NoteRange& range, int note)
{
    if (note < -64 || note > 191)
        return;
    range.lowest = static_cast<int16_t>(std::min<int>(range.lowest, note));
    range.highest = static_cast<int16_t>(std::max<int>(range.highest, note));
}

// Puts the chord where its voices move least: in any inversion, and up to five octaves away.
void lead_voices(MyChord& chord, const MyChord& previous)
{
    const auto voicing = chord.voiced_notes;
    int best_distance = INT_MAX;
    for (int octave = -5; octave < 5; octave++) {
        for (int raised = 0; raised < voicing.Count(); raised++) {
            auto notes = voicing;
            for (int i = 0; i < notes.Count(); i++)
                notes[i] += static_cast<int16_t>(12 * (octave + (i < raised ? 1 : 0)));
            std::ranges::sort(notes);
            int distance = voicing_distance(notes, previous.voiced_notes);
            if (distance < best_distance) {
                best_distance = distance;
                chord.voiced_notes = notes;
            }
        }
    }
}

bool is_melody_note(const PhraseNoteEvent& event)
{
    constexpr uint32_t kinds = note_scale_degree | note_semitone | note_absolute;
    return event.flags & kinds && !(event.flags & (note_chord_tone | note_bass | note_untransposed));
}

// The scale isn't empty.
int move_to_scale(int note, const Scale& scale, int voice_leading_mode)
{
    if (voice_leading_mode == PhraseInstance::nearest_scale_tone)
        return note - scale.PitchToDegree(note).offset;
    while (!scale.ContainsPitch(note))
        note += voice_leading_mode == PhraseInstance::scale_tone_above ? 1 : -1;
    return note;
}

}

void PhraseInstance::ResolveNotes(
    int from, int span, const MyChord* in_chord, const Scale* in_scale, Resolving how)
{
    if (!in_scale)
        return;
    MyChord built = in_chord ? *in_chord : MyChord::Major();
    built.BuildNotes(in_scale);
    if (built.voiced_notes.IsEmpty())
        return;
    const PitchResolver resolver =
        PitchResolver::ForPhrase(built, *in_scale, Transposition(transposition_mode, transposition),
            track && track->HasGuitarVoicing(), how.beyond_chord);
    const HarmonyNumbers numbers = number_pitch_classes(built, *in_scale);

    PhraseNoteList& list = how.of_editor_notes ? editor_notes : events;
    NoteRange& range = how.of_editor_notes ? editor_range : events_range;
    list.ResetVelocities();
    for (PhraseNoteEvent& event : list.events) {
        int64_t offset = static_cast<int64_t>(event.NominalPosition()) - from;
        bool sounds_into_song = position + event.start < 0 && position + event.End() > 0;
        if ((offset < 0 || offset >= span) && !sounds_into_song)
            continue;
        set_note(event, resolver.Resolve(event), numbers);
        widen(range, event.note);
    }
}

void PhraseInstance::AddVoicingAlternatives(const MyChord& in_chord)
{
    const VoicingAlternatives& alternatives = in_chord.GetVoicingAlternatives();
    int tone_count = in_chord.voiced_tones.Count();
    if (alternatives.IsEmpty() || tone_count == 0)
        return;
    TArray<PhraseNoteEvent> copies;
    for (const PhraseNoteEvent& event : events.events) {
        if (!(event.flags & note_chord_tone) || event.note == unplaceable_note)
            continue;
        const MyChord::VoicedTone& tone = in_chord.voiced_tones[wrap(event.pitch_index, tone_count)];
        for (int8_t shift : alternatives.ShiftsOf(tone.entry)) {
            if (shift == tone.shift)
                continue;
            PhraseNoteEvent& copy = copies.Add(event);
            copy.flags |= note_octave_copy;
            copy.octave_offset += shift - tone.shift;
        }
    }
    if (copies.IsEmpty())
        return;
    events.AppendEventsFrom(copies);
    events.SortByStart();
}

void PhraseInstance::ApplyVoiceLeading(
    int from, int span, const MyChord* in_chord, const Scale* in_scale, const MyChord* previous)
{
    if (!in_chord || !in_scale || voice_leading_mode < nearest_scale_tone
        || voice_leading_mode > scale_tone_below)
        return;
    MyChord led = *in_chord;
    led.BuildNotes(in_scale);
    if (led.voiced_notes.IsEmpty())
        return;
    if (previous && !previous->voiced_notes.IsEmpty())
        lead_voices(led, *previous);

    const PitchResolver resolver =
        PitchResolver::ForNotes(led, *in_scale, Transposition(transposition_mode, transposition));
    for (PhraseNoteEvent& event : events.events) {
        int64_t offset = static_cast<int64_t>(event.start) - from;
        if (offset < 0 || offset >= span || event.note == unplaceable_note)
            continue;
        ResolvedPitch resolved = resolver.Resolve(event);
        bool has_place = resolved.note != unplaceable_note && !in_scale->notes.IsEmpty();
        if (has_place && is_melody_note(event))
            resolved.note = move_to_scale(resolved.note, *in_scale, voice_leading_mode);
        event.note = static_cast<int16_t>(resolved.note);
        event.pitch_class_kind = resolved.pitch_class_kind;
    }
}
