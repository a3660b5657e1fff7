#pragma once

#include "framework/list.h"
#include "ui/controls/fields/text_field.h"

// UIUniversalController2T without the type of its value.
class CompactChoice : public TextField {
public:
    // For after a change of the labels, or of the bound variable: text and width follow.
    void UpdateDisplayText();

    // That of the first entry with the current value. Null when there is none: then the text is empty.
    const PString* GetCurrentLabel() const;

    bool size_to_label = false; // as wide as the label that it shows, not as the widest
    bool reverse = false; // turning or dragging upwards leads to the last entry, not to the first

    void MouseDown(const MouseEvent& press) override;
    void MouseWheel(const WheelEvent& wheel) override;
    void UpdatePreferredSize() override;

protected:
    CompactChoice();

    virtual int CountEntries() const = 0;
    virtual const PString& LabelAt(int entry) const = 0;
    virtual bool HasValueOf(int entry) const = 0;
    virtual void Choose(int entry) = 0; // takes its value and reports

    void ShowCurrentLabel();

private:
    float MeasureWidth() override;
    std::optional<int> CurrentEntry() const;
    std::string_view CurrentText() const;
    void DragThroughEntries(const MouseEvent& press);
    void OpenMenu(PPoint at);
};

// A choice that shows only the label of its value. The wheel and a drag step through the entries, and the
// right button opens a menu of them. T is int or short.
//
//     auto* snap = row.Add<UIUniversalController2T<int>>();
//     snap->AddValue("Off", 0)->AddValue("1/8", 32)->AddValue("1/16", 16)->BindValue(&settings.snap);
template <typename T> class UIUniversalController2T : public CompactChoice {
public:
    struct ui_value_info {
        PString label;
        T value;
    };

    UIUniversalController2T* AddValue(const PString& label, T value);

    // The variable is the value from now on, and must outlive the control. Null unbinds.
    void BindValue(T* variable);

    T GetValue() const { return variable_ ? *variable_ : value_; }
    void SetValue(T value); // calls nobody

    TObjectList<ui_value_info*> values; // in their order

    // A drag reports at every movement, also within one entry. It may delete the control.
    std::function<void(UIUniversalController2T&)> on_change;

private:
    int CountEntries() const override { return values.Count(); }
    const PString& LabelAt(int entry) const override { return values.ItemAt(entry)->label; }
    bool HasValueOf(int entry) const override { return values.ItemAt(entry)->value == GetValue(); }
    void Choose(int entry) override;

    T value_ = 0;
    T* variable_ = nullptr;
};

extern template class UIUniversalController2T<int>;
extern template class UIUniversalController2T<short>;
