#include "song/tracks/midi_event_list.h"

#include "phrase/controllers/curve.h"

#include <algorithm>

static constexpr uint8_t note_on = 0x90;
static constexpr uint8_t note_off = 0x80;

void MidiEventList::Clear()
{
    notes_.clear();
    controllers_.clear();
    last_tick_ = INT_MIN;
    next_order_ = 1;
}

void MidiEventList::AddEvent(int tick, int length, uint8_t status, uint8_t value, uint8_t key)
{
    bool goes_first = status == note_off && tick < last_tick_;
    last_tick_ = std::max(last_tick_, tick);
    const Added added = {{tick, length, status, key, value}, goes_first ? -next_order_ : next_order_};
    next_order_++;
    if (status == note_on || status == note_off) {
        notes_.push_back(added);
        return;
    }
    auto place = controllers_.end();
    while (place != controllers_.begin() && place[-1].event.tick > tick) // curves send in order
        --place;
    controllers_.insert(place, added);
}

std::vector<MidiEventList::Event> MidiEventList::Events() const
{
    std::vector<Added> all = notes_;
    all.insert(all.end(), controllers_.begin(), controllers_.end());
    std::ranges::sort(all, [](const Added& a, const Added& b) {
        return a.event.tick != b.event.tick ? a.event.tick < b.event.tick : a.order < b.order;
    });
    std::vector<Event> events;
    events.reserve(all.size());
    for (const Added& added : all)
        events.push_back(added.event);
    return events;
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
    auto tick_of = [](const Added& added) { return added.event.tick; };
    auto first = std::ranges::lower_bound(controllers_, from, {}, tick_of);
    auto last = std::ranges::upper_bound(controllers_, to, {}, tick_of);
    if (first < last) {
        auto kept =
            std::remove_if(first, last, [=](const Added& added) { return is_of_kind(added.event, kind); });
        controllers_.erase(kept, last);
    }
}
