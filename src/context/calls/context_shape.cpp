// The operations that change pitches, and those that add and remove notes.

#include "context/core/phrase_harmony.h"
#include "context/operations/melody_notes.h"
#include "context/operations/outer_voice.h"
#include "context/quorvane_context.h"

#include <algorithm>

namespace {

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
    EditNotes([=](PhraseNoteList& notes) { notes.RemoveAtIndices(find_spare_outer_notes(notes, voice)); });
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
        const bool was_melody = is_melody(notes);
        if (!notes.InsertConnectingNotes(options.connecting_count, side, options.connecting_length, nullptr))
            ShowNotice(ContextViews::Notice::hint, "Not possible to add connecting notes...");
        if (was_melody) // only new notes are steps beside another
            keep_melody(notes, [](const PhraseNoteEvent& note) { return note.step_offset != 0; });
        harmony_->MakeNotesAbsolute(notes);
        notes.ClipToLength();
    });
}

void QuorvaneContext::RemoveShortNotes(Run run)
{
    RunOperation(Operation::short_notes, run, [&](PhraseNoteList& notes) {
        notes.RemoveShortNotes(state_.options.short_note_length * thirty_second_note, selected_or_all(notes));
    });
}
