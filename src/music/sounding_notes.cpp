#include "music/sounding_notes.h"

#include <algorithm>
#include <bit>

template <typename Callback> static void for_each_pitch_class(int mask, Callback callback)
{
    for (auto rest = static_cast<unsigned>(mask); rest != 0; rest &= rest - 1)
        callback(11 - std::countr_zero(rest));
}

float SoundingSection::WeightOf(int pitch_classes) const
{
    float weight = 0;
    for_each_pitch_class(pitch_classes, [&](int i) { weight += weights[i]; });
    return weight;
}

FixedArray<int, 12> SoundingSection::LightestFirst(int pitch_classes) const
{
    FixedArray<int, 12> sorted;
    for_each_pitch_class(pitch_classes, [&](int i) {
        int place = sorted.Count();
        for (sorted.Add(i); place > 0 && weights[sorted[place - 1]] > weights[i]; place--)
            sorted[place] = sorted[place - 1];
        sorted[place] = i;
    });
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
    static constexpr int furthest = 1 << 30; // what files say beyond it means nothing

    notes_.reserve(notes.size());
    for (noteinfo note : notes) {
        if (note.pitch < 0)
            continue;
        note.start = std::clamp(note.start, -furthest, furthest);
        note.end = std::clamp(note.end, note.start, furthest);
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

SoundingSection SoundingNotes::Section(int start, int length) const
{
    SoundingSection section;
    section.start = start;
    section.length = length;
    auto add = [&section](const noteinfo& note) {
        section.weights[pitch_class(note.pitch)] += weight_in(section, note);
        section.sounding |= pitch_class_bit(note.pitch);
        if (section.lowest_pitch < 0 || note.pitch < section.lowest_pitch)
            section.lowest_pitch = note.pitch;
    };
    auto first = std::ranges::lower_bound(notes_, start, {}, &noteinfo::start);
    section.first_note = static_cast<int>(first - notes_.begin());
    ForEachHeldInto(section, add);
    for (auto note = first; note != notes_.end() && note->start < section.End(); ++note)
        add(*note);
    return section;
}

SoundingSection SoundingNotes::Join(const SoundingSection& first, const SoundingSection& second) const
{
    SoundingSection joined = first;
    joined.length += second.length;
    joined.sounding |= second.sounding;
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
