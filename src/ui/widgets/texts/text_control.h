#pragma once

#include "ui/core/editing/edit_options.h"
#include "ui/core/elements/element.h"
#include "ui/core/window/window.h"

// What a text field is like.
struct TextFieldOptions {
    EditOptions edit = {};
    bool has_border = true;
    bool label_above = false; // else to the left
    bool starts_editing = false; // by itself, once, when it is first seen
    bool read_only = false;
};

// A field into which the user types, with a label if it needs one. It shows its text, which is never markup;
// a press opens the window's edit box over it.
class UITextControl : public UIElement {
public:
    // An empty label is none.
    explicit UITextControl(std::string_view label, const TextFieldOptions& options = {});

    // One line without a label, which starts editing by itself: the field of a prompt.
    explicit UITextControl(int box_width);

    // The field's value; the help is UIElement::SetText. While it is edited, GetText gives what is typed.
    void SetText(std::string_view text);
    PString GetText() const;

    bool IsEditing() const;
    void BeginEditing();

    // The last edit
    bool WasAccepted() const { return last_end_ != UIWindowBase::EditEnd::cancel; }
    bool WasEntered() const { return last_end_ == UIWindowBase::EditEnd::enter; } // not by a press elsewhere

    // Where the text stands, inside the border.
    PRect BoxRect();

    // Called when an edit has ended, also by Escape, which keeps the old text.
    void SetFinishedHandler(std::function<void(UITextControl&)> handler) { on_finished = std::move(handler); }

    void Draw(PBufferWindow& buffer) override;
    void MouseDown(const MouseEvent& event) override;
    void UpdatePreferredSize() override;
    void RefreshMetrics() override;

    float label_width = 0; // the least width of a label's column
    std::function<void(UITextControl&)> on_finished;

private:
    float LabelColumn();
    PPoint LabelRoom();
    PRect FieldRect();
    void DrawValue(PBufferWindow& buffer, uint32_t color);
    void OnEditFinished(const PString& text, UIWindowBase::EditEnd end);

    TextFieldOptions options_;
    PStyledText label_;
    PStyledText value_;
    float box_width_ = 10; // preferred
    UIWindowBase::EditEnd last_end_ = UIWindowBase::EditEnd::cancel;
};
