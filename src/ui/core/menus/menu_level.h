#pragma once

#include "ui/core/elements/element.h"
#include "ui/core/layers/layer.h"
#include "ui/core/menus/menu_page.h"

struct PFont;

// Shows one page of a menu, as the root of a pop-up layer. It has no children and paints only the rows in
// sight, so a menu may have thousands.
class MenuLevel : public UIElement, public MenuRows {
public:
    // The page must outlive it. Labels are cut off where the menu would be wider than `widest`.
    explicit MenuLevel(const MenuPage& page, float widest = unlimited_size);

    const MenuPage& Page() const { return page_; }
    float RowHeight() const { return row_height_; }
    PRect RowFrame(int row) const;
    int RowAt(PPoint at) const; // MenuPage::none unless it can be chosen
    std::vector<Row> Rows() const override;

    int Highlighted() const { return highlighted_; }
    void Highlight(int row); // or MenuPage::none

    void Draw(PBufferWindow& buffer) override;

private:
    float Top(int row) const { return tops_[static_cast<size_t>(row)]; }
    int RowAtHeight(float y) const;
    float MeasureWidth();
    float WidthOf(std::string_view text) const;
    void DrawRow(PBufferWindow& buffer, int row) const;
    void DrawLabel(PBufferWindow& buffer, const MenuEntry& entry, const PRect& row, uint32_t color) const;

    const MenuPage& page_;
    const std::shared_ptr<PFont> font_;
    const float row_height_;
    const float text_offset_; // from a row's top
    const float left_margin_; // room for the check mark
    float shortcut_column_ = 0; // with its gap
    std::vector<float> tops_; // from the frame's top; one more for the end of the last row
    int highlighted_ = MenuPage::none;
};
