#include "views/roll/note_index.h"

#include "phrase/instance/phrase_instance.h"

NoteIndex::NoteIndex(const PhraseNoteList& notes) : count_(notes.events.Count())
{
    PhraseInstance::NoteRange range;
    range.highest = INT16_MIN;
    for (int index = 0; index < count_; index++) {
        const PhraseNoteEvent& note = notes.events[index];
        if (index % block_size == 0)
            blocks_.push_back({note.start, note.start});
        TickRange& block = blocks_.back();
        block = {std::min(block.start, note.start), std::max(block.end, note.SoundingEnd())};
        range.Widen(note.note);
        if (note.IsSelected())
            selected_.push_back(index);
    }
    if (range.lowest <= range.highest)
        pitches_ = {range.lowest, range.highest};
}
