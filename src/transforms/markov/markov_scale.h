#pragma once

#include "framework/arithmetic.h"
#include "framework/fixed_array.h"
#include "music/pitch_class.h"

#include <cstdint>
#include <optional>

class PBuffer;

// The scale on which a Markov chain moves. Its notes are numbered through all octaves: these are the steps,
// and step 0 is at first the scale's first note from MIDI note 48 upwards.
class MarkovScale {
public:
    MarkovScale() = default; // without notes
    explicit MarkovScale(const PitchClassWeights& weights); // the pitch classes that have a weight

    bool operator==(const MarkovScale&) const = default;

    bool IsEmpty() const { return degrees_.IsEmpty(); }
    int Count() const { return degrees_.Count(); } // steps in an octave
    int PitchClassOf(int degree) const { return pitch_class(degrees_[degree] + base_note_); }

    int ScaleDegreeOf(int note) const; // -1 outside the scale
    bool Contains(int note) const { return ScaleDegreeOf(note) >= 0; }

    // Between MIDI notes of the scale and steps. StepToNote needs a scale that isn't empty.
    int16_t NoteToStep(int note) const;
    int StepToNote(int step) const
    {
        return 12 * floor_div(step, Count()) + degrees_[wrap(step, Count())] + base_note_;
    }

    // The nearest MIDI note of the scale, if there is one within an octave. A search beyond the two
    // neighbouring semitones stays between `lowest` and 127.
    enum class Neighbour { below, above }; // which of them wins when both belong to the scale
    std::optional<int> NearestNote(int note, Neighbour preferred, int lowest) const;

    // The MIDI note of step 0. Another one transposes the scale.
    int BaseNote() const { return base_note_; }
    void SetBaseNote(int note) { base_note_ = static_cast<int16_t>(note); }

    void Write(PBuffer& target) const;
    void Read(PBuffer& source); // what is no scale reads as an empty one

private:
    FixedArray<int16_t, 12> degrees_; // semitones above the base note, ascending from 0
    int16_t base_note_ = 60;
};
