#include "tests/random_user.h"

#include "ui/core/elements/element.h"
#include "ui/desktop/input/keyboard.h"

#include <algorithm>
#include <cstdlib>

std::vector<UIElement*> subtree_of(UIElement& element)
{
    std::vector<UIElement*> all = {&element};
    for (UIElement* child : element.Children())
        std::ranges::copy(subtree_of(*child), std::back_inserter(all));
    return all;
}

unsigned count_seeds(unsigned usual)
{
    const char* asked = std::getenv("QUORVANE_SEEDS");
    return asked ? static_cast<unsigned>(std::max(std::atoi(asked), 1)) : usual;
}

std::vector<UIElement*> RandomUser::Targets()
{
    std::vector<UIElement*> all = subtree_of(test_.Root());
    std::erase_if(
        all, [](UIElement* each) { return !each->HasFlag(element_flag::draws) || !each->IsVisible(); });
    return all;
}

PPoint RandomUser::NextPoint()
{
    auto between = [this](float from, float to) {
        return from + static_cast<float>(Below(std::max(static_cast<int>(to - from), 1)));
    };
    PRect area = test_.Window().GetPixelBounds().InsetBy(-20, -20);
    if (OneIn(3)) {
        area = PRect(last_.x, last_.y, last_.x, last_.y).InsetBy(-30, -30);
    } else if (!OneIn(8)) {
        if (const std::vector<UIElement*> all = Targets(); !all.empty())
            area = all[static_cast<size_t>(Below(static_cast<int>(all.size())))]->frame;
        if (OneIn(4))
            area.left = std::max(area.left, area.right - 12);
    }
    last_.x = between(area.left, area.right);
    last_.y = between(area.top, area.bottom);
    return last_;
}

int RandomUser::Modifiers()
{
    return OneIn(4) ? Below((ModifierKey::shift | ModifierKey::ctrl | ModifierKey::alt) + 1) : 0;
}

void RandomUser::Move()
{
    test_.Move(NextPoint());
}

void RandomUser::Press()
{
    const int button = !OneIn(4) ? pointer_left : OneIn(3) ? pointer_middle : pointer_right;
    if (std::ranges::count(held_, button) != 0)
        return;
    held_.push_back(button);
    const PPoint at = NextPoint();
    test_.Press(at, button, Modifiers());
}

void RandomUser::Release()
{
    if (held_.empty())
        return;
    held_.pop_back();
    test_.Release();
}

void RandomUser::ReleaseAll()
{
    while (!held_.empty())
        Release();
}

void RandomUser::Click()
{
    ReleaseAll();
    Press();
    Release();
}

void RandomUser::DoubleClick()
{
    ReleaseAll();
    test_.DoubleClick(NextPoint());
}

void RandomUser::Wheel()
{
    const PPoint at = NextPoint();
    const auto notches = static_cast<float>(Below(7) - 3);
    test_.Wheel(at, notches, Modifiers());
}

void RandomUser::Key()
{
    constexpr int keys[] = {NamedKey::enter, NamedKey::escape, NamedKey::up, NamedKey::down, NamedKey::left,
        NamedKey::right, NamedKey::backspace, NamedKey::tab, NamedKey::home, NamedKey::forward_delete};
    if (OneIn(3))
        return test_.Type(OneIn(2) ? "12" : "[b]é");
    const int key = keys[Below(static_cast<int>(std::size(keys)))];
    test_.Key(key, Modifiers());
}

void RandomUser::DragFile(const std::string& path, PPoint at)
{
    test_.DragFiles(DragAction::over, at, {path});
    LetTimePass();
    test_.DragFiles(OneIn(2) ? DragAction::dropped : DragAction::left, at, {path});
}

void RandomUser::LetTimePass()
{
    test_.Advance(OneIn(8) ? 1'300'000 : Below(200'000));
}

void RandomUser::CloseAndReopen()
{
    held_.clear();
    test_.Close();
    test_.Reopen();
}
