#include "views/groove/timing_editor.h"

#include "framework/library/generic_presets.h"
#include "tests/views/interruptions.h"
#include "tests/views/popup_test.h"
#include "ui/desktop/input/keyboard.h"
#include "ui/widgets/texts/text_control.h"
#include "ui/widgets/texts/url_string.h"
#include "ui/widgets/widget_helpers.h"

namespace {

// A bar of 512 pixels from x = 40: in 4/4 a pixel is two ticks.
class ThreadsTimingEditor : public PopupTest {
protected:
    ThreadsTimingEditor() { Load(1024, "60@0+100 62@256+100 64@512+100 65@768+100"); }

    PPoint Handle(int beat) const { return middle_of(editor->HandleArea(beat)); }

    std::vector<int> Beats() const
    {
        const BeatTiming groove = State()->groove;
        return {groove.positions.begin() + 1, groove.positions.begin() + State()->signature.numerator};
    }

    void SetBeats(std::vector<int> beats)
    {
        BeatTiming groove = State()->groove;
        std::ranges::copy(beats, groove.positions.begin() + 1);
        context->ApplyTimingChange(groove);
        editor->SetState(State());
    }

    PString HelpAt(PPoint at)
    {
        editor->PrepareHelp(at);
        return editor->GetText();
    }

