#include "context/core/phrase_harmony.h"

#include "music/ticks.h"
#include "phrase/instance/phrase_instance.h"

#include <algorithm>

namespace {

constexpr int highest_note = 127;

bool is_plain_absolute(const PhraseNoteEvent& note)
{
    constexpr uint32_t pitch_flags =
        note_chord_tone | note_scale_degree | note_semitone | note_bass | note_absolute | note_fit_to_scale;
    return (note.flags & pitch_flags) == note_absolute && note.step_offset == 0 && note.semitone_offset == 0
        && note.octave_offset == 0;
}

// Above 127 the index has wrapped, and `note` still tells the number.
int number_of_plain(const PhraseNoteEvent& note)
{
    return note.note == note.pitch_index + 256 ? note.note : note.pitch_index;
}

int fold_into_keyboard(int pitch)
{
    if (pitch < 0)
        return pitch_class(pitch);
    return pitch > highest_note ? highest_note - pitch_class(highest_note - pitch) : pitch;
}

void set_absolute(PhraseNoteEvent& note, int pitch)
{
    note.SetPitch(basic_note_flags | (note.flags & (note_selected | note_locked)), fold_into_keyboard(pitch));
    note.note = note.pitch_index;
    note.second_note = note.note;
}

bool are_within(std::span<const int16_t> values, int lowest, int highest)
{
    return std::ranges::all_of(values, [=](int value) { return value >= lowest && value <= highest; });
}

bool is_sound_chord(const MyChord& chord)
{
    constexpr int highest_octave = 10;
    return chord.HasNotes() && are_within(chord.intervals, -highest_note, highest_note) && chord.root >= 0
        && chord.root <= highest_note && chord.bass >= -1 && chord.bass <= highest_note && chord.octave >= -1
        && chord.octave <= highest_octave;
}

}

PhraseHarmony::PhraseHarmony(const ChordProgression& chords, const Scale& scale)
{
    segments_.reserve(chords.chords.Count());
    for (const MyChord* chord : chords.chords) {
        if (chord->length == 0)
            continue;
        segments_.emplace_back(chord->position, *chord, scale);
        segments_.back().chord.BuildNotes(&scale);
    }
}

const HarmonySegment& PhraseHarmony::SegmentAt(int tick) const
{
    return *(std::ranges::upper_bound(segments_, std::max(tick, 0), {}, &HarmonySegment::start) - 1);
}

void PhraseHarmony::ChangePitchKind(PhraseNoteList& notes, PitchKind kind) const
{
    PhraseInstance phrase;
    std::swap(phrase.def.notes, notes);
    phrase.ChangePitchKind(kind, segments_);
    std::swap(phrase.def.notes, notes);
}

void PhraseHarmony::MakeNotesScaleDegrees(PhraseNoteList& notes) const
{
    ChangePitchKind(notes, PitchKind::scale_degree);
}

void PhraseHarmony::MakeNotesChordRelative(PhraseNoteList& notes) const
{
    ChangePitchKind(notes, PitchKind::chord_tone_and_steps);
}

void PhraseHarmony::MakeNotesAbsolute(PhraseNoteList& notes) const
{
    bool are_all_plain = true;
    for (PhraseNoteEvent& note : notes.events) {
        if (is_plain_absolute(note))
            set_absolute(note, number_of_plain(note));
        else
            are_all_plain = false;
    }
    if (are_all_plain)
        return;
    ChangePitchKind(notes, PitchKind::absolute);
    for (PhraseNoteEvent& note : notes.events)
        set_absolute(note, note.note);
}

void PhraseHarmony::ResolveNotes(PhraseNoteList& notes) const
{
    PhraseInstance phrase;
    std::swap(phrase.events, notes);
    phrase.ResolveNotes(segments_);
    std::swap(phrase.events, notes);
}

void fit_chords(ChordProgression& chords, int length, const Scale& scale)
{
    if (chords.chords.IsEmpty())
        chords.InsertChord(scale.GetTonicChord(), 0);
    for (MyChord* chord : chords.chords) {
        if (!is_sound_chord(*chord))
            chord->CopyAssign(scale.GetTonicChord());
        chord->length = std::clamp(chord->length, 0, longest_song);
    }
    chords.FitToLength(length);
}

bool is_sound_scale(const Scale& scale)
{
    constexpr int widest = 23; // semitones above the root
    return scale.IsUsable() && scale.root == pitch_class(scale.root) && are_within(scale.notes, 0, widest)
        && are_within(scale.naming_notes, 0, widest);
}
