// Voicings, new progressions, and the edits of the chord track.

#include "context/core/phrase_harmony.h"
#include "context/operations/chord_edge.h"
#include "context/operations/scale_formulas.h"
#include "context/operations/voicings.h"
#include "context/quorvane_context.h"

#include <algorithm>
#include <ranges>

namespace {

using Notice = ContextViews::Notice;

PString describe_unvoiced(const std::vector<TickRange>& chords)
{
    constexpr int most_lines = 8; // more are not read before the bubble fades

    PString text;
    for (TickRange chord : chords | std::views::take(most_lines)) {
        text.Append(
            PString::Format("Notes unchanged from %d/4, length: %d/4 (no voicing found based on the rules)\n",
                chord.start / ticks_per_quarter, (chord.end - chord.start) / ticks_per_quarter));
    }
    if (std::ssize(chords) > most_lines)
        text.Append("...\n");
    return text;
}

bool is_cut_to_click(const PhraseNoteEvent& note, const PhraseNoteEvent& next)
{
    constexpr int thirty_second = ticks_per_whole / 32;
    return !note.IsLocked() && next.start < note.End() && next.start - note.start < thirty_second;
}

// Whether both belong to a chord that is rolled from the top, and not a grace note to its main one.
bool is_top_of_roll(const PhraseNoteEvent& note, const PhraseNoteEvent& next)
{
    return note.note > next.note && note.End() - next.start > next.start - note.start;
}

// Of two notes of which the next would cut the first to a click only one stays.
void remove_clicks(PhraseNoteList& notes, Affect affect)
{
    TArray<int> removed;
    int last = -1; // of those that stay
    for (int i = 0; i < notes.events.Count(); i++) {
        const PhraseNoteEvent& next = notes.events[i];
        if (affect == Affect::selected && !next.IsSelected())
            continue;
        if (last >= 0 && is_cut_to_click(notes.events[last], next)) {
            const bool first_stays = is_top_of_roll(notes.events[last], next) && !next.IsLocked();
            removed.Add(first_stays ? i : last);
            if (first_stays)
                continue;
        }
        last = i;
    }
    notes.RemoveAtIndices(removed);
}

// Among the notes that are affected, each unlocked one ends where the next one begins.
void end_at_next_note(PhraseNoteList& notes, Affect affect)
{
    int next_start = notes.length;
    for (PhraseNoteEvent& note : notes.events | std::views::reverse) {
        if (note.IsEditable(affect) && note.start < next_start)
            note.EndBy(next_start);
        if (affect == Affect::all || note.IsSelected())
            next_start = note.start;
    }
}

bool has_next_chord(const ChordProgression& chords, int index)
{
    return index >= 0 && index < chords.chords.Count() - 1;
}

int end_of(const MyChord& chord)
{
    return chord.position + chord.length;
}

TickRange ticks_of(const ChordProgression& chords, int first, int last)
{
    return {chords.chords[first]->position, end_of(*chords.chords[last])};
}

// From the same notes in the same order.
void take_selection(PhraseNoteList& notes, const PhraseNoteList& source)
{
    notes.events.ForEachIndexed([&](PhraseNoteEvent& note, int i) {
        note.flags = (note.flags & ~note_selected) | (source.events[i].flags & note_selected);
    });
}

}

void QuorvaneContext::Revoice(Voicing voicing)
{
    EditNotes([&](PhraseNoteList& notes) {
        std::vector<TickRange> unvoiced = revoice_chords(notes, *harmony_, state_.options, voicing);
        if (!unvoiced.empty())
            ShowNotice(Notice::error, describe_unvoiced(unvoiced));
    });
}

void QuorvaneContext::ExtendVoicing()
{
    EditNotes([&](PhraseNoteList& notes) { extend_voicings_down(notes, *harmony_, state_.options); });
}

void QuorvaneContext::MakeMonophonic()
{
    EditNotes([&](PhraseNoteList& notes) {
        Affect affect = selected_or_all(notes);
        notes.KeepTopNotePerGroup(state_.options.tolerance, affect);
        remove_clicks(notes, affect);
        end_at_next_note(notes, affect);
        notes.ClipToLength();
    });
}

// Changing the chords

