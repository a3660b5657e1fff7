#pragma once

#include <cstdint>
#include <functional>
#include <vector>

class SettingsPage;
class UIColorControl;
class UIMenuField;

// The sections "Theme", "Colors" and "Shapes And Other Properties": a row for each entry of the colour
// manager, which they write into. It outlives its elements.
class ThemeRows {
public:
    explicit ThemeRows(std::function<void()> on_shape_changed)
        : on_shape_changed_(std::move(on_shape_changed))
    {
    }

    static float WidthOfCaptions(); // with which none of them wraps

    void AddTo(SettingsPage& page); // once

    // The rows don't watch the manager: call this when the whole theme has changed.
    void Refresh();

private:
    struct ShapeField {
        UIMenuField* field;
        uint32_t id;
    };

    void AddColorRows(SettingsPage& page);
    void AddShapeRows(SettingsPage& page);

    const std::function<void()> on_shape_changed_;
    std::vector<UIColorControl*> color_controls_;
    std::vector<ShapeField> shape_fields_;
};
