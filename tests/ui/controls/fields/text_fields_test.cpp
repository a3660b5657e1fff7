#include "tests/ui/controls/fields/field_test.h"
#include "ui/controls/fields/compact_choice.h"
#include "ui/controls/fields/number_field.h"
#include "ui/controls/fields/signature_field.h"
#include "ui/controls/fields/tempo_field.h"

#include <climits>

namespace {

constexpr int shift = ModifierKey::shift;

class Choice : public FieldTest {
protected:
    Choice()
    {
        choice.AddValue("1/4", 40)->AddValue("1/8", 80)->AddValue("Quadruplets", 44)->BindValue(&grid);
    }

    short grid = 40;
    UIUniversalController2T<short>& choice = Add<UIUniversalController2T<short>>();
};

TEST_F(Choice, TheWheelStepsThroughTheEntriesAndIsSilentAtTheEnds)
{
    const struct {
        short from;
        bool reverse;
        float delta;
        short to;
    } cases[] = {{80, false, 1, 40}, {80, false, -1, 44}, {80, true, 1, 44}, {80, true, -1, 40},
        {40, false, 1, 40}, {44, false, -1, 44}, {7, false, -1, 80}, {7, false, 1, 7}};
    for (const auto& c : cases) {
        choice.reverse = c.reverse;
        choice.SetValue(c.from);
        test.Wheel(On(choice), c.delta);
        EXPECT_EQ(grid, c.to) << c.from << ' ' << c.delta;
        EXPECT_EQ(TakeLog(), c.to == c.from ? "" : "c");
    }
}

TEST_F(Choice, TwentyPixelsMakeAStepAndEveryMovementIsReported)
{
    const PPoint from = On(choice);
    test.Press(from, pointer_left, shift);
    EXPECT_EQ(test.desktop.cursor, CursorKind::resize_vertical);
    for (const auto& [down, label] :
        {std::pair{19.0f, "1/4"}, {20, "1/8"}, {39, "1/8"}, {200, "Quadruplets"}, {-90, "1/4"}}) {
        test.Move({from.x, from.y + down});
        EXPECT_EQ(choice.ShownText(), label) << down;
    }
    test.Release();
    EXPECT_EQ(TakeLog(), "(ccccc)");

    choice.reverse = true;
    DragUp(from, 30);
    EXPECT_EQ(grid, 80);
}

TEST_F(Choice, TheRightButtonOpensAMenuWhoseCheckedRowReportsToo)
{
    for (const char* label : {"1/8", "1/8"}) {
        test.Click(On(choice), pointer_right);
        EXPECT_EQ(test.MenuLabels(), (std::vector<std::string>{"1/4", "1/8", "Quadruplets"}));
        test.Choose(label);
        EXPECT_EQ(grid, 80);
        EXPECT_EQ(TakeLog(), "c");
    }
    test.Click(On(choice), pointer_right);
    test.Root().DeleteChildren();
    test.Settle();
    EXPECT_TRUE(test.Window().Layers().empty());
}

TEST_F(Choice, IsAsWideAsItsWidestLabelOrAsTheOneThatItShows)
{
    auto width = [this] { return test.Settle(), choice.frame.Width(); };
    const float widest = width();
    EXPECT_GT(widest, 2 * choice.GetTextRect().Width());

    choice.values.ItemAt(2)->label = "1/16";
    choice.UpdateDisplayText();
    EXPECT_LT(width(), widest);

    choice.values.ItemAt(2)->label = "Quadruplets";
    choice.size_to_label = true;
    choice.UpdateDisplayText();
    EXPECT_EQ(width(), choice.GetTextRect().Width());
    choice.SetValue(44);
    EXPECT_EQ(width(), widest);
}

TEST_F(Choice, WithoutALabelItCanStillBeWorked)
{
    choice.size_to_label = true;
    choice.SetValue(50);
    EXPECT_EQ(choice.ShownText(), "");
    test.Click(On(choice), pointer_right);
    EXPECT_EQ(choice.frame.Width(), PFontEngine::Instance().GetLineHeight());
    test.Choose("1/8");
    EXPECT_EQ(grid, 80);
}

TEST_F(Choice, BesideItsTextThePointerIsNotItsOwn)
{
    struct Scroller : UIElement {
        using UIElement::UIElement;
        void MouseWheel(const WheelEvent&) override { ++turns; }
        int turns = 0;
    };
    auto* page = test.Root().Add<Scroller>(LayoutKind::horizontal);
    page->AddChild(test.Root().RemoveChild(&choice));
    choice.AddFlags(element_flag::passes_wheel);
    test.Move(On(choice));
    EXPECT_TRUE(choice.IsHovered());

    const PPoint beside = {choice.frame.right - 2, choice.frame.top + 5};
    test.Wheel(beside, -1);
    EXPECT_FALSE(choice.IsHovered());
    DragUp(beside, -50);
    EXPECT_EQ(page->turns, 1);
    EXPECT_EQ(log, "");
}

class Tempo : public FieldTest {
protected:
    Tempo() { field.SetTempo(120.5f); }

