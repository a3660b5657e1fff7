#include "context/core/phrase_harmony.h"

#include "music/ticks.h"
#include "phrase/instance/phrase_instance.h"

#include <algorithm>
#include <unordered_map>

namespace {

constexpr int highest_note = 127;

bool is_plain_absolute(const PhraseNoteEvent& note)
{
    constexpr uint32_t pitch_flags =
        note_chord_tone | note_scale_degree | note_semitone | note_bass | note_absolute | note_fit_to_scale;
    return (note.flags & pitch_flags) == note_absolute && note.step_offset == 0 && note.semitone_offset == 0
        && note.octave_offset == 0;
}

bool follows_chord(const PhraseNoteEvent& note)
{
    return note.flags & (note_chord_tone | note_bass) || !(note.flags & (note_scale_degree | note_absolute));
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

// The twelve lowest notes, resolved: what is true of them is true of their pitch classes.
PhraseNoteList resolve_octave(const MyChord& chord, const Scale& scale)
{
    PhraseInstance phrase;
    phrase.events.events.Resize(12);
    phrase.events.events.ForEachIndexed(set_absolute);
    phrase.ResolveNotes(0, 1, &chord, &scale);
    return std::move(phrase.events);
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

PhraseHarmony::PhraseHarmony(const ChordProgression& chords, const Scale& scale) : scale_(scale)
{
    std::unordered_multimap<int, int> by_tones; // places in chords_
    sections_.reserve(chords.chords.Count());
    for (const MyChord* chord : chords.chords) {
        if (chord->length == 0)
            continue;
        int tones = chord->PitchClassMask() * 12 + pitch_class(chord->root);
        auto [first, last] = by_tones.equal_range(tones);
        auto known = std::find_if(
            first, last, [&](auto entry) { return is_same_chord(*chord, chords_[entry.second]); });
        if (known == last) {
            known = by_tones.emplace(tones, chords_.size());
            chords_.push_back(*chord);
        }
        sections_.push_back({chord->position, chord->length, known->second});
    }
    for (MyChord& chord : chords_)
        chord.BuildNotes(&scale);
}

const PhraseHarmony::Section& PhraseHarmony::SectionAt(int tick) const
{
    return *(std::ranges::upper_bound(sections_, std::max(tick, 0), {}, &Section::start) - 1);
}

// Segments are large, so they reach only as far as the notes that count from a chord, now or afterwards.
// Between scale degrees and MIDI notes the chords play no part, and one will do.
std::vector<HarmonySegment> PhraseHarmony::SegmentsFor(const PhraseNoteList& notes, PitchKind kind) const
{
    int first = longest_song;
    int last = 0;
    for (const PhraseNoteEvent& note : notes.events) {
        if (kind == PitchKind::chord_tone_and_steps || follows_chord(note)) {
            first = std::min(first, note.NominalPosition());
            last = std::max(last, note.NominalPosition());
        }
    }
    std::span<const Section> needed = Sections().first(1);
    if (first <= last) // a note just before a beat may yet be counted to it
        needed = {&SectionAt(first - ticks_per_quarter), &SectionAt(last + ticks_per_quarter) + 1};
    std::vector<HarmonySegment> segments;
    segments.reserve(needed.size());
    for (const Section& section : needed)
        segments.emplace_back(section.start, chords_[section.chord], scale_);
    return segments;
}

void PhraseHarmony::ChangePitchKind(PhraseNoteList& notes, PitchKind kind) const
{
    std::vector<HarmonySegment> segments = SegmentsFor(notes, kind);
    PhraseInstance phrase;
    std::swap(phrase.def.notes, notes);
    phrase.ChangePitchKind(kind, segments);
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
    std::vector<PhraseNoteList> octaves; // one for each chord
    for (const MyChord& chord : chords_)
        octaves.push_back(resolve_octave(chord, scale_));

    const Section* section = &sections_[0];
    for (PhraseNoteEvent& note : notes.events) {
        int tick = note.NominalPosition();
        if (tick < section->start || tick >= section->start + section->length)
            section = &SectionAt(tick);
        const PhraseNoteEvent& resolved = octaves[section->chord].events[pitch_class(note.note)];
        bool is_outside = resolved.pitch_class_kind == ResolvedPitch::outside_harmony;
        note.pitch_class_kind = resolved.pitch_class_kind;
        note.pitch_class_index = is_outside ? static_cast<uint8_t>(note.note) : resolved.pitch_class_index;
        note.pitch_class_degree = resolved.pitch_class_degree;
        note.velocity = 1;
    }
}

bool is_same_chord(const MyChord& a, const MyChord& b)
{
    return a.name == b.name && a.octave == b.octave && a.Equals(b);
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
