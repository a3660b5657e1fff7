#pragma once

#include "phrase/controllers/curve.h"

#include <array>
#include <cstdint>

class PhraseController;
struct rnd_context;

// One strum of a "Strum Pattern Generator": what the hand does to each string. The generator keeps its strums
// as the points of its first parameter's curve, one for each note of the rhythm, in playing order.
struct StrumRecord {
    static constexpr int string_count = 6;
    static constexpr int usual_delay = 3;

    // The numbers of these enums are stored.
    enum class Action : uint8_t { none, stop, soft, normal, hard, hardest }; // up to 7 all are the hardest
    enum class Direction : uint8_t { unset, down, up, down_over_all }; // only `up` begins with the top string
    enum class Variation : uint8_t { none, narrow, medium, wide }; // of the level, by chance

    struct String {
        Action action = Action::none;
        Variation variation = Variation::none;
    };

    std::array<String, string_count> strings{}; // from the lowest
    Direction direction = Direction::down;
    bool muted = false;
    Variation variation = Variation::none; // of all strings together
    int delay = usual_delay; // ticks from one sounding string to the next, 0 to 255

    static StrumRecord FromPoint(const CurvePoint& point);
    CurvePoint ToPoint() const;
};

// Appends random strums to the controller's, as many as there are from `first` up to `end`; with a `first` of
// 0 they replace them. `string_mask` has five bits for each string, and those that are set are cleared.
void make_random_strums(
    PhraseController& controller, int first, int end, rnd_context& random, int string_mask);
