#pragma once

#include "music/ticks.h"

#include <functional>
#include <string_view>

class TickAxis;

// Which beats get a line and which a label in the ruler, at the present zoom of an axis. Beats are numbered
// from 0, at tick 0.
class BeatMarks {
public:
    using MeasureText = std::function<int(std::string_view text)>; // its width, in pixels

    // The signature is valid. Labels are thinned out until the widest of the range has room.
    BeatMarks(const TickAxis& axis, TimeSignature signature, const MeasureText& measure);

    int BeatLength() const { return beat_length_; } // in ticks
    int BeatAt(int tick) const;
    bool BeginsBar(int beat) const { return beat % beats_per_bar_ == 0; }
    bool HasLabel(int beat) const { return label_step_ > 0 && beat % label_step_ == 0; }

    // Beats from one to the next; both count from beat 0.
    int LineStep() const { return line_step_; }
    int LabelStep() const { return label_step_; } // 0: there are no labels

    PString Label(int beat) const; // "12.3" where every beat has room for it, else "12"

private:
    void ChooseLabels(double beat_width, int last_beat, const MeasureText& measure);

    int beats_per_bar_;
    int beat_length_;
    int line_step_ = 1;
    int label_step_ = 0;
    bool labels_name_beats_ = false;
};
