#pragma once

#include "framework/random.h"
#include "tests/editor/page/test_page.h"
#include "transforms/markov/markov_state.h"
#include "ui/desktop/input/keyboard.h"

#include <gtest/gtest.h>

// The main page, and a twin of its context that has no page: what a control does to the one, the call that it
// stands for must do to the other.
class PanelsTest : public testing::Test, public TestPage {
protected:
    using O = ContextOptions;
    using ContextCall = std::function<void(QuorvaneContext&)>;

    PanelsTest()
    {
        PFontEngine::Instance().SetTextSize(2, 1); // 14, as at the first start
        Open();
        DropOnBoth(make_melody());
    }

    // Both draw the same random numbers.
    void Compare(const std::function<void()>& on_page, const ContextCall& on_twin)
    {
        const rnd_context before = global_random_state();
        on_page();
        set_global_random_state(before);
        on_twin(twin);
        test.Advance(frame_us);

        PBuffer twins;
        twin.Serialize(twins);
        EXPECT_EQ(Notes(), notes_text(*twin.State()->notes));
        EXPECT_TRUE(State()->options == twin.State()->options);
        EXPECT_TRUE(StateBytes() == std::string(twins.Bytes().begin(), twins.Bytes().end()));
    }

    void OnBoth(const ContextCall& call)
    {
        Compare([&] { call(*context); }, call);
    }

    void DropOnBoth(const PhraseNoteList& notes)
    {
        OnBoth([&](QuorvaneContext& each) {
            each.LoadDroppedPhrase(notes, {4, 4});
            each.WithMarkov([](MarkovState& markov) { markov.random_state = {}; }); // else from the clock
        });
    }

    void LoadState(const std::string& bytes)
    {
        OnBoth([&](QuorvaneContext& each) {
            PBuffer stored(bytes.data(), static_cast<int>(bytes.size()));
            ASSERT_EQ(each.Unserialize(stored), 0);
        });
    }

    void Click(std::string_view name, int button = pointer_left, int modifiers = 0)
    {
        test.Click(At(name), button, modifiers);
        test.Advance(frame_us);
    }

    // The dice open theirs with the right button.
    void OpenPopup(std::string_view opener)
    {
        Click(opener, opener.starts_with("Algo") ? pointer_right : pointer_left);
    }

    void ChooseFromMenu(std::string_view name, std::string_view label, int button = pointer_right)
    {
        Click(name, button);
        test.Choose(label);
        test.Settle();
    }

    void TypeInto(std::string_view name, std::string_view text)
    {
        const PRect frame = Find(name).frame;
        test.DoubleClick({frame.left + 6, middle_of(frame).y});
        test.Type(text);
        test.Key(NamedKey::enter);
    }

    bool IsShown(std::string_view name)
    {
        test.Settle();
        return find_shown(*test.Window().Root(), name) != nullptr;
    }

    static constexpr int64_t frame_us = 20'000;

    PlayingHost twins_host;
    QuorvaneContext twin{&root, twins_host.manager};
};
