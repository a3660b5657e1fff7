#pragma once

#include "ui/core/elements/element.h"
#include "ui/core/window/window.h"
#include "ui/paint/pixel_buffer.h"
#include "ui/paint/theme/color_ids.h"
#include "ui/widgets/buttons/button_behaviour.h"
#include "ui/widgets/buttons/fitted_text.h"

#include <optional>
#include <variant>

// What a button is made of.
enum class ButtonStyle {
    text = 33,
    icon = 20,
    icon_and_arrow = 23, // for a menu
    icon_and_text = 53,
    text_and_icon = 54,
    drop_down = 39, // a field with an arrow
    spinner = 40, // a field with a triangle up and one down
    check_box = 51, // the box, then the label
    radio = 57,
    captioned_check_box = 58, // the second text, then the box
};

// The looks of a button that is off, or on. Each is an id of the theme, or a plain colour or number.
struct ButtonFace {
    uint32_t background;
    uint32_t edge;
    uint32_t edge_width;
    uint32_t shading;
    std::optional<uint32_t> text = {}; // none: what the theme has for the style
    std::optional<uint32_t> corner = {};
    const PBufferWindow* icon = nullptr; // must outlive the button, as those of get_svg_icon do
};

// For UIButton::SetIcon. Codes are those of icon_names.h.
struct ButtonIcon {
    uint32_t off;
    uint32_t on = 0; // none: the same drawing
    bool toggles = false;
    std::string_view help = {};
    int size = 0; // in pixels; below 8 it is added to the height of a row
    float scale = 1;
    uint32_t off_color = UIColor::icon;
    uint32_t on_color = UIColor::icon_on;
};

// Everything that is pressed: push buttons, toggles, icons, and the base of check boxes and fields. Its
// `behaviour` says what the pointer does to it, its `style` what it looks like.
//
//     panel.Add<UIButton>("Play", [](UIButton&) { play(); });
//
//     UIButton* loop = panel.Add<UIButton>("Loop");
//     loop->behaviour = button_behaviour::toggles;
//     loop->BindValue(&is_looping);
//
//     UIButtonGroup* row = panel.Add<UIButtonGroup>(UIButtonGroup::Options{.is_radio = true});
//     row->Add<UIButton>("Up", go_up)->SetValue(1);
//     row->Add<UIButton>("Down", go_down);
//
//     panel.Add<UIButton>("", remove)->SetIcon({.off = fourcc("clea"), .help = "Remove"});
class UIButton : public UIElement {
public:
    using Callback = std::function<void(UIButton&)>;
    using PlainHandler = std::function<bool(UIButton&, const MouseEvent&)>;

    explicit UIButton(std::string_view label = {}, uint32_t what = 0); // with a code it posts a message
    UIButton(std::string_view label, const PMessage& to_post, PlainHandler handler = {});
    UIButton(std::string_view label, Callback callback); // unlike the others it is size_proportional

    // The value: 0 is off, 1 on, 2 the third state. Setting it reports nothing.

    int GetValue() const { return value_; }
    void SetValue(int value);

    // The button takes the variable's value and writes every change into it. It must outlive the button.
    void BindValue(bool* variable) { Bind(variable); }
    void BindValue(int8_t* variable) { Bind(variable); }
    void BindValue(uint8_t* variable) { Bind(variable); }
    void BindValue(int32_t* variable) { Bind(variable); }

    bool IsPressed() const { return is_pressed_; }
    bool IsHovered() const { return is_hovered_; }
    const MouseEvent& LastPress() const { return last_press_; }

    // A click goes to the first of these three that the button has. Each may delete the button.

    Callback on_click;
    PlainHandler plain_handler; // false leaves a press to the message; a release has no button and no clicks
    std::optional<PMessage> message; // copies are posted, with "state", "mousedown", "buttons", "modifiers"

    void SetHandler(Callback callback) { on_click = std::move(callback); }

    // While something is dragged onto the button: after the delay, and again after each period above 0.
    Callback on_hover;
    int64_t hover_delay_us = 0;
    int64_t hover_period_us = 0;

    std::function<void(UIButton&, PPoint pressed_at)> on_hold; // see button_behaviour::reports_hold

    // Texts

    const PString& GetLabel() const { return label_.Text(); }
    const PFont& LabelFont() const { return label_.Font(); }
    void SetLabel(std::string_view label) { ReplaceLabel(label, is_plain_); }

    const PString& GetSecondText() const { return second_text_.Text(); }
    void SetSecondText(std::string_view text); // the behaviour says where it stands

    enum class Corner { left, right }; // at the bottom, with button_behaviour::corner_texts
    void SetCornerText(Corner corner, std::string_view text, uint32_t color);

