#pragma once

#include "ui/core/window/edit_box.h"
#include "ui/core/window/window.h"

// The window's side of typing in place: which box is open, for whom, and on which thread its end is told.
class EditSession {
public:
    explicit EditSession(WindowParts& parts) : parts_(parts) { }

    void Open(std::unique_ptr<EditBox> box, UIElement* owner, UIWindowBase::EditFinished on_finish);
    void End(UIWindowBase::EditEnd end);

    EditBox* Box() const { return box_.get(); }
    UIElement* Owner() const { return owner_; }
    bool HasChanged() const { return box_ && box_->Text() != first_text_; }
    bool Holds(PPoint at) const;

    // If there is one. The box outlives the call, even when that ends the edit.
    void WithBox(const std::function<void(EditBox&)>& call);

    // After layout.
    void FollowOwner();
    void Draw(PBufferWindow& buffer);

    void Forget(const UIElement& element);

private:
    // An edit that has ended, and whose owner is still to hear of it.
    struct Result {
        UIElement* owner;
        UIWindowBase::EditFinished on_finish;
        PString text;
        UIWindowBase::EditEnd end;
    };

    void CloseBox();
    void Tell(const Result& result);
    bool IsOwnerInSight() const;

    WindowParts& parts_;
    std::shared_ptr<EditBox> box_;
    PString first_text_;
    UIElement* owner_ = nullptr;
    PPoint owner_corner_;
    UIWindowBase::EditFinished on_finish_;
    std::vector<std::shared_ptr<Result>> queued_;
};
