#pragma once

#include "framework/list.h"
#include "framework/string.h"
#include "music/chords/chord.h"

class PBuffer;
class Scale;

// A named row of chords, each with its length in ticks. Length 0 means "not set".
class ChordProgression {
public:
    PString name;
    TObjectList<MyChord*> chords; // their positions are laid by GetTotalLength

    void CopyFrom(const ChordProgression& other);

    // Null when there is no such chord.
    MyChord* GetChord(int index) const { return chords.ItemAt(index); }

    // Inserts an enabled copy; an index outside the progression appends.
    void InsertChord(const MyChord& chord, int index);

    // The sum of the lengths. Also sets the positions, so that each chord begins where the one before ends.
    int GetTotalLength();

    // Lengthens or shortens the last chord, and drops the chords that lie behind the end.
    void FitToLength(int ticks);

    // The chord's length, or 512 ticks when it isn't set. ChordAt counts with this.
    static int DurationOf(const MyChord& chord);

    // The chord that sounds at a tick when the first one starts at `start`, or null.
    MyChord* ChordAt(int tick, int start) const;

    // The symbols of the first 64 chords: "C - Am - F - G".
    PString GetText(ChordNaming naming, const Scale* scale) const;

    // Storage. Reading gives -1 when there is no progression at the buffer's position, and when the data
    // can't hold as many chords as it says: the progression has none then.

    void WriteBinary(PBuffer& buffer) const;
    int ReadBinary(PBuffer& buffer);
};
