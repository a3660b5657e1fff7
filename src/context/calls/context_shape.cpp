// The operations that change pitches, and those that add and remove notes.

#include "context/core/phrase_harmony.h"
#include "context/quorvane_context.h"

#include <algorithm>

namespace {

// The lowest or the highest of the notes that begin within each eighth; of equal ones the first.
TArray<int> find_outer_notes(const PhraseNoteList& notes, OuterVoice voice)
{
    constexpr int window = ticks_per_quarter / 2;

    TArray<int> found;
    const PhraseNoteEvent* outer = nullptr;
    for (int i = 0; i < notes.events.Count(); i++) {
        const PhraseNoteEvent& note = notes.events[i];
        if (!outer || note.start / window != outer->start / window)
            found.Add(i);
        else if (voice == OuterVoice::lowest ? note.note < outer->note : note.note > outer->note)
            found[found.Count() - 1] = i;
        outer = &notes.events[found[found.Count() - 1]];
    }
    return found;
}

// For each note whether another one sounds at some time with it.
std::vector<bool> find_overlapped(const TArray<PhraseNoteEvent>& notes)
{
    std::vector<bool> overlapped(notes.Count());
    int latest_end = 0;
    for (int i = 0; i < notes.Count(); i++) {
        bool reaches_next = i + 1 < notes.Count() && notes[i + 1].start < notes[i].SoundingEnd();
        overlapped[i] = notes[i].start < latest_end || reaches_next;
        latest_end = std::max(latest_end, notes[i].SoundingEnd());
    }
    return overlapped;
}

// The first size of the interval that stays in the scale, or else the major or perfect one.
int added_pitch(int pitch, OuterVoice voice, VoiceInterval interval, const Scale& scale)
{
    static const std::vector<int> sizes_by_interval[] = {{4, 3}, {7, 6, 8}, {11, 10}};

    const std::vector<int>& sizes = sizes_by_interval[static_cast<int>(interval)];
    int direction = voice == OuterVoice::lowest ? -1 : 1;
    auto fitting =
        std::ranges::find_if(sizes, [&](int size) { return scale.ContainsPitch(pitch + direction * size); });
    return pitch + direction * (fitting == sizes.end() ? sizes[0] : *fitting);
}

}

void QuorvaneContext::AddOuterVoiceNotes(OuterVoice voice, VoiceInterval interval)
{
    EditNotes([&](PhraseNoteList& notes) {
        PhraseNoteList added;
        for (int index : find_outer_notes(notes, voice))
            added.AppendCopiesWithPitch(
                {index}, notes, added_pitch(notes.events[index].note, voice, interval, state_.scale));
        added.RemoveInvalidNotes();
        notes.InsertAll(std::move(added.events));
    });
}

void QuorvaneContext::RemoveOuterNotes(OuterVoice voice)
{
    EditNotes([&](PhraseNoteList& notes) {
        std::vector<bool> overlapped = find_overlapped(notes.events);
        TArray<int> removed = find_outer_notes(notes, voice);
        removed.RemoveIf([&](int index) { return !overlapped[index] || notes.events[index].IsLocked(); });
        notes.RemoveAtIndices(removed);
    });
}

void QuorvaneContext::FormNewChords(Run run)
{
    RunOperation(Operation::form_chords, run, [&](PhraseNoteList& notes) {
        harmony_->MakeNotesScaleDegrees(notes);
        notes.RandomStepTranspose(
            state_.options.chords_to_form, state_.options.tolerance, selected_or_all(notes));
    });
}

void QuorvaneContext::RandomizePitches(Run run)
{
    RunOperation(Operation::pitches, run, [&](PhraseNoteList& notes) {
        const ContextOptions& options = state_.options;
        if (options.pitch_offsets_up == 0 && options.pitch_offsets_down == 0) {
            for (Option offsets : {&ContextOptions::pitch_offsets_up, &ContextOptions::pitch_offsets_down})
                StoreOption(offsets, option_row(offsets).initial);
        }
        if (!options.pitch_chromatic)
            harmony_->MakeNotesScaleDegrees(notes);
        AllowedIntervals allowed = {.semitones = options.pitch_chromatic != 0,
            .up_mask = options.pitch_offsets_up,
            .down_mask = options.pitch_offsets_down};
        notes.RandomIntervalTranspose(options.pitch_note_count, allowed, selected_or_all(notes));
    });
}

void QuorvaneContext::AddConnectingNotes(Run run)
{
    RunOperation(Operation::connecting_notes, run, [&](PhraseNoteList& notes) {
        const ContextOptions& options = state_.options;
        Connect side = to_connect(options.connecting_side);
        if (!notes.InsertConnectingNotes(options.connecting_count, side, options.connecting_length, nullptr))
            ShowNotice(ContextViews::Notice::hint, "Not possible to add connecting notes...");
        harmony_->MakeNotesAbsolute(notes);
        notes.ClipToLength();
    });
}

void QuorvaneContext::RemoveShortNotes(Run run)
{
    constexpr int thirty_second = ticks_per_whole / 32;

    RunOperation(Operation::short_notes, run, [&](PhraseNoteList& notes) {
        notes.RemoveShortNotes(state_.options.short_note_length * thirty_second, selected_or_all(notes));
    });
}
