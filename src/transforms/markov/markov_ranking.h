#pragma once

#include "framework/fixed_array.h"
#include "transforms/markov/markov_note.h"
#include "transforms/markov/markov_scale.h"
#include "transforms/markov/markov_settings.h"

#include <array>
#include <span>
#include <unordered_map>
#include <vector>

// Finds the places in a learned sequence from which a generated one can go on best. Every learned event but
// the last is a candidate; choosing it means playing the event that follows it.
//
// ScoreCandidate says what is good. Asking it about every place for every new note would take seconds, so
// FindBest first adds up an estimate that is never too low, for several places at a time, and scores only
// those that can still win. Each part of the estimate depends on a single value of the generated sequence,
// such as its last length. It is worked out for all places when that value first occurs, and kept as a row.
class MarkovRanking {
public:
    static constexpr int most_candidates = 10;
    static constexpr int most_avoided = 3;

    struct IndexAndGoodness {
        int index = 0; // in the learned sequence
        float goodness = 0;

        bool operator==(const IndexAndGoodness&) const = default;
    };
    using Candidates = FixedArray<IndexAndGoodness, most_candidates>;
    using Avoided = FixedArray<int, most_avoided>; // places that would repeat the latest choices

    // The first two must outlive the ranking and stay as they are; the scale isn't empty.
    MarkovRanking(const MarkovSequence& learned, const MarkovScale& scale, const MarkovSettings& settings,
        float same_note_weight);

    // The best `count` candidates, the best first; of equal ones the earlier. The generated sequence isn't
    // empty, here and below.
    Candidates FindBest(const MarkovSequence& generated, const Avoided& avoided, int count);

    // Up to 7.4 for a place that is just like the end of the generated sequence; far below 0 for one that
    // leads out of the range, leaps too far or is avoided.
    float ScoreCandidate(int index, const MarkovSequence& generated, const Avoided& avoided) const;

private:
    static constexpr int context_depth = 4; // how many events are compared, in rhythm and in melody

    // The steps from each of the events before an event to it, the nearest first
    using Signature = std::array<int8_t, context_depth>;

    // What candidates are compared with
    struct Ending {
        std::span<const MarkovNote> events; // the last ones, at most context_depth
        Signature signature;

        const MarkovNote& Back(int distance) const { return events[events.size() - 1 - distance]; }
    };

    // The step times or the lengths of all candidates
    struct Durations {
        std::vector<int> distinct; // ascending
        std::vector<int> ranks; // where each candidate's stands among them

        Durations(const MarkovSequence& learned, int MarkovNote::*field);
    };

    // For each value that occurred, an entry for each candidate
    template <typename T> using Rows = std::unordered_map<int, std::vector<T>>;
    struct Estimate;

    static Signature IntervalSignature(const MarkovSequence& sequence, int position);
    static float SignatureSimilarity(const Signature& a, const Signature& b);
    static Ending EndingOf(const MarkovSequence& generated);

    float Score(int index, const Ending& ending, const Avoided& avoided) const;
    float RhythmContextMatch(int index, const Ending& ending) const;
    float DegreeScore(int index, const MarkovNote& last) const;
    float SameNoteScore(int index, const MarkovNote& last) const;
    float RangePenalty(int index, const MarkovNote& last) const;
    bool IsInRange(int note) const;

    // Estimating
    void FindRedundantPlaces();
    void EstimateAll(const Ending& ending);
    int16_t EstimateReachedBy(int count) const;
    template <typename Visit> void ForEachReaching(int16_t estimate, Visit visit) const;
    Estimate PrepareEstimate(const Ending& ending);
    template <typename T, typename Entry> const T* FindRow(Rows<T>& rows, int value, Entry entry_of);
    const uint8_t* DurationRow(Rows<uint8_t>& rows, const Durations& durations, int ticks);
    const int16_t* IntervalRow(int distance, int8_t interval);
    const int16_t* PitchRow(const MarkovNote& last);

    const MarkovSequence& learned_;
    const MarkovScale& scale_;
    MarkovSettings settings_;
    float same_note_weight_;
    int candidate_count_;

    // By candidate
    std::vector<Signature> signatures_;
    Durations step_times_;
    Durations lengths_;
    std::vector<bool> is_redundant_; // so many earlier places are just like it that it never wins

    Rows<uint8_t> step_time_rows_;
    Rows<uint8_t> length_rows_;
    std::array<Rows<int16_t>, context_depth> interval_rows_;
    Rows<int16_t> pitch_rows_;
    size_t row_bytes_ = 0;

    // For the latest ending
    std::vector<int16_t> estimates_;
    std::vector<int16_t> block_peaks_; // the highest estimate in each lane of each block of candidates
};
