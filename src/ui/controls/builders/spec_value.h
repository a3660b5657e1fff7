#pragma once

#include "framework/objects/option_spec.h"

#include <variant>

// What a choice of a UIspec stands for, or what a variable holds, whatever its type.
using SpecValue = std::variant<int64_t, float, PString>;

SpecValue value_of(const UIspec::UILabelValuePair& choice);

// A text counts as 0 for a number, and a number as the empty text. Floats are cut towards zero.
int64_t as_integer(const SpecValue& value);
float as_float(const SpecValue& value);
PString as_text(const SpecValue& value);

// A narrower whole number keeps the low bits, so that a mask stays a mask.
template <typename T> T value_as(const SpecValue& value)
{
    if constexpr (std::same_as<T, PString>)
        return as_text(value);
    else if constexpr (std::floating_point<T>)
        return as_float(value);
    else
        return static_cast<T>(as_integer(value));
}

// One of the variables that a description can be built for.
class SpecVariable {
public:
    template <typename T> SpecVariable(T* variable) : variable_(variable) { }

    template <typename T> bool Is() const { return std::holds_alternative<T*>(variable_); }

    SpecValue Get() const;
    void Set(const SpecValue& value) const;

private:
    std::variant<int32_t*, int16_t*, int8_t*, float*, PString*> variable_;
};
