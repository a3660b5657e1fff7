#pragma once

#include "editor/page/main_page.h"
#include "tests/context/test_context.h"
#include "tests/editor/finding.h"
#include "tests/test_window.h"

// The main page over a real context, as all that a test window shows.
class TestPage : public TestPhrase {
public:
    explicit TestPage(int width = 1000, int height = 600) : test(width, height) { }

    // Before this the context may be given what the page is to find.
    void Open()
    {
        page.emplace(*context, test.Window(), true);
        test.Window().SetRootElement(page->BuildMainPanel());
        test.Settle();
    }

    template <typename Element = UIElement> Element& Find(std::string_view name)
    {
        test.Settle();
        return dynamic_cast<Element&>(find_shown(test.Window(), name));
    }
    PPoint At(std::string_view name) { return middle_of(Find(name).frame); }

    std::optional<MainPage> page;
    TestWindow test; // it quits before the page goes
};
