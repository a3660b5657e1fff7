#include "music/detection/sounding_notes.h"

#include <algorithm>

float SoundingSection::WeightOf(int pitch_classes) const
{
    float weight = 0;
    for (int i : heard)
        weight += pitch_classes & pitch_class_bit(i) ? weights[i] : 0;
    return weight;
}

FixedArray<int, 12> SoundingSection::LightestFirst(int pitch_classes) const
{
    FixedArray<int, 12> sorted;
    for (int i : heard) {
        if (!(pitch_classes & pitch_class_bit(i)))
            continue;
        int place = 0;
        while (place < sorted.Count() && weights[sorted[place]] < weights[i])
            place++;
        sorted.Insert(i, place);
    }
    return sorted;
}

int SoundingSection::WithoutPassingNotes(int pitch_classes, float part) const
{
    float least = part * WeightOf(pitch_classes);
    FixedArray<int, 12> sorted = LightestFirst(pitch_classes);
    for (int i = 0; i < sorted.Count() - 3 && weights[sorted[i]] < least; i++)
        pitch_classes &= ~pitch_class_bit(sorted[i]);
    return pitch_classes;
}

SoundingNotes::SoundingNotes(std::span<const noteinfo> notes)
{
    notes_.reserve(notes.size());
    for (noteinfo note : notes) {
        if (note.pitch < 0)
            continue;
        note.start = std::clamp(note.start, -longest_song, longest_song);
        note.end = std::clamp(note.end, note.start, longest_song);
        end_ = std::max(end_, note.end);
        notes_.push_back(note);
    }
    if (!std::ranges::is_sorted(notes_, {}, &noteinfo::start))
        std::ranges::stable_sort(notes_, {}, &noteinfo::start);

    longer_before_.resize(notes_.size());
    for (int i = 0; i < static_cast<int>(notes_.size()); i++) {
        int before = i - 1;
        while (before >= 0 && notes_[before].end <= notes_[i].end)
            before = longer_before_[before];
        longer_before_[i] = before;
    }
}

// Calls back with the notes that start before the section and end in it, or later, or where it starts.
template <typename Callback>
void SoundingNotes::ForEachHeldInto(const SoundingSection& section, Callback callback) const
{
    for (int i = section.first_note - 1; i >= 0;) {
        bool is_held = notes_[i].end >= section.start;
        if (is_held)
            callback(notes_[i]);
        i = is_held ? i - 1 : longer_before_[i];
    }
}

// How much a note counts in a section that it touches.
static float weight_in(const SoundingSection& section, const noteinfo& note)
{
    if (note.start < section.start)
        return 0.5f * static_cast<float>(std::min(note.end, section.End()) - section.start);
    if (note.end > section.End())
        return 0.5f * static_cast<float>(section.End() - note.start);
    return static_cast<float>(note.end - note.start);
}

static void hear(SoundingSection& section, int pitch_class)
{
    if (section.sounding & pitch_class_bit(pitch_class))
        return;
    section.sounding |= pitch_class_bit(pitch_class);
    section.heard.Add(static_cast<int8_t>(pitch_class));
}

static void add_note(SoundingSection& section, const noteinfo& note)
{
    hear(section, pitch_class(note.pitch));
    section.weights[pitch_class(note.pitch)] += weight_in(section, note);
    if (section.lowest_pitch < 0 || note.pitch < section.lowest_pitch)
        section.lowest_pitch = note.pitch;
}

static void move_to_front(FixedArray<int8_t, 12>& pitch_classes, int moved)
{
    auto place = std::ranges::find(pitch_classes, moved);
    std::rotate(pitch_classes.begin(), place, place + 1);
}

SoundingSection SoundingNotes::Section(int start, int length) const
{
    SoundingSection section;
    section.start = start;
    section.length = length;
    auto first = std::ranges::lower_bound(notes_, start, {}, &noteinfo::start);
    section.first_note = static_cast<int>(first - notes_.begin());
    ForEachHeldInto(section, [&section](const noteinfo& note) {
        add_note(section, note);
        move_to_front(section.heard, pitch_class(note.pitch)); // they come last note first
    });
    for (auto note = first; note != notes_.end() && note->start < section.End(); ++note)
        add_note(section, *note);
    return section;
}

SoundingSection SoundingNotes::Join(const SoundingSection& first, const SoundingSection& second) const
{
    SoundingSection joined = first;
    joined.length += second.length;
    for (int i : second.heard)
        hear(joined, i);
    if (first.lowest_pitch < 0 || (second.lowest_pitch >= 0 && second.lowest_pitch < first.lowest_pitch))
        joined.lowest_pitch = second.lowest_pitch;
    for (int i = 0; i < 12; i++)
        joined.weights[i] += second.weights[i];
    // Notes that were cut in two are whole again.
    ForEachHeldInto(second, [&](const noteinfo& note) {
        joined.weights[pitch_class(note.pitch)] +=
            weight_in(joined, note) - weight_in(first, note) - weight_in(second, note);
    });
    return joined;
}
