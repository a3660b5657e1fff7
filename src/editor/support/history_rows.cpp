#include "editor/support/history_rows.h"

#include "framework/arithmetic.h"
#include "ui/widgets/widget_helpers.h"

#include <ranges>

namespace {

class HistoryRow final : public UIElement {
public:
    enum class Kind { heading, note, remark };

    HistoryRow(Kind kind, std::string_view text)
        : UIElement(LayoutKind::custom, text), kind_(kind),
          text_(text, PFontEngine::Instance().GetFont(0, kind == Kind::heading ? "systembold" : "system"))
    {
        AddFlags(element_flag::draws);
        text_.SetPlain(true);
    }

    void ComputeNaturalSize() override
    {
        preferred_width = Indent() + text_.Width();
        preferred_height = limits.min_height = limits.max_height = static_cast<float>(text_.GetHeight());
    }

    bool LayoutChildren(float width, float height) override
    {
        constexpr float right_margin = 20;
        text_.SetWrapWidth(std::max(to_int(width - Indent() - right_margin), 1));
        return static_cast<float>(text_.GetHeight()) != height;
    }

    void Draw(PBufferWindow& buffer) override
    {
        if (kind_ == Kind::note)
            PStyledText("•", nullptr, Color()).Draw(buffer, frame.left, frame.top);
        text_.SetColor(Color());
        text_.Draw(buffer, frame.left + Indent(), frame.top);
    }

private:
    float Indent() const
    {
        constexpr float remark_indent = 22;
        const float bullet = PFontEngine::Instance().ScaledFontSize(0.75f);
        return kind_ == Kind::heading ? 0 : kind_ == Kind::note ? bullet : remark_indent;
    }

    uint32_t Color() const
    {
        if (kind_ == Kind::note)
            return theme_color(UIColor::list_text);
        return kind_ == Kind::heading ? color_for_theme(0xFFF9D190, 0xFF8A5200)
                                      : color_for_theme(0xFF90D1F9, 0xFF0B5A8C);
    }

    Kind kind_;
    PStyledText text_;
};

}

std::vector<std::unique_ptr<UIElement>> make_history_rows(std::string_view history)
{
    using enum HistoryRow::Kind;
    constexpr int most_lines = 128;
    std::vector<std::unique_ptr<UIElement>> rows;
    for (const auto piece : history | std::views::split('\r') | std::views::take(most_lines)) {
        const std::string_view line(piece.begin(), piece.end());
        const size_t tab = line.find('\t');
        if (line.starts_with('='))
            rows.push_back(std::make_unique<HistoryRow>(heading, line.substr(0, tab).substr(1)));
        else if (!line.empty())
            rows.push_back(std::make_unique<HistoryRow>(note, line.substr(0, tab)));
        if (tab != line.npos)
            rows.push_back(std::make_unique<HistoryRow>(remark, line.substr(tab + 1)));
    }
    return rows;
}
