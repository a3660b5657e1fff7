#include "phrase/note_list.h"

#include <algorithm>

bool PhraseNoteList::HasSelection() const
{
    return std::any_of(
        events.begin(), events.end(), [](const PhraseNoteEvent& event) { return event.IsSelected(); });
}

bool PhraseNoteList::HasGridPosition(int position) const
{
    return std::any_of(events.begin(), events.end(),
        [&](const PhraseNoteEvent& event) { return event.NominalPosition() == position; });
}

bool PhraseNoteList::IsOverlapped(int index) const
{
    const PhraseNoteEvent& event = events[index];
    for (int i = 0; i < events.Count() && events[i].start < event.SoundingEnd(); i++) {
        if (i != index && events[i].SoundingEnd() > event.start)
            return true;
    }
    return false;
}

int PhraseNoteList::LastNoteEnd() const
{
    int latest = -10000000;
    for (const PhraseNoteEvent& event : events) {
        if (event.HasValidNote())
            latest = std::max(latest, event.End());
    }
    return latest;
}

int PhraseNoteList::IndexOfStart(int position) const
{
    int index = NextEventAt(position);
    return index >= 0 && events[index].start == position ? index : -1;
}

int PhraseNoteList::NextEventAt(int position) const
{
    auto next = std::lower_bound(events.begin(), events.end(), position,
        [](const PhraseNoteEvent& event, int start) { return event.start < start; });
    return next == events.end() ? -1 : static_cast<int>(next - events.begin());
}

template <typename Predicate>
static PhraseNoteList::FirstAndLast find_first_and_last(
    const TArray<PhraseNoteEvent>& events, Predicate counts)
{
    PhraseNoteList::FirstAndLast found;
    for (int i = 0; i < events.Count(); i++) {
        if (!counts(events[i]))
            continue;
        if (found.first < 0 || events[i].start < events[found.first].start)
            found.first = i;
        if (found.last < 0 || events[i].End() > events[found.last].End())
            found.last = i;
    }
    return found;
}

PhraseNoteList::FirstAndLast PhraseNoteList::FindFirstAndLast() const
{
    return find_first_and_last(events, [](const PhraseNoteEvent&) { return true; });
}

PhraseNoteList::FirstAndLast PhraseNoteList::FindFirstAndLastSelected() const
{
    return find_first_and_last(events, [](const PhraseNoteEvent& event) { return event.IsEditable(true); });
}