    UITimingEditor* editor = Place<UITimingEditor>({40, 20}, 512, *context);
};

TEST_F(ThreadsTimingEditor, ADragIsSeenAndHeardAtOnceAndOneUndoTakesItBack)
{
    const PPoint grip = moved(Handle(1), 3);
    test.Press(grip);
    test.Move(moved(grip, 5));
    test.Move(moved(grip, 20));
    EXPECT_EQ(Beats(), (std::vector{296, 512, 768}));
    EXPECT_EQ(State()->notes->events[1].start, 296);
    EXPECT_EQ(test.Pixel(40 + 148, 21), theme_color(UIColor::selection_active));
    EXPECT_EQ(test.desktop.cursor, CursorKind::resize_horizontal);
    test.Release();
    EXPECT_EQ(test.desktop.cursor, CursorKind::arrow);
    EXPECT_EQ(CountUndos(), 1);
    EXPECT_EQ(Notes(), "60@0+100 62@256+100 64@512+100 65@768+100");
}

TEST_F(ThreadsTimingEditor, NoHandleStaysLitWhenThePointerHasLeftBeforeTheDragIsHandled)
{
    const PRect all = test.Window().GetPixelBounds();
    const std::vector<uint32_t> at_rest = test.Pixels(all);
    const PPoint grip = Handle(1);
    test.Together([&] {
        test.Click(grip);
        test.Leave();
    });
    EXPECT_TRUE(test.Pixels(all) == at_rest);
}

TEST_F(ThreadsTimingEditor, ABeatStopsAtItsNeighboursAndReturnsToTheTickOfThePress)
{
    SetBeats({301, 513, 700});
    const PPoint grip = moved(Handle(2), -4);
    test.Press(grip);
    for (auto [distance, tick] : {std::pair{-108.f, 301}, {-900, 301}, {900, 700}, {0, 513}}) {
        test.Move(moved(grip, distance));
        EXPECT_EQ(Beats()[1], tick) << distance;
    }
    test.Release();

    CountUndos();
    test.Drag(Handle(1), {Handle(1).x, 300});
    test.Drag({100, 30}, {200, 30});
    EXPECT_FALSE(State()->can_undo) << "no beat was moved";
}

TEST_F(ThreadsTimingEditor, AResetTakesAlongTheNeighboursThatItWouldPass)
{
    struct Case {
        std::vector<int> before;
        int beat;
        std::vector<int> after;
    };
    const Case cases[] = {
        {{300, 600, 800}, 2, {300, 512, 800}},
        {{20, 60, 100}, 1, {256, 512, 768}},
        {{20, 60, 600}, 1, {256, 512, 600}},
        {{800, 850, 900}, 3, {256, 512, 768}},
    };
    for (const Case& each : cases) {
        for (auto [button, keys] : {std::pair{pointer_right, 0}, {pointer_left, ModifierKey::ctrl}}) {
            SetBeats(each.before);
            test.Click(Handle(each.beat), button, keys);
            EXPECT_EQ(Beats(), each.after);
            context->Undo();
            EXPECT_EQ(Beats(), each.before);
        }
    }
}

TEST_F(ThreadsTimingEditor, WhatInterruptsADragEndsItWhileTheHostPlays)
{
    auto drag_through = [&](const std::function<void()>& interrupt) {
        context->SetTimeSignature({4, 4});
        SetBeats({256, 512, 768});
        const PPoint grip = Handle(3);
        test.Press(grip);
        test.Move(moved(grip, 10));
        ASSERT_EQ(Beats()[2], 788);
        interrupt();
        test.Settle();
        const std::string state = StateBytes();
        if (window.IsHidden())
            test.Reopen();
        test.Move(moved(grip, 30));
        EXPECT_EQ(window.GetCursor(), CursorKind::arrow);
        test.Release();
        EXPECT_EQ(StateBytes(), state);
        EXPECT_FALSE(test.IsWaiting());
    };
    Interrupter interrupter(*this, test);
    drag_through([&] { context->SetTimeSignature({2, 4}); });
    for (const Interruption interruption : all_interruptions) {
        SCOPED_TRACE(static_cast<int>(interruption));
        drag_through([&] { interrupter.Interrupt(interruption); });
    }
}

TEST_F(ThreadsTimingEditor, ItsPresetsOutlastOtherStatesButNotTheWindowOrTheEditor)
{
    Interrupter interrupter(*this, test);
    for (const Interruption interruption : all_interruptions) {
        SetBeats({300, 512, 768});
        if (window.Layers().empty())
            test.Click(middle_of(editor->PresetButtonArea()));
        interrupter.Interrupt(interruption);
        if (window.IsHidden())
            test.Reopen();
        const bool is_other_state =
            interruption == Interruption::undo || interruption == Interruption::host_state;
        EXPECT_EQ(window.Layers().size(), is_other_state ? 1u : 0u) << static_cast<int>(interruption);
    }
}

TEST_F(ThreadsTimingEditor, ItsHelpTellsTheOffsetAtThePresentTempo)
{
    SetBeats({272, 512, 704});
    EXPECT_EQ(HelpAt(Handle(1)), "Position 1/4: 16/1024th (+31 ms) later");
    EXPECT_EQ(HelpAt(Handle(2)), "Position 2/4: exactly on grid");
    context->SetHostTempo(60);
    EXPECT_EQ(HelpAt(Handle(3)), "Position 3/4: 64/1024th (+250 ms) earlier");
    EXPECT_EQ(HelpAt(middle_of(editor->PresetButtonArea())), "Click to save and load timing presets.\n");
    EXPECT_TRUE(HelpAt({60, 30}).StartsWith("Drag the beats to change timing."));
}

TEST_F(ThreadsTimingEditor, HasARowForEachBeatInEverySignatureAndAtAnyWidth)
{
    for (auto [signature, height] :
        {std::pair{TimeSignature{1, 1}, 19.f}, {{6, 8}, 6 * 16}, {{16, 16}, 16 * 12}}) {
        context->SetTimeSignature(signature);
        editor->SetState(State());
        editor->UpdatePreferredSize();
        EXPECT_EQ(editor->limits.min_height, height);
        EXPECT_EQ(editor->limits.max_height, height);
        for (float width : {0.f, 3.f, 480.f}) {
            editor->ResizeTo(width, height, Redraw::yes);
            test.Drag({41, 22}, {90, 22});
            window.DismissTopLayer();
        }
    }
    EXPECT_EQ(Handle(1), (PPoint{40 + 30, 20 + 14 * 12 + 6}));
}

TEST_F(ThreadsTimingEditor, SavesAndLoadsPresetsAndADamagedOneChangesNothing)
{
    SetBeats({300, 512, 800});
    test.Click(middle_of(editor->PresetButtonArea()));
    All<UITextControl>().at(0)->SetText("Swing");
    ClickButton("Save as");
    EXPECT_TRUE(window.Layers().empty());

    PBuffer damaged;
    damaged.WriteUInt32(fourcc("Tmng"));
    context->TimingPresets().SavePreset({}, "Torn", damaged);
    SetBeats({200, 400, 600});
    test.Click(middle_of(editor->PresetButtonArea()));
    test.Click(middle_of(All<UIURLString>().at(1)->frame));
    EXPECT_EQ(views.Take(), "[error] Saved timing preset could not be loaded.");
    EXPECT_EQ(Beats(), (std::vector{200, 400, 600}));
    test.Click(middle_of(All<UIURLString>().at(0)->frame));
    EXPECT_EQ(Handle(1).x, 40 + 150);

    All<UITextControl>().at(0)->SetText("");
    ClickButton("Save as");
    EXPECT_FALSE(context->TimingPresets().GetPresetsOfGroup({}).at(0).name.IsEmpty());

    test.Click(middle_of(editor->PresetButtonArea()));
    test.Root().Hide();
    EXPECT_TRUE(window.Layers().empty());
}

}
