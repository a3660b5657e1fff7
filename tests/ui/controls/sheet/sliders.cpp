#include "tests/ui/widgets/sheet/sheet.h"
#include "ui/controls/sliders/slider.h"
#include "ui/controls/sliders/slider2.h"

namespace {

template <typename Slider> Slider& sized(Slider* slider, float value, float text_sizes = 16)
{
    slider->AddSizeRule(PFontEngine::Instance().ScaledFontSize(text_sizes), size_rule::fixed_width);
    slider->SetValue(value);
    return *slider;
}

UISliderControl2& add_density(UIElement& row, float value, float text_sizes = 16)
{
    return sized(row.Add<UISliderControl2>(0.0f, "Density", "%0F %%", 1.0f, "Min", "Max"), value, text_sizes);
}

UISliderControl2& add_notes(UIElement& row, float lowest, float highest)
{
    auto& slider = sized(row.Add<UISliderControl2>(0.0f, "Notes", "%s", 127.0f, "Low", "High"), 0);
    slider.SetValues(lowest, highest);
    return slider;
}

UISliderControl& add_gradient(UIElement& row, SliderKind kind, float value)
{
    auto& slider =
        sized(row.Add<UISliderControl>(kind == SliderKind::hue_gradient ? "Hue" : "Brightness"), value);
    slider.kind = kind;
    slider.gradient_saturation = 128;
    slider.gradient_value = 206;
    return slider;
}

void show_sliders(TestWindow& test, UIElement& page)
{
    UIElement& ends = add_sheet_row(page, "Empty, full");
    add_density(ends, 0);
    add_density(ends, 1);

    UIElement& half = add_sheet_row(page, "Half, green");
    add_density(half, 0.5f);
    add_density(half, 0.37f).track_color = 0xFF009050;

    UIElement& reversed = add_sheet_row(page, "Reversed");
    sized(reversed.Add<UISliderControl>(0.0f, "Randomness", "%0R %%", 1.0f, 0.0f, "Expected", "Random"), 0.6f,
        22);
    sized(reversed.Add<UISliderControl2>(-70.0f, "Gain", "%0dB dB", 6.0f), -70, 10);

    UIElement& ranges = add_sheet_row(page, "Range");
    add_notes(ranges, 36, 85);
    add_notes(ranges, 96, 96);

    UIElement& hues = add_sheet_row(page, "Hues");
    UIElement& greys = add_sheet_row(page, "Greys");
    for (const float value : {0.0f, 255.0f}) {
        add_gradient(hues, SliderKind::hue_gradient, value == 0 ? 150 : value);
        add_gradient(greys, SliderKind::grey_gradient, value);
    }

    UIElement& disabled = add_sheet_row(page, "Disabled");
    add_density(disabled, 0.5f).SetEnabled(false);
    add_notes(disabled, 36, 85).SetEnabled(false);

    UIElement& narrow = add_sheet_row(page, "Narrow");
    for (const float text_sizes : {11.5f, 9.8f, 7.5f})
        add_density(narrow, 0.5f, text_sizes);

    const UIElement& typed = add_density(add_sheet_row(page, "Typed in"), 0.42f);
    test.Settle();
    test.DoubleClick({typed.frame.left + typed.frame.Width() * 0.8f, typed.frame.top + 5});
}

const SheetSection sliders("sliders", 490, 280, show_sliders);

}
