#pragma once

#include "phrase/controllers/phrase_controller.h"

#include <iterator>

// Reads the parameters of a controller, by index, at one tick of the song. Values come from files and curves
// and may be anything, so what comes out is safe to compute with: a parameter that is missing or no number
// reads 0, and none is beyond `largest`. The range that the parameter declares is not applied.
class ParameterValues {
public:
    static constexpr int largest = 1'000'000'000;

    ParameterValues(const PhraseController& controller, int position)
        : controller_(controller), position_(position)
    {
    }

    float Float(int index) const;
    int Int(int index) const { return static_cast<int>(Float(index)); } // towards zero
    int Int(int index, int lowest, int highest = largest) const;
    int Floor(int index) const; // -0.5 is -1
    bool IsOn(int index) const { return Int(index) != 0; }
    uint32_t Bits(int index) const { return static_cast<uint32_t>(Int(index)); } // of a set of choices

    // The entry of a table that a choice stands for; outside the table, the nearest one.
    template <typename Table> const auto& Entry(int index, const Table& table) const
    {
        return table[Int(index, 0, static_cast<int>(std::size(table)) - 1)];
    }

    // The same for an enum that counts from 0 to `last`.
    template <typename Enum> Enum Choice(int index, Enum last) const
    {
        return static_cast<Enum>(Int(index, 0, static_cast<int>(last)));
    }

    // A note's level: -1, -2 and -3 are the strong, medium and weak accent.
    uint8_t Level(int index) const { return static_cast<uint8_t>(Int(index)); }

    // These are never automated.

    float Constant(int index) const; // the value without its automation
    float Second(int index) const; // value2: the upper end of a range
    float Third(int index) const;
    std::string_view Text(int index) const;

private:
    const controller_parameters::single_controller_parameter* Find(int index) const;

    const PhraseController& controller_;
    int position_;
};
