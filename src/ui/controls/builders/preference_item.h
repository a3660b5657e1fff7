#pragma once

#include "framework/objects/option_spec.h"

#include <functional>
#include <memory>
#include <optional>
#include <vector>

class Object;
class UIElement;

// A preference, declared once by the class that owns its variable. A settings page finds it by its category
// and asks it for a control:
//
//     PreferenceCollectionItem inverts_{this, &inverts_scrolling_, "Editing", "Invert scrolling",
//         "No", 0, "Yes", 1, ":The help text"};
class PreferenceCollectionItem {
public:
    enum Kind {
        on_off = 0,
        whole_number = 1,
        choice = 2, // one of the options
        real_number = 3, // with the format
        flags = 4, // each option is some bits of the value
        formatted_whole_number = 5,
        text = 6,
    };

    struct PCIState {
        PString label;
        int32_t value;
    };

    static constexpr std::string_view no_label = "nolabel";

    // It joins the collection of the owner, who outlives it; without one that of the process. Labels and
    // values alternate as for UIspec::BuildIntChoices.
    template <typename... Rest>
    PreferenceCollectionItem(Object* owner, int32_t* variable, const char* its_category,
        const char* its_label, const char* first_label, int32_t first_value, Rest... rest)
        : PreferenceCollectionItem(owner, variable, its_category,
            UIspec::BuildIntChoices(its_label, 0, first_label, first_value, rest...))
    {
    }
    ~PreferenceCollectionItem();
    PreferenceCollectionItem(const PreferenceCollectionItem&) = delete;
    PreferenceCollectionItem& operator=(const PreferenceCollectionItem&) = delete;

    // The control writes the variable, which must outlive it, and then calls `on_change` as that is now. Null
    // for an unknown kind. Without a width it has no caption.
    std::unique_ptr<UIElement> BuildControl(std::optional<float> caption_width) const;

    PString category;
    PString label;
    PString help;
    PString format; // of a number; empty is "%d"

    // The kind says which of them count. Without its variable a control keeps a value of its own.
    int32_t* int_variable = nullptr;
    float* float_variable = nullptr;
    PString* string_variable = nullptr;
    int32_t int_minimum = 0;
    int32_t int_maximum = 0;
    float float_minimum = 0;
    float float_maximum = 0;

    int kind = choice;
    std::vector<PCIState> options;
    std::function<void(int)> on_change; // gets the value, a float's cut towards zero, and for a text 0

private:
    PreferenceCollectionItem(Object* owner, int32_t* variable, const char* its_category, const UIspec& spec);

    Object* const owner_;
};

// The owner's preferences of a category, or for null those of the process, in the order of their making.
std::vector<PreferenceCollectionItem*> find_preferences(const Object* owner, std::string_view category);
