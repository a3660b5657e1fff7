#pragma once

#include "ui/core/elements/element.h"
#include "ui/dialogs/owned_dialog.h"

#include <optional>

// Whether setting the value of a selector calls its `on_change`.
enum class TellOwner { no, yes };

// What the selectors of chords and scales have in common: two labels in a line, such as "C" and "Major". A
// press on either opens a pop-up. The wheel steps the root, and over the name it swaps major and minor;
// beside the labels it goes to the parent.
//
// It is as large as its labels. In a narrower frame the short name stands right behind the root, as in "Cm",
// and where that has no room either, nothing is shown. The labels may reach into the right padding, but there
// the pointer meets the element below.
class UIRootAndName : public UIElement {
public:
    const PString& RootLabel() const { return root_.Text(); }
    const PString& NameLabel() const { return name_.Text(); }
    PRect RootArea() const;
    PRect NameArea() const;

    // It also closes when the selector is hidden or leaves the window.
    bool HasPopup() const { return popup_.IsOpen(); }
    void ClosePopup() { popup_.Close(); }

    void Draw(PBufferWindow& buffer) override;
    bool HasInkAt(PPoint at) const override;
    void MouseDown(const MouseEvent& press) override;
    void MouseOver(PPoint at, Hover hover, PMessage* drag) override;
    void MouseWheel(const WheelEvent& wheel) override;
    void UpdatePreferredSize() override;
    void RefreshMetrics() override;
    void Notify(Notice notice) override;
    void OnDetachedFromWindow() override;

protected:
    // The labels are as large as those of a list's rows, in the font of this role.
    explicit UIRootAndName(const char* font_role);

    // Brackets are text. The same labels again cost nothing. Without a short name the other one is cut off at
    // the frame.
    void SetLabels(const PString& root, const PString& name, std::optional<PString> short_name = {});

    virtual void UpdateLabels() = 0;
    virtual std::unique_ptr<UIElement> BuildRootPopup() = 0;
    virtual std::unique_ptr<UIElement> BuildNamePopup() = 0;
    virtual void StepRoot(int direction) = 0; // 1 or -1
    virtual void SwapMajorAndMinor() = 0;

    // "Minor 7th" for "Major 7th", and the other way round. Empty for a name with neither word.
    static PString PartnerName(const PString& name);

private:
    enum class Label { none, root, name };
    enum class Form { whole, brief, none };

    void ChooseFont();
    void MeasureLabels();
    Form ShownForm() const;
    PStyledText& ShownName() { return ShownForm() == Form::whole ? name_ : short_name_; }
    PRect AreaFrom(float left, float width) const;
    Label LabelAt(PPoint at) const;
    void SetHovered(Label label);

    const char* font_role_;
    PStyledText root_;
    PStyledText name_;
    PStyledText short_name_;
    bool has_short_name_ = false;
    float root_width_ = 0;
    float space_width_ = 0;
    float name_width_ = 0;
    float short_name_width_ = 0;
    Label hovered_ = Label::none;
    Label wheeled_ = Label::none; // by the turn that goes on
    OwnedDialog popup_{*this};
};
