#pragma once

#include "ui/paint/text/styled_text.h"
#include "ui/paint/theme/color_ids.h"
#include "ui/widgets/lists/list_item.h"

#include <optional>

// A row of a list that shows a text, and a second one below or beside it. When the list cuts the text off,
// the pop-up help tells it whole.
class UIStringItem : public UIListItem {
public:
    // No font is the system font. The text is also what the list's filter searches.
    explicit UIStringItem(std::string_view text, std::shared_ptr<PFont> font = nullptr);

    // Ids of UIColor, or colours
    struct Colors {
        uint32_t text;
        uint32_t second_text;
        uint32_t background;
    };
    Colors colors = {UIColor::list_text, UIColor::list_text, UIColor::list_background};
    Colors selected_colors = {
        UIColor::list_text_on_active, UIColor::list_text_on_active, UIColor::list_selection_active};

    // 0 puts the second text below the main one. Else they share a line: a positive distance leads from the
    // start of the main text to the second one, a negative one from the second to the main one.
    float second_text_placement = 0;

    const PString& Text() const { return text_.Text(); }
    void SetSecondText(std::string_view text); // below the main one
    void SetFont(std::shared_ptr<PFont> font);
    void SetPlain(bool is_plain); // for names of the user's: brackets are text

    void Draw(PBufferWindow& buffer) override;
    void UpdatePreferredSize() override;
    void RefreshMetrics() override;
    void PrepareHelp(PPoint at) override;
    using UIListItem::MoveTo;
    void MoveTo(float x, float y, Redraw redraw) override;

private:
    float WidthOfTexts();
    float SecondTextTop();
    void PlaceAttachedElement();
    void FollowTexts();

    PStyledText text_;
    std::unique_ptr<PStyledText> second_text_;
    bool is_plain_ = false;
};
