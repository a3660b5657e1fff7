#include "transforms/markov/markov_scale.h"

#include "framework/buffer.h"

MarkovScale::MarkovScale(const PitchClassWeights& weights)
{
    constexpr int lowest_base_note = 48;
    for (int pitch = lowest_base_note; pitch < lowest_base_note + 12; pitch++) {
        if (weights[pitch_class(pitch)] == 0)
            continue;
        if (IsEmpty())
            base_note_ = static_cast<int16_t>(pitch);
        degrees_.Add(static_cast<int16_t>(pitch - base_note_));
    }
}

int MarkovScale::ScaleDegreeOf(int note) const
{
    auto found = std::ranges::find(degrees_, pitch_class(note - base_note_));
    return found == degrees_.end() ? -1 : static_cast<int>(found - degrees_.begin());
}

int16_t MarkovScale::NoteToStep(int note) const
{
    return static_cast<int16_t>(ScaleDegreeOf(note) + Count() * floor_div(note - base_note_, 12));
}

std::optional<int> MarkovScale::NearestNote(int note, Neighbour preferred, int lowest) const
{
    int side = preferred == Neighbour::above ? 1 : -1;
    for (int near : {note, note + side, note - side}) {
        if (Contains(near))
            return near;
    }
    for (int distance = 2; distance < 12; distance++) {
        if (note + distance <= 127 && Contains(note + distance))
            return note + distance;
        if (note - distance >= lowest && Contains(note - distance))
            return note - distance;
    }
    return {};
}

void MarkovScale::Write(PBuffer& target) const
{
    target.WriteInt16(base_note_);
    target.WriteInt32(Count());
    for (int16_t degree : degrees_)
        target.WriteInt16(degree);
}

void MarkovScale::Read(PBuffer& source)
{
    base_note_ = source.ReadInt16();
    degrees_.MakeEmpty();
    bool is_scale = true;
    for (int count = source.ReadInt32(); count > 0 && !source.IsAtEnd(); count--) {
        int16_t degree = source.ReadInt16();
        is_scale &= IsEmpty() ? degree == 0 : degree > degrees_[Count() - 1] && degree < 12;
        degrees_.Add(degree);
    }
    if (!is_scale)
        degrees_.MakeEmpty();
}
