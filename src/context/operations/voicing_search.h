#pragma once

#include <compare>
#include <cstdint>
#include <vector>

// What a voicing is to be chosen from, and by which rules.
struct VoicingTask {
    static constexpr int most_degrees = 8; // with these and 128 notes the voicings can be counted in 64 bits

    struct Tone {
        int note;
        int degree; // its place among the tones of the chord

        auto operator<=>(const Tone&) const = default;
    };

    std::vector<Tone> tones; // rising
    int count = 0; // so many of them are taken
    unsigned degrees = 0; // a bit for each degree that must be among them
    int distance = 0; // between neighbours lie at least so many semitones
    bool allows_octaves = false; // between neighbours
    bool is_widest = false; // only voicings with the greatest sum of the square roots of their intervals

    auto operator<=>(const VoicingTask&) const = default;
};

// Counts the voicings that keep the rules, and makes any one of them from its number. It never lists them: a
// wide range has 10^14. How a voicing can go on depends only on its last tone, on how many are still to be
// taken and on the degrees that are still missing, so that is worked out once for each such state.
class VoicingSearch {
public:
    explicit VoicingSearch(const VoicingTask& task); // which outlives it

    uint64_t Count() const { return count_; }

    // The tones of one voicing, rising. The number is below Count; the lowest voicing has 0.
    std::vector<VoicingTask::Tone> Voicing(uint64_t number);

private:
    struct State {
        int last; // an index of the tones; -1 = none yet
        int left;
        unsigned missing;
    };

    // The best ways to finish from a state
    struct Endings {
        uint64_t count = 0;
        double width = -1; // that they add; negative = not worked out yet
    };

    State Start() const { return {-1, task_.count, task_.degrees}; }
    Endings EndingsOf(State state);
    Endings FindEndings(State state);
    template <typename Visit> void ForEachStep(State state, const Visit& visit);

    const VoicingTask& task_;
    std::vector<Endings> endings_; // of every state
    uint64_t count_;
};
