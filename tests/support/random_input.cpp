#include "tests/ui/widgets/random_input.h"

#include "tests/test_window.h"
#include "ui/desktop/input/keyboard.h"
#include "ui/paint/theme/color_manager.h"
#include "ui/paint/theme/themes.h"

#include <algorithm>
#include <utility>

namespace {

constexpr int panel_count = 3;
constexpr int fewest_rows = 4; // of a panel
constexpr int steps_between_rests = 60;
constexpr WindowSize full_size = {900, 640};

struct WidgetKind {
    std::string name;
    RandomWidget::Maker make;
};

std::vector<WidgetKind>& widget_kinds()
{
    static std::vector<WidgetKind> all;
    return all;
}

void collect_subtree(UIElement& element, std::vector<UIElement*>& all)
{
    all.push_back(&element);
    for (UIElement* child : element.Children())
        collect_subtree(*child, all);
}

// The root is a row of panels, a panel a column of rows, and each row holds one widget.
class RandomUser {
public:
    RandomUser(unsigned seed, std::string_view only) : page_(seed), test_(full_size.width, full_size.height)
    {
        std::ranges::copy_if(widget_kinds(), std::back_inserter(kinds_),
            [only](const WidgetKind& kind) { return kind.name.starts_with(only); });
        std::ranges::stable_sort(kinds_, {}, &WidgetKind::name); // whatever order the linker chose
        test_.Window().SetRootElement(std::make_unique<UIElement>(LayoutKind::horizontal));
    }

    std::string Run(int steps)
    {
        if (kinds_.empty())
            return "there is such a widget";
        for (int step = 1; step <= steps; ++step) {
            FillPage();
            TakeStep();
            if (step % steps_between_rests != 0 && step != steps)
                continue;
            if (const std::string broken = Rest(); !broken.empty())
                return broken + " (step " + std::to_string(step) + ")";
        }
        return {};
    }

private:
    void FillPage()
    {
        UIElement& root = test_.Root();
        while (root.CountChildren() < panel_count)
            root.Add(LayoutKind::vertical, "random panel")->size_mode = 1;
        const int rows = std::max(fewest_rows, static_cast<int>(kinds_.size()) / panel_count + 1);
        for (UIElement* panel : root.Children()) {
            for (auto& empty : panel->RemoveChildren([](UIElement& row) { return row.CountChildren() == 0; }))
                delete_element(std::move(empty));
            while (panel->CountChildren() < rows)
                panel->Add(LayoutKind::horizontal, "random row")
                    ->AddChild(kinds_[made_++ % kinds_.size()].make(page_));
        }
        test_.Settle();
    }

    void TakeStep()
    {
        using Action = void (RandomUser::*)();
        static constexpr std::pair<int, Action> actions[] = {{20, &RandomUser::Move},
            {22, &RandomUser::Click}, {10, &RandomUser::Press}, {12, &RandomUser::Release},
            {5, &RandomUser::DoubleClick}, {6, &RandomUser::Wheel}, {8, &RandomUser::Key},
            {5, &RandomUser::DragFiles}, {8, &RandomUser::LetTimePass}, {2, &RandomUser::Resize},
            {1, &RandomUser::CloseAndReopen}, {1, &RandomUser::ChangeTheme}}; // in percent
        int draw = page_.Below(100);
        for (const auto& [share, action] : actions) {
            if ((draw -= share) < 0)
                return (this->*action)();
        }
    }

    // Near the last point, anywhere, or in some element; often at its end, where arrows and grips are.
    PPoint NextPoint()
    {
        auto between = [this](float from, float to) {
            return from + static_cast<float>(page_.Below(std::max(static_cast<int>(to - from), 1)));
        };
        PRect area = test_.Window().GetPixelBounds().InsetBy(-20, -20);
        if (page_.OneIn(3)) {
            area = PRect(last_.x, last_.y, last_.x, last_.y).InsetBy(-30, -30);
        } else if (!page_.OneIn(8)) {
            std::vector<UIElement*> all;
            collect_subtree(test_.Root(), all);
            std::erase_if(all,
                [](UIElement* each) { return !each->HasFlag(element_flag::draws) || !each->IsVisible(); });
            if (!all.empty())
                area = all[static_cast<size_t>(page_.Below(static_cast<int>(all.size())))]->frame;
            if (page_.OneIn(4))
                area.left = std::max(area.left, area.right - 12);
        }
        last_.x = between(area.left, area.right);
        last_.y = between(area.top, area.bottom);
        return last_;
    }

    int Modifiers()
    {
        return page_.OneIn(4) ? page_.Below((ModifierKey::shift | ModifierKey::ctrl | ModifierKey::alt) + 1)
                              : 0;
    }

    void Move() { test_.Move(NextPoint()); }

    void Press()
    {
        const int button = !page_.OneIn(4) ? pointer_left : page_.OneIn(3) ? pointer_middle : pointer_right;
        if (std::ranges::count(held_, button) != 0)
            return;
        held_.push_back(button);
        const PPoint at = NextPoint();
        test_.Press(at, button, Modifiers());
    }

    void Release()
    {
        if (held_.empty())
            return;
        held_.pop_back();
        test_.Release();
    }

    void ReleaseAll()
    {
        while (!held_.empty())
            Release();
    }

    void Click()
    {
        ReleaseAll();
        Press();
        Release();
    }

    void DoubleClick()
    {
        ReleaseAll();
        test_.DoubleClick(NextPoint());
    }

