#pragma once

#include "music/detection/chord_detection.h"

#include <array>
#include <queue>
#include <vector>

// A span of a phrase and what sounds in it. Sets of pitch classes are masks: see pitch_class.h.
struct SoundingSection {
    int start = 0; // ticks
    int length = 0;
    int sounding = 0;
    FixedArray<int8_t, 12> heard; // the same pitch classes, in the order in which they are heard first
    int lowest_pitch = -1; // -1: nothing sounds
    int first_note = 0; // the place of the first note that starts in it or behind it

    // How many ticks each pitch class sounds. A note that reaches into the section or out of it counts half.
    std::array<float, 12> weights{};

    int End() const { return start + length; }
    float WeightOf(int pitch_classes) const;

    // The pitch classes of a set, those first that sound least; of equals the one that is heard last.
    FixedArray<int, 12> LightestFirst(int pitch_classes) const;

    // Leaves out pitch classes that sound for less than a part of all, the lightest first, as long as more
    // than three remain.
    int WithoutPassingNotes(int pitch_classes, float part) const;
};

// The notes of a phrase, arranged so that a section costs no more than the notes that start or end in it,
// however many are held through it. For that, ask for sections in the order of their starts.
class SoundingNotes {
public:
    // Notes without a pitch (below 0) are left out.
    explicit SoundingNotes(std::span<const noteinfo> notes);

    // By start. No note ends before it starts.
    const std::vector<noteinfo>& Notes() const { return notes_; }

    // The end of the last note; 0 without notes.
    int End() const { return end_; }

    SoundingSection Section(int start, int length) const;
    SoundingSection Join(const SoundingSection& first, const SoundingSection& second) const;

private:
    // The notes that start before a tick and end there or later. It follows the sections as they advance.
    struct Held {
        int tick = -longest_song;
        int started = 0; // places in notes_ and in by_end_: all before them start or end before the tick
        int ended = 0;
        std::array<int, 12> counts{}; // by pitch class, like the next
        std::array<std::queue<int>, 12> places; // in notes_; the first one is held, others may have ended

        // Pitch and end, the lowest pitch on top; that one is held, others may have ended.
        using PitchAndEnd = std::pair<int, int>;
        std::priority_queue<PitchAndEnd, std::vector<PitchAndEnd>, std::greater<>> pitches;
    };

    void MoveHeldTo(int tick) const;
    void AddHeldNotes(SoundingSection& section) const;
    std::span<const noteinfo> EndingIn(const SoundingSection& section) const;

    std::vector<noteinfo> notes_;
    mutable std::vector<noteinfo> by_end_; // the same notes; made for the first section
    mutable Held held_;
    int end_ = 0;
};
