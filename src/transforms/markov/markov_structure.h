#pragma once

#include "framework/fixed_array.h"

#include <array>
#include <cstdint>
#include <optional>
#include <string_view>

// The form of a generated melody, such as "A:4/4 B:4/4 A:4/4". It follows a generation through these parts,
// over and over, and has a part whose letter came before repeat the choices that were made then.
class MarkovStructure {
public:
    struct Part {
        uint8_t letter = 0; // 0 = A to 25 = Z
        uint8_t count = 4;
        uint8_t unit = 4; // 4 counts quarter notes, 8 eighths

        int Ticks() const;
        bool operator==(const Part&) const = default;
    };
    using Parts = FixedArray<Part, 16>;

    // Any text gives parts. "A:2", "A2" and "a2/4" are the same, and a letter keeps its first length.
    static Parts ParseStructure(std::string_view text);

    explicit MarkovStructure(std::string_view text = {}) : parts_(ParseStructure(text)) { }

    // To be asked once before each choice, with the ticks and the choices that were generated so far. Gives
    // the number of the earlier choice to repeat, or nothing where the music is new.
    std::optional<int> ChoiceToRepeat(int time, int choice_count);

private:
    struct Letter {
        std::optional<int> first_choice;
        bool is_complete = false;
    };

    Letter& CurrentLetter() { return letters_[parts_[part_index_].letter]; }
    void BeginNextPart(int time);

    Parts parts_;
    std::array<Letter, 26> letters_;
    int part_index_ = 0;
    int part_start_ = 0;
    int repeated_choices_ = 0; // in the current part
};
