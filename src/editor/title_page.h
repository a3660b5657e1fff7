#pragma once

#include "editor/hosted_editor.h"

class HostedContext;

// Shows the product's name, and gives the phrase the files that are dropped on it.
class TitlePage : public HostedEditor {
public:
    explicit TitlePage(HostedContext& context) : context_(context) { }

    void Attach(PlatformWindow& window) override { is_painted_ = false; }
    void Detach() override { }
    void ShowError(const PString& text) override;
    void HandleMessage(PMessage& message) override { }

    PRect OnFrame(PBufferWindow& pixels) override;
    void OnDrag(const DragEvent& event) override;
    void OnResize(int width, int height) override { is_painted_ = false; }

private:
    HostedContext& context_;
    PString error_;
    bool is_under_drag_ = false;
    bool is_painted_ = false;
};
