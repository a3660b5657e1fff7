#include "phrase/rhythm/beat_timing.h"

#include "framework/arithmetic.h"
#include "framework/buffer.h"
#include "framework/fourcc.h"

#include <algorithm>
#include <cmath>

static constexpr int version = 1;
static constexpr int format_mark = 1;

int stretch_in_beat(int position, int old_length, int new_length)
{
    return static_cast<int>(std::lround(static_cast<double>(position) * new_length / old_length));
}

void BeatTiming::SetTimeSignature(TimeSignature signature)
{
    if (signature == signature_)
        return;
    signature_ = signature;
    if (signature.numerator < 0)
        return;
    positions.fill(0);
    int ticks_per_beat = time_signature_ticks_per_beat(signature);
    for (int beat = 0; beat <= std::min<int>(signature.numerator, max_beats); beat++)
        positions[beat] = beat * ticks_per_beat;
}

bool BeatTiming::IsStraight(int beat) const
{
    int ticks_per_beat = time_signature_ticks_per_beat(signature_);
    return positions[beat] == beat * ticks_per_beat && positions[beat + 1] == (beat + 1) * ticks_per_beat;
}

int BeatTiming::GridToGroove(int position) const
{
    if (!signature_.IsValid())
        return position;
    int in_bar = wrap(position, time_signature_ticks_per_bar(signature_));
    int ticks_per_beat = time_signature_ticks_per_beat(signature_);
    int beat = in_bar / ticks_per_beat;
    if (IsStraight(beat))
        return position;
    int bar = position - in_bar;
    int length = positions[beat + 1] - positions[beat];
    return bar + positions[beat] + stretch_in_beat(in_bar % ticks_per_beat, ticks_per_beat, length);
}

int BeatTiming::GrooveToGrid(int position) const
{
    if (!signature_.IsValid())
        return position;
    int in_bar = wrap(position, time_signature_ticks_per_bar(signature_));
    int ticks_per_beat = time_signature_ticks_per_beat(signature_);
    for (int beat = 0; beat < signature_.numerator; beat++) {
        if (in_bar < positions[beat] || in_bar >= positions[beat + 1])
            continue;
        if (IsStraight(beat))
            return position;
        int bar = position - in_bar;
        int length = positions[beat + 1] - positions[beat];
        return bar + beat * ticks_per_beat
            + stretch_in_beat(in_bar - positions[beat], length, ticks_per_beat);
    }
    return position;
}

void BeatTiming::Write(PBuffer& target) const
{
    target.WriteUInt32(fourcc("Tmng"));
    target.WriteInt16(version);
    target.WriteInt8(signature_.numerator);
    target.WriteUInt8(signature_.denominator);
    target.WriteUInt8(0);
    target.WriteUInt8(format_mark);
    int ticks_per_beat = time_signature_ticks_per_beat(signature_);
    for (int beat = 0; beat <= signature_.numerator; beat++)
        target.WriteInt32(beat <= max_beats ? positions[beat] : beat * ticks_per_beat);
}

int BeatTiming::Read(PBuffer& source)
{
    if (source.ReadUInt32() != fourcc("Tmng") || source.ReadInt16() != version)
        return -1;
    TimeSignature signature;
    signature.numerator = source.ReadInt8();
    signature.denominator = source.ReadUInt8();
    source.ReadUInt8();
    if (source.ReadUInt8() != format_mark)
        return -1;

    signature_ = signature;
    if (signature.numerator < 0)
        return 0;
    positions.fill(0);
    for (int beat = 0; beat <= signature.numerator; beat++) {
        int position = read_ticks(source);
        if (beat <= max_beats)
            positions[beat] = position;
    }
    return 0;
}