// The change gets copies of both, and alters the chords only within those ticks. The notes there count from
// the chords, so they follow.
void QuorvaneContext::EditChords(TickRange ticks,
    const std::function<void(ChordProgression& chords, PhraseNoteList& notes)>& change, Operation operation,
    Run run)
{
    PhraseNoteList notes = BeginOperation(operation, run);
    harmony_->MakeNotesChordRelative(notes, ticks);
    ChordProgression chords;
    chords.CopyFrom(*state_.chords);
    change(chords, notes);
    notes.SetTimingOffsets(state_.options.tolerance);
    CommitPhraseEdit(std::move(notes), chords);
}

void QuorvaneContext::RandomizeProgression()
{
    constexpr int five_or_more = 5;

    Edit edit(*this);
    EditChords({0, state_.notes->length}, [&](ChordProgression& chords, PhraseNoteList& notes) {
        const std::span<const PhraseHarmony::Section> before = harmony_->Sections();
        const int wanted = state_.options.progression_chords;
        const bool keeps_rhythm = wanted == 0;
        auto formula = pick_scale_formula(state_.scale,
            {.chords = keeps_rhythm ? static_cast<int>(before.size()) : wanted,
                .or_more = wanted == five_or_more});
        if (!formula)
            return ShowNotice(Notice::error, "No progression found.");

        chords.CopyFrom(*formula);
        if (keeps_rhythm && chords.chords.Count() == std::ssize(before)) {
            for (int i = 0; i < chords.chords.Count(); i++)
                chords.chords[i]->length = before[i].length;
        }
        lay_out_formula(chords, state_.scale, state_.signature, notes.length);
    });
    PushUndoSnapshot();
}

void QuorvaneContext::SetChord(int index, const MyChord& chord)
{
    Edit edit(*this);
    if (!state_.chords->GetChord(index) || !chord.HasNotes())
        return Refuse();

    ChordChoice& choice = last_operation_.chord_choice;
    const bool tries_another = last_operation_.Kind() == Operation::chord_choice && choice.index == index;
    if (tries_another)
        harmony_ = choice.harmony;
    else
        choice = {index, harmony_};
    auto choose = [&](ChordProgression& chords, PhraseNoteList& notes) {
        chords.chords[index]->CopyAssign(chord);
        take_selection(notes, *state_.notes);
    };
    EditChords(ticks_of(*state_.chords, index, index), choose, Operation::chord_choice,
        tries_another ? Run::reroll : Run::on_top);

    if (tries_another && !drag_)
        history_.Undo(); // the choice before: both are one step
    PushUndoSnapshot();
}

void QuorvaneContext::SplitChord(int tick)
{
    Edit edit(*this);
    const TList<MyChord*>& present = state_.chords->chords;
    int index = 0;
    while (index < present.Count() && end_of(*present[index]) <= tick)
        index++;
    if (index == present.Count() || tick <= present[index]->position)
        return Refuse();

    ChordProgression chords;
    chords.CopyFrom(*state_.chords);
    MyChord& first = *chords.chords[index];
    chords.InsertChord(first, index + 1);
    first.length = tick - first.position;
    chords.chords[index + 1]->length -= first.length;
    CommitPhraseEdit(BeginOperation(), chords);
    PushUndoSnapshot();
}

void QuorvaneContext::JoinChords(int index)
{
    Edit edit(*this);
    if (!has_next_chord(*state_.chords, index))
        return Refuse();
    EditChords(ticks_of(*state_.chords, index, index + 1), [=](ChordProgression& chords, PhraseNoteList&) {
        chords.chords[index]->length += chords.chords[index + 1]->length;
        chords.chords.RemoveItemAt(index + 1);
    });
    PushUndoSnapshot();
}

void QuorvaneContext::MoveChordBoundary(int index, int tick)
{
    Edit edit(*this);
    if (!has_next_chord(*state_.chords, index))
        return Refuse();
    TickRange both = ticks_of(*state_.chords, index, index + 1);
    if (tick < both.start || tick > both.end)
        return Refuse();
    EditChords(both, [=](ChordProgression& chords, PhraseNoteList& notes) {
        int boundary = end_of(*chords.chords[index]);
        chords.chords[index]->length += tick - boundary;
        chords.chords[index + 1]->length -= tick - boundary;
        move_chord_edge(notes, boundary, tick);
    });
    PushUndoSnapshot();
}
