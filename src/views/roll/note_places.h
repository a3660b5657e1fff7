#pragma once

#include "framework/geometry.h"
#include "views/roll/shown_phrase.h"

#include <functional>

class TickAxis;
struct PhraseNoteEvent;

// A note where it is painted.
struct PlacedNote {
    const PhraseNoteEvent* event;
    int phrase;
    int index;
    PRect rect;
};

// Where the notes of a piano roll lie, and in which order they are painted. Painting and the hit test both
// ask here, so the note that is seen on top is the one that is clicked. It only borrows: make one for each
// use.
class NotePlaces {
public:
    std::span<const ShownPhrase> phrases;
    const TickAxis& axis;
    const PitchRows& rows;
    const PhraseEditorSwitches& switches;
    OverlapMode overlap;
    PRect inner_frame;
    float bar_height; // of the one lane

    PRect NoteRect(const ShownPhrase& phrase, int index) const;

    // Around all its notes, over its whole length.
    PRect PhraseRect(const ShownPhrase& phrase) const;

    // The notes of the axis's range that reach into the area, those underneath first.
    void ForEachNote(const PRect& area, const std::function<void(const PlacedNote&)>& visit) const;

private:
    Lane LaneOf(const ShownPhrase& phrase, int index) const;
    PRect Rect(double left, double right, float top, float bottom) const;
    PRect Bar(double left, double right) const;
    TickRange TicksOf(const PRect& area) const;
    std::vector<int> PhrasesInOrder() const;
};
