#include "phrase/notes/basic_notes.h"

#include "framework/buffer.h"
#include "framework/fourcc.h"
#include "phrase/notes/note_event.h"
#include "tests/phrase/damage.h"

#include <gtest/gtest.h>

#include <random>

namespace {

struct Span {
    int start;
    int length;

    bool operator==(const Span&) const = default;
    friend void PrintTo(const Span& span, std::ostream* out) { *out << span.start << "+" << span.length; }
};

using Spans = std::vector<Span>;

NoteList make_list(int length, const Spans& spans)
{
    NoteList list;
    list.length = length;
    for (const Span& span : spans)
        list.notes.Add({.start = span.start, .length = span.length, .note = 60, .velocity = 0.5f});
    return list;
}

Spans spans(const NoteList& list)
{
    Spans result;
    for (const BasicNote& note : list.notes)
        result.push_back({note.start, note.length});
    return result;
}

}

TEST(BasicNotes, EditsEveryNote)
{
    NoteList list = make_list(1024, {{50, 80}, {50, 40}, {1100, 10}, {1124, 10}, {1125, 10}});
    list.ShiftStarts(-100);
    EXPECT_EQ(spans(list), (Spans{{0, 30}, {-50, -1}, {1000, 10}, {1024, 10}, {1025, -1}}));

    list = make_list(1024, {{0, 100}, {100, 300}, {100, 10}});
    list.Reverse();
    EXPECT_EQ(spans(list), (Spans{{624, 300}, {914, 10}, {924, 100}}));
    list.MakeLegato();
    EXPECT_EQ(spans(list), (Spans{{624, 290}, {914, 10}, {924, 100}}));
    list.LimitLengths(50);
    EXPECT_EQ(spans(list), (Spans{{624, 50}, {914, 10}, {924, 50}}));
}

TEST(BasicNotes, LeavesMarkedPitchesMarked)
{
    NoteList list = make_list(1024, {{0, 1}, {1, 1}, {2, 1}});
    list.notes[0].note = -1000;
    list.notes[1].note = 4;
    list.notes[2].note = 7;
    list.Transpose(2);
    list.ScaleIntervals(-0.5f);
    EXPECT_EQ(list.notes[0].note, -1000);
    EXPECT_EQ(list.notes[1].note, 6);
    EXPECT_EQ(list.notes[2].note, 5) << "6 - 1.5, halves go up";
}

TEST(BasicNotes, RepeatsUntilThereAreEnough)
{
    NoteList list = make_list(1024, {{0, 128}, {256, 128}});
    EXPECT_EQ(list.RepeatUntilCount(5, 0), 512);
    EXPECT_EQ(spans(list), (Spans{{0, 128}, {256, 128}, {512, 128}, {768, 128}, {1024, 128}}));
    NoteList empty;
    empty.RepeatUntilCount(5, 0);
    EXPECT_TRUE(empty.notes.IsEmpty());
}

TEST(BasicNotes, InsertsAndRemovesTime)
{
    const Spans notes = {{0, 256}, {128, 512}, {256, 64}, {300, 100}, {1000, 24}};
    struct {
        const char* what;
        void (*edit)(NoteList& list);
        Spans expected;
    } cases[] = {
        {"at or after", [](NoteList& list) { list.InsertTime(256, 64, {.move_notes_at_position = true}); },
            {{0, 320}, {128, 576}, {320, 64}, {364, 100}}},
        {"after", [](NoteList& list) { list.InsertTime(256, 64); },
            {{0, 256}, {128, 576}, {256, 128}, {364, 100}}},
        {"lengths kept",
            [](NoteList& list) {
                list.InsertTime(256, 700, {.move_notes_at_position = true, .keep_lengths = true});
            },
            {{0, 256}, {128, 512}, {956, 64}, {1000, 24}}},
        {"deleted", [](NoteList& list) { list.DeleteTime(200, 100, Tails::remove); },
            {{0, 200}, {128, 412}, {200, 100}, {900, 24}}},
        {"deleted but tails", [](NoteList& list) { list.DeleteTime(200, 100, Tails::keep); },
            {{0, 200}, {128, 412}, {200, 20}, {200, 100}, {900, 24}}},
        {"cleared", [](NoteList& list) { list.ClearRange(200, 100, Tails::remove); },
            {{0, 200}, {128, 72}, {300, 100}, {1000, 24}}},
        {"cleared but tails", [](NoteList& list) { list.ClearRange(200, 100, Tails::keep); },
            {{0, 200}, {128, 72}, {300, 20}, {300, 100}, {1000, 24}, {300, 340}}},
        {"nothing cleared", [](NoteList& list) { list.ClearRange(200, 0, Tails::keep); }, notes},
        {"split", [](NoteList& list) { list.SplitAt(256); },
            {{0, 256}, {128, 128}, {256, 64}, {256, 384}, {300, 100}, {1000, 24}}},
    };
    for (const auto& c : cases) {
        NoteList list = make_list(1024, notes);
        c.edit(list);
        EXPECT_EQ(spans(list), c.expected) << c.what;
    }
}

