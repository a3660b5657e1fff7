#include "phrase/controllers/parameter_values.h"

#include <algorithm>
#include <cmath>

namespace {

float tamed(float value)
{
    constexpr auto limit = static_cast<float>(ParameterValues::largest);
    return std::isnan(value) ? 0 : std::clamp(value, -limit, limit);
}

}

float ParameterValues::Float(int index) const
{
    return tamed(controller_.GetParameterValue(index, position_));
}

int ParameterValues::Int(int index, int lowest, int highest) const
{
    return std::clamp(Int(index), lowest, highest);
}

int ParameterValues::Floor(int index) const
{
    return static_cast<int>(std::floor(Float(index)));
}

float ParameterValues::Constant(int index) const
{
    const auto* parameter = Find(index);
    return parameter ? tamed(parameter->value) : 0;
}

float ParameterValues::Second(int index) const
{
    const auto* parameter = Find(index);
    return parameter ? tamed(parameter->value2) : 0;
}

float ParameterValues::Third(int index) const
{
    const auto* parameter = Find(index);
    return parameter ? tamed(parameter->value3) : 0;
}

std::string_view ParameterValues::Text(int index) const
{
    const auto* parameter = Find(index);
    return parameter ? parameter->text.View() : std::string_view();
}

const controller_parameters::single_controller_parameter* ParameterValues::Find(int index) const
{
    return index >= 0 && index < controller_.parameters.Count() ? &controller_.parameters[index] : nullptr;
}