    void SetFont(std::shared_ptr<PFont> font); // null is the system font
    void SetPlain(bool is_plain); // for names of the user's: brackets are text

    // Looks

    // Makes it an icon without a frame, of a fixed size. The colours are those of the theme at this moment.
    void SetIcon(const ButtonIcon& icon);

    // No body but under the pointer, where it is flat and round. Without a radius the ends are half circles.
    struct RoundedLook {
        std::optional<uint32_t> hover_background = {};
        std::optional<uint32_t> radius = {};
        bool keeps_on_background = false;
    };
    void SetRoundedLook(const RoundedLook& look);

    ButtonBehaviour behaviour = button_behaviour::reports_release;
    ButtonStyle style = ButtonStyle::text;
    bool has_frame = true;
    FillMode frame_mode = FillMode::blend;
    bool shares_left_edge = false; // with the segment before it, which draws it

    ButtonFace off{
        UIColor::button, UIColor::button_edge, UIColor::button_edge_width, UIColor::button_shading};
    ButtonFace on{UIColor::button_on, UIColor::button_on_edge, UIColor::button_on_edge_width,
        UIColor::button_on_shading};
    std::optional<uint32_t> disabled_background; // none: the face's, dimmed
    const PBufferWindow* disabled_icon = nullptr; // the same
    uint32_t underline_color = 0;

    // Of the rounded look. The alphas are those of the body and the icon while the button is off.
    uint32_t hover_background = UIColor::icon_hover;
    std::optional<uint32_t> hover_text_color;
    uint8_t hover_alpha = 255;
    uint8_t idle_alpha = 255;

    // Places, in pixels

    enum class LabelAlign { center, left, right };
    LabelAlign label_align = LabelAlign::center;
    std::optional<float> label_x; // in place of the alignment
    float label_y_shift = 0;
    float right_reserve = 0; // kept free of the label
    PStyledText::Cut ellipsis_side = PStyledText::Cut::end;

    float horizontal_padding = 30; // around a text, both sides together
    std::optional<float> vertical_padding; // none: what makes it as high as a row
    float caption_width = 0; // at least so much lies in front of a field or a box
    bool prefers_min_width = false;

    // The body of the button, without its caption; of a check box, the box.
    PRect ContentBox() const;

    void Draw(PBufferWindow& buffer) override;
    void MouseDown(const MouseEvent& press) override;
    void MouseUp(PPoint at) override;
    void MouseOver(PPoint at, Hover hover, PMessage* drag) override;
    void UpdatePreferredSize() override;
    void RefreshMetrics() override;
    void Hide() override;
    void OnDetachedFromWindow() override;

protected:
    // Brackets are text in this label, whatever SetPlain has said.
    void SetPlainLabel(std::string_view label) { ReplaceLabel(label, true); }

    enum class Arrow { none, upper, lower };
    Arrow arrow_highlight = Arrow::none; // of ButtonStyle::spinner

private:
    friend class ButtonPainter;

    struct Size {
        float width = 0;
        float height = 0;
    };
    struct CornerText {
        Corner corner;
        PStyledText text;
        uint32_t color;
    };

    bool Has(ButtonBehaviour any) const { return (behaviour & any) != 0; }
    bool IsField() const { return style == ButtonStyle::drop_down || style == ButtonStyle::spinner; }
    bool IsBox() const;
    bool HasOnLabel() const;

    template <typename Variable> void Bind(Variable* variable)
    {
        bound_ = variable;
        if (variable)
            SetValue(*variable);
    }
    void StoreValue(int value);
    void ReplaceLabel(std::string_view label, bool is_plain);
    void ContentChanged();

    void ClearRadioGroup();
    void ClearRadioButtonsIn(UIElement& container, int depth);
    bool PressKeepsState() const;
    bool PressToggle();
    bool PressMomentary();
    bool ReportPress();
    void ReportRelease(PPoint at);
    void ChangeValueByHover(int value);
    void StartHoverTimer(int64_t delay_us);
    void CancelHoverTimer();

    Size MeasureContent();
    Size MeasureField();
    Size MeasureBox();
    Size MeasureText();
    float CaptionRoom();
    float BoxAdvance() const;
    void SetLimitsAround(Size content);

    int value_ = 0;
    std::variant<int32_t*, bool*, int8_t*, uint8_t*> bound_;
    bool is_pressed_ = false;
    bool is_hovered_ = false;
    MouseEvent last_press_;
    TimerId hover_timer_ = TimerId::none;

    FittedText label_;
    FittedText second_text_;
    std::vector<CornerText> corner_texts_;
    std::shared_ptr<PFont> font_; // null follows the system font
    bool is_plain_ = false;

    // The content box as last measured, from the frame's corner. A size of 0 reaches the frame's edge.
    PPoint box_offset_;
    Size box_size_;
};
