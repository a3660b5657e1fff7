#pragma once

#include "ui/controls/fields/field_text.h"
#include "ui/controls/value_drag.h"
#include "ui/widgets/buttons/button.h"

// A set of the switches below: how a UIValueSelector looks and what the pointer does to it.
using SelectorFlags = uint32_t;

namespace selector_flag {

// Without `text_mode` it is a field with two arrows, which are held; the right button drags, a click types.
constexpr SelectorFlags spinner = 0;
constexpr SelectorFlags reports_steps = 0x1; // each step of a drag or a held arrow, not only the end
constexpr SelectorFlags types_on_double_click = 0x4; // only
constexpr SelectorFlags no_range_drag = 0x10;

// Bare text, dragged up and down with the left button; a double click or the right button types.
constexpr SelectorFlags text_mode = 0x40;
constexpr SelectorFlags system_font = 0x80; // in place of the row font, and only as high as the text
constexpr SelectorFlags row_height = 0x200; // with `system_font`: as high as a row, and centred in it
constexpr SelectorFlags right_aligned = 0x400; // in the room of the widest caption

constexpr SelectorFlags plural_unit = 0x100; // an "s" follows the unit, except for 1

} // namespace selector_flag

// UIValueSelector without the type of its value. It computes in double, which holds every value of every
// type, so nothing wraps before it is brought within the limits.
class ValueSelector : public UIButton, public DragCallbacks {
public:
    // Of the captions of the two limits the one with more bytes; the maximum's when they are equal.
    PString BuildWidestCaption() const;

    void Draw(PBufferWindow& buffer) override;
    void MouseDown(const MouseEvent& press) override;
    void MouseUp(PPoint at) override;
    void MouseOver(PPoint at, Hover hover, PMessage* drag) override;
    void MouseWheel(const WheelEvent& wheel) override;
    void UpdatePreferredSize() override;
    void RefreshMetrics() override;
    void OnDetachedFromWindow() override;

protected:
    enum class Numbers { whole, fractional };
    struct Range {
        double minimum = 0;
        double maximum = 1;
        double step = 1;
        double increment = 1;
    };
    struct Notation {
        std::function<PString(double)> formatter = {};
        std::function<std::optional<double>(const PString&)> parser;
    };

    ValueSelector(SelectorFlags flags, Numbers numbers);

    double Number() const { return number_; }
    void Store(double number);
    void UseRange(const Range& range, const PString& format, const PString& unit);
    void UseNotation(Notation notation);

    virtual void WriteVariable() = 0;

    // Both answer whether the selector is still there.
    virtual bool ReportChange() = 0;
    virtual bool ReportFinished() = 0;

private:
    bool HasOption(SelectorFlags any) const { return (selector_flags_ & any) != 0; }
    bool IsTextMode() const { return HasOption(selector_flag::text_mode); }

    double RoundToStep(double number, double step) const;
    double CutToType(double number) const;
    void StepBy(Arrow arrow);

    PString CaptionOf(double number) const;
    void ShowCaption(const PString& caption);
    void ShowValue();
    void SizeForWidestCaption();
    void Remeasure();

    void PressButton(const MouseEvent& press);
    void DragText(const MouseEvent& press);
    void DragRange(const MouseEvent& press);
    void HoldArrow(Arrow arrow);
    void LightArrow(Arrow arrow);
    void FlashArrow(Arrow arrow);
    void OpenEntry();
    std::optional<double> Parse(const PString& typed) const;
    void ReportWholeChange();

    const SelectorFlags selector_flags_;
    const Numbers numbers_;
    Range range_;
    double number_ = 0;
    PString format_ = "%d";
    PString unit_;
    Notation notation_;
    bool shows_value_ = false; // else the label is the widest caption

    FieldText text_; // of the text mode
    PTextSize text_room_; // for the widest caption, and for every one that it has shown
    TimerId arrow_timer_ = TimerId::none;
};

// A number with its unit that is stepped, dragged, wheeled and typed. T is float, int, short or signed char.
//
//     auto* skip = row.Add<UIValueSelector<short>>(selector_flag::text_mode | selector_flag::plural_unit);
//     skip->SetRange(0, 300, 1, 1, "%u", "event");
//     skip->BindValue(&settings.skipped_events);
template <typename T> class UIValueSelector : public ValueSelector {
public:
    using Callback = std::function<void(UIValueSelector&)>;
    using Formatter = std::function<PString(T)>;
    using Parser = std::function<std::optional<T>(const PString&)>; // nothing: the text holds no value

    explicit UIValueSelector(SelectorFlags flags = selector_flag::spinner);

    // Values are multiples of the step, or a limit; an arrow and the wheel add the increment. The format is
    // one for PString::FormatValue. The selector is sized for its widest caption, and shows that until a
    // value is set.
    void SetRange(T minimum, T maximum, T step, T increment, const PString& format, const PString& unit = {});

    // The formatter's text stands in front of the format's, so the format is usually empty.
    void SetFormatter(Formatter formatter, Parser parser);

    T GetValue() const { return static_cast<T>(Number()); }
    void SetValue(T value) { Store(value); } // rounds to the step, then limits; calls nobody

    // Takes the variable's value, and writes it back rounded and limited. From then on every value is written
    // into the variable, which must outlive the selector. Null unbinds.
    void BindValue(T* variable);

    // Either may delete the selector. In text mode a drag reports each movement; a field with arrows reports
    // only the end of a press, unless it has selector_flag::reports_steps.
    Callback on_change;
    Callback on_finished; // after the last `on_change` of a press, a notch or a typed value

private:
    void WriteVariable() override;
    bool ReportChange() override;
    bool ReportFinished() override;

    T* variable_ = nullptr;
};

extern template class UIValueSelector<float>;
extern template class UIValueSelector<int>;
extern template class UIValueSelector<short>;
extern template class UIValueSelector<signed char>;

// A field with arrows for a setting, with its pop-up help. The variable may be null.
std::unique_ptr<UIValueSelector<int>> create_int_value_selector(int* variable, int minimum, int maximum,
    int step, int increment, const PString& format, const PString& unit, const PString& help);