TEST(BasicNotes, MovesOnsets)
{
    struct {
        const char* what;
        Spans notes;
        void (*edit)(NoteList& list);
        Spans expected;
    } cases[] = {
        {"a boundary", {{0, 256}, {256, 256}}, [](NoteList& list) { list.MoveBoundary(256, 64); },
            {{0, 320}, {320, 192}}},
        {"a short note keeps its length", {{0, 256}, {256, 64}},
            [](NoteList& list) { list.MoveBoundary(256, 64); }, {{0, 320}, {320, 64}}},
        {"up to the next one", {{256, 64}, {340, 64}}, [](NoteList& list) { list.MoveBoundary(256, 64); },
            {{320, 20}, {340, 64}}},
        {"not out of the list", {{0, 900}, {900, 100}}, [](NoteList& list) { list.MoveBoundary(900, 256); },
            {{0, 1008}, {1008, 16}}},
        {"what is near", {{0, 250}, {246, 100}, {270, 100}},
            [](NoteList& list) { list.AnticipateOnset(256, -64); }, {{0, 186}, {182, 164}, {206, 164}}},
        {"short neighbours stay", {{224, 30}, {0, 256}, {240, 10}, {290, 10}},
            [](NoteList& list) { list.AnticipateOnset(290, -128); },
            {{224, 16}, {0, 128}, {240, 10}, {162, 138}}},
        {"these notes", {{0, 200}, {250, 100}, {256, 100}, {260, 300}},
            [](NoteList& list) {
                list.DelayOnset(250, 32, {1, 2});
            },
            {{0, 232}, {282, 68}, {288, 68}, {260, 300}}},
    };
    for (const auto& c : cases) {
        NoteList list = make_list(1024, c.notes);
        c.edit(list);
        EXPECT_EQ(spans(list), c.expected) << c.what;
    }
}

TEST(BasicNotes, LosesNoneWhenOnsetsMove)
{
    std::mt19937 random(3);
    for (int i = 0; i < 3000; i++) {
        Spans notes;
        for (int start = 0; start < 1024; start += static_cast<int>(random() % 300))
            notes.push_back({start, static_cast<int>(random() % 200)});
        NoteList list = make_list(1024, notes);
        int position = notes[random() % notes.size()].start;
        int amount = static_cast<int>(random() % 600) - 300;
        if (i % 2)
            list.MoveBoundary(position, amount);
        else
            list.AnticipateOnset(position, amount);
        ASSERT_EQ(list.notes.Count(), static_cast<int>(notes.size())) << position << " by " << amount;
    }
}

TEST(BasicNotes, FindsOnsets)
{
    NoteList list = make_list(1024, {{128, 10}, {0, 10}, {0, 20}, {200, 5}});
    TArray<NoteList::Onset> onsets = list.GetOnsets();
    ASSERT_EQ(onsets.Count(), 3);
    EXPECT_EQ(onsets[0].duration, 128);
    EXPECT_EQ(onsets[1].start, 128);
    EXPECT_EQ(onsets[1].first, 2);
    EXPECT_EQ(onsets[1].end, 3);
    EXPECT_EQ(onsets[2].duration, 824);

    list.notes[0].note = -1000;
    EXPECT_EQ(list.GetOnsetsWithGap(100).Count(), 2);
    list.notes[1].note = -1000;
    EXPECT_EQ(list.GetOnsetsWithGap(100).Count(), 1);
}

TEST(BasicNotes, GroupsWhatBeginsTogether)
{
    NoteList list = make_list(1024, {{40, 10}, {0, 100}, {20, 10}, {600, 10}});
    list.notes[1].marks = BasicNote::locked;
    TArray<NoteList::event_info> groups = list.GroupSimultaneousNotes(32, 0, LockedGroups::include);
    ASSERT_EQ(groups.Count(), 3);
    EXPECT_EQ(groups[0].note_indices, (TArray<int>{0, 1}));
    EXPECT_EQ(groups[0].gap, 40);
    EXPECT_EQ(groups[0].max_start, 20);
    EXPECT_EQ(groups[0].max_end, 100);
    EXPECT_EQ(groups[0].mean_velocity, 0.5f);
    EXPECT_TRUE(groups[0].is_first);
    EXPECT_TRUE(groups[2].is_last);
    EXPECT_EQ(groups[2].gap, 424);

    groups = list.GroupSimultaneousNotes(32, 500, LockedGroups::skip);
    EXPECT_EQ(groups.Count(), 1);
    EXPECT_EQ(groups[0].previous_gap, 40) << "of a group that was left out";
    groups = list.GroupSimultaneousNotes(32, 0, LockedGroups::skip);
    EXPECT_TRUE(groups[0].previous_has_locked);
}

TEST(BasicNotes, LooksForAPitchInAGroup)
{
    TArray<PhraseNoteEvent> events(3);
    events[1].pitch_index = 2;
    events[2].pitch_index = 2;
    events[2].octave_offset = 1;
    NoteList::event_info group;
    group.note_indices = {0, 1};
    EXPECT_FALSE(NoteList::PitchAbsentFromGroup(events, group, 1));
    EXPECT_TRUE(NoteList::PitchAbsentFromGroup(events, group, 2));
}

TEST(BasicNotes, ComesBackEqual)
{
    NoteList list = make_list(1024, {{0, 10}, {20, 30}});
    list.notes[1].octave_offset = -1;
    PBuffer buffer;
    list.Write(buffer);
    buffer.SetPosition(0);
    NoteList read;
    ASSERT_EQ(read.Read(buffer), 0);
    EXPECT_EQ(read, list);

    read_damaged(buffer, [](PBuffer& source) {
        NoteList damaged = make_list(5, {});
        if (damaged.Read(source) == -1)
            EXPECT_EQ(damaged.length, 5);
        else
            EXPECT_LE(damaged.notes.Count(), 3);
    });
}

TEST(BasicNotes, ReadsTheFirstVersion)
{
    PBuffer buffer;
    buffer.WriteUInt32(fourcc("NLst"));
    for (int value : {1, 512, 2, 0, 10, 60, 0, 7, 1, 256, 20, 62, 0, 8, 2})
        buffer.WriteInt32(value);
    buffer.SetPosition(0);
    NoteList list;
    ASSERT_EQ(list.Read(buffer), 0);
    EXPECT_EQ(spans(list), (Spans{{0, 10}, {256, 20}}));
    EXPECT_EQ(list.notes[1].index, 8);
}
