#include "views/ruler/beat_marks.h"

#include "views/tick_axis.h"

namespace {

// Widths of a beat, in pixels, above which it has these.
constexpr double width_for_label = 24;
constexpr double width_for_line = 2;

constexpr int room_beside_label = 4;

// 0 for none.
int bars_between_labels(double beat_width)
{
    return beat_width > 5 ? 1 : beat_width > 2 ? 2 : beat_width >= 1 ? 16 : 0;
}

} // namespace

int multiple_at_or_before(int number, int step)
{
    return number - (number % step + step) % step;
}

BeatMarks::BeatMarks(const TickAxis& axis, TimeSignature signature, const MeasureText& measure)
    : beats_per_bar_(signature.numerator), beat_length_(time_signature_ticks_per_beat(signature))
{
    const double beat_width = axis.PixelsOf(beat_length_);
    line_step_ = beat_width > width_for_line ? 1 : beats_per_bar_;
    ChooseLabels(beat_width, BeatAt(axis.Range().end - 1), measure);
}

void BeatMarks::ChooseLabels(double beat_width, int last_beat, const MeasureText& measure)
{
    const int widest = multiple_at_or_before(last_beat, beats_per_bar_) + beats_per_bar_ - 1;
    auto needed_width = [&] { return measure(Label(widest)) + room_beside_label; };

    labels_name_beats_ = true;
    label_step_ = 1;
    if (beat_width > width_for_label && beat_width >= needed_width())
        return;

    labels_name_beats_ = false;
    label_step_ = bars_between_labels(beat_width) * beats_per_bar_;
    const int needed = needed_width();
    while (label_step_ > 0 && label_step_ * beat_width < needed)
        label_step_ *= 2;
}

int BeatMarks::BeatAt(int tick) const
{
    return multiple_at_or_before(tick, beat_length_) / beat_length_;
}

PString BeatMarks::Label(int beat) const
{
    const int first_of_bar = multiple_at_or_before(beat, beats_per_bar_);
    const int bar = first_of_bar / beats_per_bar_ + 1;
    return labels_name_beats_ ? PString::Format("%d.%d", bar, beat - first_of_bar + 1)
                              : PString::Format("%d", bar);
}
