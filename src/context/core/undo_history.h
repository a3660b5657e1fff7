#pragma once

#include "context/core/operation_frame.h"
#include "phrase/rhythm/beat_timing.h"

#include <deque>

class ChordProgression;

// The phrase as it was after each of the last edits, oldest first, and the place of the one that is shown.
// Who runs an operation again and again until the result pleases loses old results, and keeps what was there
// before.
class UndoHistory {
public:
    static constexpr int depth = 32;

    struct Snapshot {
        std::shared_ptr<const PhraseNoteList> notes;
        std::shared_ptr<const ChordProgression> chords;
        BeatTiming groove;
        int markov_base_note; // the chain goes with the key of the phrase
        LastOperation operation; // that made it, and goes on when it is redone
        int key_press = 0; // that made it, if one did; what a held key does is one step
        bool was_tried_again = false; // Push() finds out
    };

    // It becomes the newest: what was undone before can't be redone any more.
    void Push(Snapshot snapshot);
    void Clear() { *this = {}; }

    // For changes that are no steps, such as selecting: the way back leads to these notes.
    void KeepShown(const OperationFrame::Notes& notes, const LastOperation& operation);

    bool CanUndo() const { return shown_ > 0; }
    bool CanRedo() const { return shown_ + 1 < std::ssize(snapshots_); }

    // These give what to show now, or null at the end of the history.
    Snapshot* Undo() { return CanUndo() ? &snapshots_[--shown_] : nullptr; }
    Snapshot* Redo() { return CanRedo() ? &snapshots_[++shown_] : nullptr; }

private:
    void MakeRoom();

    std::deque<Snapshot> snapshots_;
    int shown_ = -1;
};
