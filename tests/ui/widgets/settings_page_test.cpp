// The widgets together: a scrolled page of settings under tabs, worked as a user would.

#include "framework/threads/application.h"
#include "framework/threads/lock.h"
#include "tests/eventually.h"
#include "tests/test_window.h"
#include "tests/x_server.h"
#include "ui/core/window/window_sdl.h"
#include "ui/desktop/input/keyboard.h"
#include "ui/widgets/buttons/button_group.h"
#include "ui/widgets/buttons/check_box.h"
#include "ui/widgets/pages/tab_group.h"
#include "ui/widgets/scrolling/scroll_group.h"
#include "ui/widgets/texts/label_group.h"
#include "ui/widgets/texts/string.h"
#include "ui/widgets/texts/text_control.h"

#include <gtest/gtest.h>

namespace {

constexpr WindowSize page_size = {420, 220};

// The second tab holds more rows than fit: a radio row, check boxes, and at the bottom a text field.
struct SettingsPage {
    explicit SettingsPage(UIWindowBase& window)
    {
        auto root = std::make_unique<UITabGroup>();
        tabs = root.get();
        tabs->AddFlags(element_flag::tightest_max_width | element_flag::tightest_max_height);
        tabs->AddTab("About", std::make_unique<UIString>("Quorvane"));
        auto group = std::make_unique<UIScrollGroup>(scroll_group_flag::frame_mode
                | scroll_group_flag::content_fills_width | scroll_group_flag::takes_wheel,
            "scroller", HorizontalBar::none, VerticalBar::right, MakeRows());
        scroller = group.get();
        bar = scroller->GetScrollbar(UIScrollbar::Direction::vertical);
        tabs->AddTab("Settings", std::move(group));
        window.SetRootElement(std::move(root));
    }

    std::unique_ptr<UIElement> MakeRows()
    {
        auto rows = std::make_unique<UIElement>(LayoutKind::vertical);
        auto directions = std::make_unique<UIButtonGroup>(UIButtonGroup::Options{.is_radio = true});
        directions->Add<UIButton>("Up", [this](UIButton&) { direction = "up"; })->SetValue(1);
        down = directions->Add<UIButton>("Down", [this](UIButton&) { direction = "down"; });
        rows->Add<UILabelGroup>(UILabelGroup::aligned, "Direction", std::move(directions));

        for (bool& channel : channels) {
            boxes.push_back(rows->Add<UICheckBox>("Channel " + std::to_string(boxes.size() + 1)));
            boxes.back()->BindValue(&channel);
        }

        auto field = std::make_unique<UITextControl>("");
        name_field = field.get();
        field->SetText("untitled");
        field->on_finished = [this](UITextControl& finished) { name = finished.GetText(); };
        rows->Add<UILabelGroup>(UILabelGroup::aligned, "Name", std::move(field));
        return rows;
    }

    std::string direction = "up";
    std::array<bool, 16> channels{};
    PString name;

    UITabGroup* tabs;
    UIScrollGroup* scroller;
    UIScrollbar* bar;
    UIButton* down;
    std::vector<UICheckBox*> boxes;
    UITextControl* name_field;
};

// Somebody at a window.
class User {
public:
    virtual void Click(PPoint at) = 0;
    virtual void Drag(PPoint from, PPoint to) = 0;
    virtual void TurnWheelDown(PPoint at) = 0;
    virtual void TypeAndEnter(const std::string& text) = 0;

    // Whether it comes true. Only inside these may the page be looked at.
    virtual bool Sees(const std::function<bool()>& holds) = 0;

