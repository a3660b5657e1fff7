#pragma once

#include "ui/widgets/panels/background.h"

// The ground of the editor's window. Its content fills it, and a grip lies over the lower right corner: few
// hosts let the user drag the edge of a plug-in's window.
class EditorRoot final : public UIBackground {
public:
    explicit EditorRoot(std::unique_ptr<UIElement> content);

    void ComputeNaturalSize() override;
    bool LayoutChildren(float width, float height) override;

private:
    UIElement* content_;
    UIElement* grip_;
};
