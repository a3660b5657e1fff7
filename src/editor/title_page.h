#pragma once

#include "editor/window_editor.h"

class HostedContext;

// Shows the product's name, and gives the phrase the files that are dropped on it.
class TitlePage : public WindowEditor {
public:
    TitlePage(PApplication& application, HostedContext& context)
        : WindowEditor(application), context_(context)
    {
    }
    ~TitlePage() override { Window().Quit(); }

    void ShowError(const PString& text) override;

private:
    class Page;

    void BuildContent() override;

    HostedContext& context_;
    Page* page_ = nullptr; // the window's root
};
