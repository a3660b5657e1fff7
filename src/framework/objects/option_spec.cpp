#include "framework/objects/option_spec.h"

void UIspec::AddChoice(const char* label, int64_t value)
{
    choices.push_back(std::make_shared<UILabelValuePair>(UILabelValuePair{label, integer, value}));
}

void UIspec::AddChoice(const char* label, const char* value)
{
    choices.push_back(std::make_shared<UILabelValuePair>(UILabelValuePair{label, text, value}));
}