    void Tap(int count, int64_t pause_us)
    {
        for (int tap = 0; tap < count; ++tap) {
            test.Advance(pause_us);
            test.Click(On(field), pointer_right);
        }
    }

    UITempoController2& field = Add<UITempoController2>();
};

TEST_F(Tempo, IsLimitedShownAndExplained)
{
    field.SetTempo(400);
    EXPECT_EQ(field.ShownText(), "360.00 BPM");
    field.SetTempo(5);
    EXPECT_EQ(field.ShownText(), "10.00 BPM");
    field.PrepareHelp({});
    EXPECT_TRUE(field.GetText().View().starts_with("[b]Tempo[/b] is 10.00 BPM.\n\nUse the mouse wheel"));
    EXPECT_EQ(log, "");
}

TEST_F(Tempo, TheWheelAndAPlainDragGiveWholeNumbers)
{
    DragUp(On(field), -3);
    EXPECT_EQ(field.tempo, 120.5f);
    EXPECT_EQ(TakeLog(), "()");
    DragUp(On(field), -4);
    EXPECT_EQ(field.tempo, 119);
    EXPECT_EQ(TakeLog(), "(c)");
    field.SetTempo(120.5f);
    test.Wheel(On(field), -1);
    EXPECT_EQ(field.tempo, 119);
    test.Wheel(On(field), 1);
    DragUp(On(field), 3);
    EXPECT_EQ(TakeLog(), "cc()");
    DragUp(On(field), 8);
    EXPECT_EQ(field.tempo, 122);
    DragUp(On(field), 8, shift);
    EXPECT_EQ(field.ShownText(), "122.40 BPM");
    test.Wheel(On(field), 1);
    EXPECT_EQ(field.tempo, 123);
    EXPECT_EQ(TakeLog(), "(c)(c)c");
}

TEST_F(Tempo, IsTappedFromTheFifthBeatOn)
{
    Tap(4, 600'000);
    EXPECT_EQ(TakeLog(), "");
    Tap(1, 600'000);
    EXPECT_EQ(field.tempo, 100);
    Tap(1, 100'000);
    EXPECT_FLOAT_EQ(field.tempo, 60 / 0.475f);
    EXPECT_EQ(TakeLog(), "cc");

    Tap(1, 3'000'001);
    Tap(5, 0);
    EXPECT_EQ(TakeLog(), "");
}

TEST_F(Tempo, IsTypedWithoutItsUnitAndSurvivesBeingOpened)
{
    field.SetTempo(133.333f);
    OpenEntry(field);
    EXPECT_EQ(test.Window().GetEditedText(), "133.33");
    test.Key(NamedKey::enter);
    EXPECT_EQ(field.tempo, 133.333f);
    EXPECT_EQ(log, "c");
    Enter(field, "95.5");
    EXPECT_EQ(field.ShownText(), "95.50 BPM");
}

class Signature : public FieldTest {
protected:
    enum Half { numerator, denominator };

    PPoint Show(TimeSignature signature, Half half)
    {
        field.SetSignature(signature);
        const PPoint start = On(field);
        return half == numerator ? start : PPoint{field.GetDenominatorRect().left + 2, start.y};
    }

    UISignatureController& field = Add<UISignatureController>();
};

TEST_F(Signature, TheWheelStepsTheHalfUnderThePointer)
{
    const struct {
        TimeSignature from;
        Half half;
        float delta;
        TimeSignature to;
    } cases[] = {{{7, 8}, numerator, 1, {8, 8}}, {{7, 8}, numerator, -1, {6, 8}},
        {{1, 4}, numerator, -1, {1, 4}}, {{16, 4}, numerator, 1, {16, 4}}, {{7, 8}, denominator, 1, {7, 16}},
        {{7, 8}, denominator, -1, {7, 4}}, {{3, 16}, denominator, 1, {3, 16}},
        {{3, 1}, denominator, -1, {3, 1}}, {{17, 4}, numerator, 1, {4, 4}},
        {{0, 0}, denominator, -1, {4, 4}}};
    for (const auto& c : cases) {
        test.Wheel(Show(c.from, c.half), c.delta);
        EXPECT_EQ(field.signature, c.to) << &c - cases;
        EXPECT_EQ(TakeLog(), c.to == c.from ? "" : "c");
    }
}

TEST_F(Signature, ADragAlwaysGivesAValidOneAndReportsItTwice)
{
    const struct {
        TimeSignature from;
        Half half;
        float up;
        int modifiers;
        TimeSignature to;
    } cases[] = {{{4, 8}, numerator, 20, 0, {7, 8}}, {{4, 8}, numerator, 20, shift, {5, 8}},
        {{4, 8}, numerator, 6, 0, {4, 8}}, {{4, 8}, numerator, 170, 0, {16, 8}},
        {{5, 8}, denominator, 10, 0, {5, 16}}, {{5, 8}, denominator, 10, shift, {5, 8}},
        {{5, 8}, denominator, -3, 0, {5, 8}}, {{5, 8}, denominator, -30, 0, {5, 1}},
        {{5, 3}, denominator, 10, 0, {5, 1}}, {{0, 0}, numerator, 1, 0, {1, 4}},
        {{0, 0}, denominator, 20, 0, {4, 2}}};
    for (const auto& c : cases) {
        DragUp(Show(c.from, c.half), c.up, c.modifiers);
        EXPECT_EQ(field.signature, c.to) << &c - cases;
        EXPECT_EQ(TakeLog(), c.to == c.from ? "()" : "(cc)");
    }
}

TEST_F(Signature, ShowsDashesForAnInvalidOneAndMakesRoomForALongOne)
{
    Show({17, 4}, numerator);
    EXPECT_EQ(field.ShownText(), "-");
    field.PrepareHelp({});
    EXPECT_TRUE(field.GetText().View().starts_with("[b]Signature[/b] is -/-\n\n"));
    Show({12, 16}, numerator);
    EXPECT_EQ(field.frame.right, field.GetDenominatorRect().right + field.GetDenominatorRect().Width());
    EXPECT_EQ(log, "");
    field.SetSignature({12, 16}, UISignatureController::Report::yes);
    EXPECT_EQ(log, "c");
}

class Number : public FieldTest {
protected:
    UIGenericValueController& field = Add<UIGenericValueController>(64, "%d Beat");
};

TEST_F(Number, ShowsItsUnitInThePluralAndReportsEveryValueThatIsSet)
{
    field.minimum = -2;
    for (const auto& [value, text] : {std::pair{70, "64 Beats"}, {1, "1 Beat"}, {0, "0 Beats"},
             {-1, "-1 Beat"}, {-5, "-2 Beats"}, {-5, "-2 Beats"}}) {
        field.SetValue(value);
        EXPECT_EQ(field.ShownText(), text);
    }
    EXPECT_EQ(log, "cccccc");

    auto& other = Add<UIGenericValueController>(9, "%i x %s%n");
    other.SetValue(2);
    EXPECT_EQ(other.ShownText(), "2 x %s%n");
}

TEST_F(Number, IsDraggedWheeledAndTyped)
{
    field.value = 4;
    DragUp(On(field), 10, shift);
    EXPECT_EQ(TakeLog(), "()");
    DragUp(On(field), 10);
    EXPECT_EQ(field.value, 6);
    EXPECT_EQ(TakeLog(), "(cc)");

    field.step = 4;
    test.Wheel(On(field), -1);
    EXPECT_EQ(TakeLog(), "c");
    OpenEntry(field);
    EXPECT_EQ(test.Window().GetEditedText(), "2");
    test.Key(NamedKey::escape);
    Enter(field, "7.9");
    EXPECT_EQ(field.value, 7);
    EXPECT_EQ(TakeLog(), "cc");

    field.maximum = field.value = INT_MAX;
    test.Wheel(On(field), 1);
    EXPECT_EQ(field.value, INT_MAX);
}

} // namespace
