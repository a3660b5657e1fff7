#include "phrase/notes/note_list.h"

#include "framework/random.h"
#include "tests/phrase/phrase_text.h"

#include <gtest/gtest.h>

TEST(NoteListGroups, GroupsWhatBeginsTogether)
{
    PhraseNoteList list = read_phrase(1024, "C4:100+9 E4:115+9 G4:116+9 C4:512+9");
    TArray<PhraseNoteList::note_start> groups = list.GroupByStart();
    ASSERT_EQ(groups.Count(), 3);
    EXPECT_EQ(groups[0].events, (TArray<int>{0, 1}));
    EXPECT_EQ(groups[0].duration, 16);
    EXPECT_EQ(groups[1].start, 116);
    EXPECT_EQ(groups[2].duration, 512);
}

TEST(NoteListGroups, TellsNotesFromRests)
{
    struct {
        Rests mode;
        TArray<int> rests, durations;
    } cases[] = {
        {Rests::paired, {100}, {156, 256, 512}},
        {Rests::separate, {100, 106, 412}, {50, 256, 100}},
    };
    for (const auto& c : cases) {
        PhraseNoteList list = read_phrase(1024, "C4:100+20 E4:110+40! G4:256+245 C4:512+100");
        list.events[0].level = 127;
        list.events[1].level = strong_accent;
        TArray<int> rests;
        auto groups = list.BuildNotesAndRestsInfo(c.mode, 24, rests);
        EXPECT_EQ(rests, c.rests);
        ASSERT_EQ(groups.Count(), 3);
        for (int i = 0; i < 3; i++)
            EXPECT_EQ(groups[i].duration, c.durations[i]) << i;
        EXPECT_EQ(groups[0].events, (TArray<int>{0, 1}));
        EXPECT_EQ(groups[0].latest_start, 110);
        EXPECT_EQ(groups[0].latest_end, 150);
        EXPECT_TRUE(groups[0].first && groups[0].locked && groups[2].last && groups[1].previous_locked);
        EXPECT_FALSE(groups[0].last || groups[2].first || groups[1].locked || groups[2].previous_locked);
        EXPECT_EQ(groups[1].previous_duration, 156);
        EXPECT_FLOAT_EQ(groups[0].level, (127 - 1) / 127.0f / 2);
    }
}

TEST(NoteListGroups, MovesGroupsOnTheGrid)
{
    PhraseNoteList phrase = read_phrase(1024, "C4:0+200 E4:10+200 D4:256+100 E4:512+256 F4:768+256");
    rnd_context random;
    bool has_changed = false;
    for (int run = 0; run < 200; run++) {
        rnd_context same = random;
        PhraseNoteList varied = phrase.Rerhythmize(1 + run % 5, &random);
        EXPECT_EQ(to_text(varied), to_text(phrase.Rerhythmize(1 + run % 5, &same)));
        EXPECT_EQ(varied.length, 1024);
        ASSERT_EQ(varied.events.Count(), 5);
        for (int i = 0; i < 5; i++) {
            const PhraseNoteEvent& event = varied.events[i];
            EXPECT_EQ(event.note, phrase.events[i].note);
            EXPECT_GT(event.length, 0);
            EXPECT_LE(event.End(), i < 4 && i != 0 ? varied.events[i + 1].start : 1024);
            if (i != 1) {
                EXPECT_EQ(event.start % 32, 0);
            }
        }
        has_changed |= to_text(varied) != to_text(phrase);
    }
    EXPECT_TRUE(has_changed);

    for (const char* text : {"", "C4:0+1024", "C4:2000+9"}) {
        PhraseNoteList list = read_phrase(1024, text);
        EXPECT_EQ(list.Rerhythmize(3, &random).events.Count(), list.events.Count());
        EXPECT_EQ(list.Rerhythmize(0, &random).length, 1024);
    }
}
