#pragma once

#include "views/roll/note_index.h"
#include "views/roll/roll_style.h"

#include <cstdint>
#include <memory>
#include <span>

class PhraseInstance;
class Track;
struct AudioSamples;

// Where a note lies among those of its pitch that it overlaps.
struct Lane {
    uint8_t index = 0;
    uint8_t count = 0; // 0: it has the row to itself
};

// A phrase as the piano roll paints it: a value that points to nothing that can change.
struct ShownPhrase {
    explicit ShownPhrase(std::shared_ptr<const PhraseNoteList> shown_notes);

    // A copy of what an editor of this type shows of the instance. Hold its song.
    ShownPhrase(PhraseInstance& instance, PhraseEditorType type);

    std::shared_ptr<const PhraseNoteList> notes; // never null; counted from the position
    NoteIndex index;
    std::vector<Lane> lanes; // one for each note, or none: see find_overlap_lanes

    int position = 0;
    int pre_roll = 0; // 0 or less: notes may begin so far before the position
    int length = 0;

    bool is_marked = false; // selected as a whole
    bool is_muted = false;
    bool is_edited = false;
    bool has_parent = false;
    bool is_from_track = false;

    // An audio phrase shows these in place of notes.
    bool is_audio = false;
    std::shared_ptr<const AudioSamples> samples; // null when its file couldn't be read
    float tempo = 120;
    uint32_t color = 0xFF78C2FF;

    TickRange Extent() const { return {position + pre_roll, position + length}; }
};

// All that lie on the track, in order.
std::vector<ShownPhrase> shown_phrases_of(Track& track, PhraseEditorType type);

// Gives lanes to the notes of one pitch that overlap each other. In an editing view each note of the first
// phrase has a lane of its own; in the others each phrase has one.
void find_overlap_lanes(std::span<ShownPhrase> phrases, PhraseEditorType type);
