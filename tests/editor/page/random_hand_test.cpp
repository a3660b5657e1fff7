// A seeded hand on the page that turns the wheel anywhere and slips when it clicks. More of them:
// QUORVANE_SEEDS=200 editor_tests --gtest_filter='*RandomHand*'

#include "tests/editor/page/test_page.h"
#include "tests/random_user.h"

#include <gtest/gtest.h>

#include <random>

namespace {

class Hand : RandomUser {
public:
    Hand(TestPage& page, unsigned seed) : RandomUser(page.test), random_(seed) { }

    void Act()
    {
        const PPoint at = NextPoint();
        const int modifiers = Modifiers();
        if (OneIn(2)) {
            const float delta = OneIn(2) ? 1 : -1;
            for (int notches = 1 + Below(60); notches > 0; notches--)
                test_.Wheel(at, delta, modifiers);
        } else {
            test_.Press(at, pointer_left, modifiers);
            test_.Move(moved(at, static_cast<float>(Below(7) - 3), static_cast<float>(Below(7) - 3)));
            test_.Release();
        }
        if (OneIn(2))
            test_.Advance(1'000'000);
    }

private:
    int Below(int count) override { return static_cast<int>(random_() % static_cast<unsigned>(count)); }

    std::vector<UIElement*> Targets() override
    {
        std::vector<UIElement*> targets = RandomUser::Targets();
        std::erase_if(targets, [](UIElement* each) { return !each->HasFlag(element_flag::takes_presses); });
        return targets;
    }

    std::mt19937 random_;
};

class RandomHand : public testing::TestWithParam<unsigned> { };

}

TEST_P(RandomHand, CanUndoAllThatItDid)
{
    const bool is_large = GetParam() % 2 != 0;
    TestPage page(is_large ? 1000 : 500, is_large ? 600 : 300);
    page.Drop(GetParam() % 4 < 2 ? make_melody() : make_chord_pattern());
    page.Open();
    const std::string notes = page.Notes();
    const std::string chords = page.Chords();

    Hand hand(page, GetParam());
    for (int act = 0; act < 50; act++)
        hand.Act();
    const int steps = page.CountUndos();
    if (steps == UndoHistory::depth - 1)
        return; // the oldest ones are forgotten
    page.context->SelectNotes({}, Selecting::replace);
    EXPECT_EQ(page.Notes(), notes);
    EXPECT_EQ(page.Chords(), chords);
}

INSTANTIATE_TEST_SUITE_P(
    Seeds, RandomHand, testing::Range(1u, count_seeds(10) + 1), testing::PrintToStringParamName());
