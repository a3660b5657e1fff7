#include "ui/desktop/input/key_input.h"

#include <SDL_keycode.h>
#include <gtest/gtest.h>
#include <string>
#include <vector>

namespace {

class Target : public KeyTarget {
public:
    bool UseKey(const KeyEvent& event) override
    {
        lines.push_back(std::to_string(event.key) + " '" + event.text.CStr() + "'");
        return uses_keys;
    }
    void PassKeyOn(const RawKey& key, KeyStroke stroke) override
    {
        lines.push_back((stroke == KeyStroke::press ? "host +" : "host -") + std::to_string(key.code));
    }

    bool uses_keys = true;
    std::vector<std::string> lines;
};

using Lines = std::vector<std::string>;

class KeyInputTest : public testing::Test {
protected:
    std::shared_ptr<Target> target = std::make_shared<Target>();
    KeyInput input;
};

}

TEST_F(KeyInputTest, WaitsForTheTextOfAKey)
{
    input.Press(target, {.code = 38}, 1000);
    input.Name(SDLK_a);
    input.EndPoll(9000);
    EXPECT_TRUE(target->lines.empty());
    input.Type("a");
    EXPECT_EQ(target->lines, Lines({"65 'a'"}));
}

TEST_F(KeyInputTest, SendsAKeyWithoutTextWhenItWaitedOrAnotherFollows)
{
    input.Press(target, {.code = 38}, 1000);
    input.Name(SDLK_a);
    EXPECT_EQ(input.DueTime(), 11'000);
    input.EndPoll(11'001);
    EXPECT_EQ(target->lines, Lines({"65 ''"}));

    input.Press(target, {.code = 38}, 20'000);
    input.Name(SDLK_a);
    input.Press(target, {.code = 39}, 20'001);
    input.Name(SDLK_s);
    input.Type("s");
    input.Press(target, {.code = 71}, 20'002);
    input.Name(SDLK_F5); // never makes a text
    EXPECT_EQ(target->lines, Lines({"65 ''", "65 ''", "83 's'", "4101 ''"}));
    EXPECT_EQ(input.DueTime(), INT64_MAX);
}

TEST_F(KeyInputTest, TakesTextsThatAnInputMethodMade)
{
    input.Type("lost"); // nobody had a key yet
    input.Press(target, {.code = 38}, 0);
    input.Name(SDLK_a);
    input.Type("a");
    input.Name(SDLK_e);
    input.Type("\u00ea");
    EXPECT_EQ(target->lines, Lines({"65 'a'", "0 '\u00ea'"}));
}

TEST_F(KeyInputTest, GivesTheHostWhatIsNotUsed)
{
    target->uses_keys = false;
    input.Press(target, {.code = 65}, 0);
    input.Name(SDLK_SPACE);
    input.Release(*target, {.code = 65}); // before its text
    EXPECT_TRUE(target->lines.empty());
    input.Type(" ");
    input.Press(target, {.code = 50}, 0);
    input.Name(SDLK_LSHIFT);
    input.Release(*target, {.code = 50});
    EXPECT_EQ(target->lines, Lines({"32 ' '", "host +65", "host -65", "host +50", "host -50"}));

    // What the host itself has passed on, and keys that are used.
    target->lines.clear();
    input.Press(target, {.code = 65, .was_passed_on = true}, 0);
    input.Name(SDLK_SPACE);
    input.Type(" ");
    input.Release(*target, {.code = 65, .was_passed_on = true});
    target->uses_keys = true;
    input.Press(target, {.code = 65}, 0);
    input.Name(SDLK_SPACE);
    input.Type(" ");
    input.Release(*target, {.code = 65});
    EXPECT_EQ(target->lines, Lines({"32 ' '", "32 ' '"}));
}