    void Wheel()
    {
        const PPoint at = NextPoint();
        const auto notches = static_cast<float>(page_.Below(7) - 3);
        test_.Wheel(at, notches, Modifiers());
    }

    void Key()
    {
        constexpr int keys[] = {NamedKey::enter, NamedKey::escape, NamedKey::up, NamedKey::down,
            NamedKey::left, NamedKey::right, NamedKey::backspace, NamedKey::tab, NamedKey::home,
            NamedKey::forward_delete};
        if (page_.OneIn(3))
            return test_.Type(page_.OneIn(2) ? "12" : "[b]é");
        const int key = keys[page_.Below(static_cast<int>(std::size(keys)))];
        test_.Key(key, Modifiers());
    }

    void DragFiles()
    {
        ReleaseAll();
        const std::vector<std::string> files = {"/songs/riff.mid"};
        test_.DragFiles(DragAction::over, NextPoint(), files);
        LetTimePass();
        test_.DragFiles(page_.OneIn(2) ? DragAction::dropped : DragAction::left, last_, files);
    }

    void LetTimePass() { test_.Advance(page_.OneIn(8) ? 1'300'000 : page_.Below(200'000)); }

    void Resize()
    {
        const int width = 1 + page_.Below(full_size.width);
        test_.Resize(width, 1 + page_.Below(full_size.height));
    }

    void CloseAndReopen()
    {
        held_.clear();
        test_.Close();
        test_.Reopen();
    }

    void ChangeTheme()
    {
        const std::span<const Theme> themes = built_in_themes();
        UIColorManager::Instance().ApplyBuiltInTheme(
            themes[static_cast<size_t>(page_.Below(static_cast<int>(themes.size())))].name);
        std::vector<UIElement*> all;
        collect_subtree(test_.Root(), all);
        for (const WeakElement<>& element : std::vector<WeakElement<>>(all.begin(), all.end())) {
            if (element)
                element->RefreshMetrics();
        }
        test_.Window().InvalidateAll();
        test_.Settle();
    }

    // Presses that were queued behind a wait may open one menu or edit after another.
    void EndWhatIsOpen()
    {
        UIWindowBase& window = test_.Window();
        for (int tries = 0; tries < 100 && (window.GetEditBox() || !window.Layers().empty()); ++tries) {
            if (window.GetEditBox())
                window.EndTextEditing(UIWindowBase::EditEnd::cancel);
            else
                window.RemoveLayer(window.Layers().back());
            test_.Settle();
        }
    }

    // The ids of a window's timers count up from 1.
    bool HasTimers()
    {
        UIWindowBase& window = test_.Window();
        const TimerId newest = window.CallAfter(nullptr, 1, [] {});
        window.RemoveTimer(newest);
        while (oldest_timer_ < static_cast<int64_t>(newest) && !window.HasTimer(TimerId(oldest_timer_)))
            ++oldest_timer_;
        return oldest_timer_ < static_cast<int64_t>(newest);
    }

    std::string Rest()
    {
        ReleaseAll();
        EndWhatIsOpen();
        test_.Leave();
        test_.Advance(5'000'000);
        if (test_.IsWaiting())
            return "no handler waits";
        if (HasTimers())
            return "no timer runs";
        if (test_.desktop.cursor != CursorKind::arrow)
            return "the cursor is the arrow";
        const std::string broken = page_.BrokenPromise();
        page_.UndoMischief();
        test_.Resize(full_size.width, full_size.height);
        return broken;
    }

    RandomPage page_; // outlives the widgets that call it
    TestWindow test_;
    std::vector<WidgetKind> kinds_;
    size_t made_ = 0;
    std::vector<int> held_;
    PPoint last_;
    int64_t oldest_timer_ = 1;
};

// The element itself or its nearest ancestor with this name.
UIElement* enclosing(UIElement* element, std::string_view name)
{
    while (element && element->Name() != name)
        element = element->Parent();
    return element;
}

void delete_from_parent(UIElement* element)
{
    if (element && element->Parent())
        element->Parent()->DeleteChild(element);
}

} // namespace

void RandomPage::Misbehave(UIElement& widget)
{
    switch (Below(16)) {
    case 0:
        return delete_from_parent(&widget);
    case 1:
        return delete_from_parent(enclosing(&widget, "random row"));
    case 2:
        return delete_from_parent(enclosing(&widget, "random panel"));
    case 3:
        disabled_.emplace_back(&widget);
        return widget.SetEnabled(false);
    case 4:
        hidden_.emplace_back(&widget);
        return widget.Hide();
    }
}

std::string RandomPage::BrokenPromise()
{
    std::erase_if(promises_, [](const Promise& promise) { return !promise.widget; });
    const auto broken =
        std::ranges::find_if(promises_, [](const Promise& promise) { return !promise.holds(); });
    return broken == promises_.end() ? std::string() : broken->text;
}

void RandomPage::UndoMischief()
{
    for (const WeakElement<>& widget : std::exchange(disabled_, {})) {
        if (widget)
            widget->SetEnabled(true);
    }
    for (const WeakElement<>& widget : std::exchange(hidden_, {})) {
        if (widget)
            widget->Show();
    }
}

RandomWidget::RandomWidget(const char* name, Maker make)
{
    widget_kinds().push_back({name, make});
}

std::string run_random_input(unsigned seed, int steps, std::string_view only)
{
    return RandomUser(seed, only).Run(steps);
}