    PPoint MiddleOf(const std::function<PRect()>& place)
    {
        PRect rect;
        Sees([&] { return (rect = place()).HasArea(); });
        return {(rect.left + rect.right) / 2, (rect.top + rect.bottom) / 2};
    }

protected:
    ~User() = default;
};

struct ScriptedUser final : User {
    void Click(PPoint at) override { test.Click(at); }
    void Drag(PPoint from, PPoint to) override { test.Drag(from, to); }
    void TurnWheelDown(PPoint at) override
    {
        test.Wheel(at, -1);
        test.Advance(50'000);
    }
    void TypeAndEnter(const std::string& text) override
    {
        test.Type(text);
        test.Key(NamedKey::enter);
    }
    bool Sees(const std::function<bool()>& holds) override
    {
        test.Settle();
        return holds();
    }

    TestWindow test{page_size.width, page_size.height};
};

// The window lies at the corner of the screen.
struct DesktopUser final : User {
    static std::string To(PPoint at)
    {
        return "mousemove " + std::to_string(static_cast<int>(at.x)) + " "
            + std::to_string(static_cast<int>(at.y));
    }
    void Click(PPoint at) override { XServer::Do(To(at) + " click 1"); }
    void Drag(PPoint from, PPoint to) override
    {
        XServer::Do(To(from) + " mousedown 1 " + To(to) + " mouseup 1");
    }
    void TurnWheelDown(PPoint at) override { XServer::Do(To(at) + " click --repeat 3 --delay 20 5"); }
    void TypeAndEnter(const std::string& text) override
    {
        EXPECT_TRUE(Sees([&] { return window.HasInputFocus(); }));
        XServer::Do("type '" + text + "'");
        XServer::Do("key Return");
    }
    bool Sees(const std::function<bool()>& holds) override
    {
        return eventually([&] {
            const LockGuard lock(window);
            return holds();
        });
    }

    PApplication application;
    UIWindowSDL window{"settings", page_size, &application};
};

void change_settings(User& user, SettingsPage& page)
{
    user.Click(user.MiddleOf([&] { return page.tabs->TabFrame(1); }));
    ASSERT_TRUE(user.Sees([&] { return page.scroller->IsVisible(); }));
    user.Click(user.MiddleOf([&] { return page.down->frame; }));
    ASSERT_TRUE(user.Sees([&] { return page.direction == "down"; }));

    // One check box after the other slides under the pointer.
    const PPoint over_boxes = user.MiddleOf([&] { return page.boxes[2]->ContentBox(); });
    bool is_at_end = false;
    for (int turns = 0; turns < 200 && !is_at_end; ++turns) {
        user.TurnWheelDown(over_boxes);
        user.Sees([&] { return is_at_end = page.bar->GetScrollRatios().position == 1, true; });
    }
    ASSERT_TRUE(is_at_end);

    user.Click(user.MiddleOf([&] { return page.boxes[14]->ContentBox(); }));
    user.Click(user.MiddleOf([&] { return page.name_field->BoxRect(); }));
    ASSERT_TRUE(user.Sees([&] { return page.name_field->IsEditing(); }));
    user.TypeAndEnter("Night bass");
    ASSERT_TRUE(user.Sees([&] { return page.name == "Night bass"; }));

    const PPoint thumb = user.MiddleOf([&] { return page.bar->GetThumbRect(); });
    user.Drag(thumb, {thumb.x - 40, 2});
    ASSERT_TRUE(user.Sees([&] { return page.bar->Axis().offset == 0 && !page.bar->IsTracking(); }));
    user.Click(user.MiddleOf([&] { return page.boxes[0]->ContentBox(); }));

    std::array<bool, 16> expected{};
    expected[0] = expected[14] = true;
    EXPECT_TRUE(user.Sees([&] { return page.channels == expected; }));
}

} // namespace

TEST(SettingsPage, IsWorkedByPointerWheelAndTyping)
{
    ScriptedUser user;
    SettingsPage page(user.test.Window());
    change_settings(user, page);
}

TEST(ThreadsSettingsPage, IsWorkedTheSameWayOnARealDesktop)
{
    XServer::Start();
    DesktopUser user;
    SettingsPage page(user.window);
    ASSERT_TRUE(user.window.OpenOwnWindow({.place = PPoint{0, 0}}));
    user.window.Show();
    change_settings(user, page);
    user.window.Quit(); // before the variables go that its widgets write to
}
