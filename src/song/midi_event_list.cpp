#include "song/midi_event_list.h"

#include "phrase/curve.h"

#include <algorithm>

static constexpr uint8_t note_off = 0x80;

void MidiEventList::AddEvent(int tick, int length, uint8_t status, uint8_t value, uint8_t key)
{
    Event event = {.tick = tick, .length = length, .status = status, .key = key, .value = value};
    auto place = events_.end();
    if (!events_.empty() && tick < events_.back().tick) {
        place = status == note_off ? std::ranges::lower_bound(events_, tick, {}, &Event::tick)
                                   : std::ranges::upper_bound(events_, tick, {}, &Event::tick);
    }
    events_.insert(place, event);
}

static bool is_of_kind(const MidiEventList::Event& event, int8_t kind)
{
    switch (kind) {
    case MIDICCCurve::pitch_bend:
        return event.status == 0xE0;
    case MIDICCCurve::channel_pressure:
        return event.status == 0xD0;
    case MIDICCCurve::polyphonic_pressure:
        return event.status == 0xA0;
    default:
        return kind >= 0 && event.status == 0xB0 && event.key == kind;
    }
}

void MidiEventList::RemoveControllerEvents(int8_t kind, int from, int to)
{
    auto first = std::ranges::lower_bound(events_, from, {}, &Event::tick);
    auto last = std::ranges::upper_bound(events_, to, {}, &Event::tick);
    if (first < last)
        events_.erase(
            std::remove_if(first, last, [=](const Event& event) { return is_of_kind(event, kind); }), last);
}
