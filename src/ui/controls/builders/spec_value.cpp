#include "ui/controls/builders/spec_value.h"

#include "framework/arithmetic.h"

SpecValue value_of(const UIspec::UILabelValuePair& choice)
{
    switch (choice.value_type) {
    case UIspec::real:
        return choice.value.real;
    case UIspec::text:
        return PString(choice.value.text);
    default:
        return choice.value.integer;
    }
}

int64_t as_integer(const SpecValue& value)
{
    if (const float* real = std::get_if<float>(&value))
        return to_int(*real);
    const int64_t* integer = std::get_if<int64_t>(&value);
    return integer ? *integer : 0;
}

float as_float(const SpecValue& value)
{
    const float* real = std::get_if<float>(&value);
    return real ? *real : static_cast<float>(as_integer(value));
}

PString as_text(const SpecValue& value)
{
    const PString* text = std::get_if<PString>(&value);
    return text ? *text : PString();
}

SpecValue SpecVariable::Get() const
{
    return std::visit([](const auto* variable) { return SpecValue(*variable); }, variable_);
}

void SpecVariable::Set(const SpecValue& value) const
{
    std::visit([&value]<typename T>(T* variable) { *variable = value_as<T>(value); }, variable_);
}
