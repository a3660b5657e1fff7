#include "phrase/notes/note_list.h"

#include "framework/random.h"
#include "music/scales/scale.h"
#include "tests/phrase/phrase_text.h"

#include <gtest/gtest.h>

TEST(NoteListReshape, FitsThePhraseToALength)
{
    const PhraseEdit cases[] = {
        {"repeated", [](PhraseNoteList& list) { list.RepeatOrTruncate(1024, 2560); }, "C4:0+768 D4:768+256",
            "C4:0+768 D4:768+256 C4:1024+768 D4:1792+256 C4:2048+512"},
        {"cut", [](PhraseNoteList& list) { list.RepeatOrTruncate(2048, 1024); },
            "C4:0+9 D4:896+256 E4:1024+9", "C4:0+9 D4:896+128"},
        {"as long as before", [](PhraseNoteList& list) { list.RepeatOrTruncate(1024, 1024); }, "C4:0+2000",
            "C4:0+2000"},
        {"without a length", [](PhraseNoteList& list) { list.RepeatOrTruncate(0, 1024); }, "C4:0+9",
            "C4:0+9"},
        {"stretched", [](PhraseNoteList& list) { list.ScaleTimes(1024, 1536); }, "C4:100+51 D4:512+1",
            "C4:150+76 D4:768+1"},
        {"stretched from nothing", [](PhraseNoteList& list) { list.ScaleTimes(0, 1536); }, "C4:100+51",
            "C4:100+51"},
        {"rotated", [](PhraseNoteList& list) { list.RotateBy(300, 1024, 256); }, "C4:0+9 D4:900+9",
            "D4:132+9 C4:256+9"},
        {"rotated to the left", [](PhraseNoteList& list) { list.RotateBy(-5000, 1024, 1); },
            "C4:0+9 D4:900+9", "C4:120+9 D4:1020+9"},
        {"rotated by less than the grid", [](PhraseNoteList& list) { list.RotateBy(40, 1024, 85); },
            "C4:1030+9", "C4:1030+9"},
        {"rotated without a length", [](PhraseNoteList& list) { list.RotateBy(300, 0, 256); }, "C4:0+9",
            "C4:0+9"},
    };
    for (const PhraseEdit& c : cases)
        EXPECT_EQ(to_text(apply_edit(c, 1024)), c.after) << c.name;
}

TEST(NoteListReshape, MirrorsTimes)
{
    auto mirror_all = [](PhraseNoteList& list) { list.MirrorTimes(Affect::all); };
    auto mirror_selected = [](PhraseNoteList& list) { list.MirrorTimes(Affect::selected); };
    const PhraseEdit cases[] = {
        {"the phrase", mirror_all, "C4:0+256 D4:256+128", "D4:640+128 C4:768+256"},
        {"around a locked note", mirror_all, "C4:0+256 D4:256+128!", "D4:256+128! C4:768+256"},
        {"the selection", mirror_selected, "C4:0+256 D4:256+256* E4:512+128*! F4:600+100*",
            "C4:0+256 F4:256+100* D4:444+256* E4:512+128!*"},
        {"nothing selected", mirror_selected, "C4:0+256", "C4:0+256"},
    };
    for (const PhraseEdit& c : cases)
        EXPECT_EQ(to_text(apply_edit(c, 1024)), c.after) << c.name;
}

TEST(NoteListReshape, LeavesOneNoteAtATime)
{
    const PhraseEdit cases[] = {
        {"the highest", [](PhraseNoteList& list) { list.MakeMonophonic(Keep::highest, -1, nullptr); },
            "C3:0+1024 C4:512+9 G4:512+5000 E4:512+9 C4:600+9", "C3:0+512 G4:512+88 C4:600+9"},
        {"the lowest", [](PhraseNoteList& list) { list.MakeMonophonic(Keep::lowest, -1, nullptr); },
            "E4:0+9 C4:0+1024 G4:0+9 E4:256+9", "C4:0+256 E4:256+9"},
        {"up to a cut", [](PhraseNoteList& list) { list.MakeMonophonic(Keep::lowest, 300, nullptr); },
            "C4:0+1024 E4:256+256 G4:300+9", "C4:0+256 E4:256+44"},
        {"cut at the start", [](PhraseNoteList& list) { list.MakeMonophonic(Keep::lowest, 0, nullptr); },
            "C4:0+1024", ""},
    };
    for (const PhraseEdit& c : cases)
        EXPECT_EQ(to_text(apply_edit(c, 1024)), c.after) << c.name;
}

TEST(NoteListReshape, ComparesUnresolvedNotes)
{
    struct Note {
        uint32_t flags;
        int index;
        int octave = 0;
        int note = unplaceable_note;
    };
    struct {
        const char* name;
        std::vector<Note> notes;
        int lowest, highest;
    } cases[] = {
        {"chord tones", {{note_chord_tone, 2}, {note_chord_tone, 0}, {note_chord_tone, 1, 1}}, 1, 2},
        {"another kind", {{note_chord_tone, 2}, {note_scale_degree, 0}, {note_scale_degree, 4}}, 0, 0},
        {"basses", {{note_bass, 0}, {note_bass, 0}}, 1, 1},
        {"absolute notes", {{note_absolute, 60}, {note_absolute, 64}, {note_absolute, 50}}, 2, 1},
        {"valid notes first", {{note_chord_tone, 0}, {note_chord_tone, 1, 0, 70}, {note_chord_tone, 2}}, 1,
            1},
    };
    for (const auto& c : cases) {
        for (Keep keep : {Keep::lowest, Keep::highest}) {
            PhraseNoteList list;
            for (const Note& note : c.notes) {
                PhraseNoteEvent& event = list.events.Add({0, list.events.Count()});
                event.SetPitch(note.flags, note.index);
                event.octave_offset = static_cast<int8_t>(note.octave);
                event.note = static_cast<int16_t>(note.note);
            }
            list.MakeMonophonic(keep, -1, nullptr);
            ASSERT_EQ(list.events.Count(), 1);
            EXPECT_EQ(list.events[0].length, keep == Keep::lowest ? c.lowest : c.highest) << c.name;
        }
    }
}

TEST(NoteListReshape, DrawsOneNoteOfEachChord)
{
    rnd_context random;
    bool was_drawn[3] = {};
    for (int run = 0; run < 100; run++) {
        PhraseNoteList list = read_phrase(1024, "C4:0+0 E4:0+1 G4:0+2");
        list.MakeMonophonic(Keep::random, -1, &random);
        ASSERT_EQ(list.events.Count(), 1);
        was_drawn[list.events[0].length] = true;
    }
    EXPECT_TRUE(was_drawn[0] && was_drawn[1] && was_drawn[2]);

    PhraseNoteList list = read_phrase(1024, "C4:0+0 E4:0+1 G4:0+2");
    list.events[1].note = list.events[2].note = unplaceable_note;
    list.MakeMonophonic(Keep::random, -1, &random);
    EXPECT_EQ(to_text(list), "C4:0+0");
}

TEST(NoteListReshape, ClosesIndexGaps)
{
    struct {
        std::vector<int> before, after;
    } cases[] = {
        {{0, 2}, {0, 1}},
        {{0, 3}, {0, 2}},
        {{5, 0, 9, 7}, {5, 2, 7, 6}},
        {{3, 3, 5}, {3, 3, 4}},
        {{0, 127, -128}, {0, 64, -128}},
        {{-2, -5}, {-2, -5}},
        {{7}, {7}},
    };
    for (const auto& c : cases) {
        PhraseNoteList list;
        for (int index : c.before)
            list.events.Add({0, 0}).pitch_index = static_cast<int8_t>(index);
        list.CloseIndexGaps();
        std::vector<int> after;
        for (const PhraseNoteEvent& event : list.events)
            after.push_back(event.pitch_index);
        EXPECT_EQ(after, c.after);
    }
}

TEST(NoteListReshape, LeadsToTheNextPhrase)
{
    struct {
        int count;
        Approach approach;
        int target;
        std::vector<int> starts, steps; // of the new notes
    } cases[] = {
        {1, Approach::from_previous, 60, {960}, {1}}, // down to C from above
        {1, Approach::from_previous, 72, {960}, {-1}},
        {1, Approach::from_opposite, 60, {960}, {-1}},
        {1, Approach::from_previous, 67, {}, {}},
        {2, Approach::from_previous, 60, {896, 960}, {2, 1}},
        {2, Approach::from_previous, 72, {896, 960}, {-2, -1}},
        {2, Approach::from_opposite, 60, {896, 960}, {-2, -1}},
    };
    Scale scale = Scale::FromName("Major");
    for (const auto& c : cases) {
        PhraseNoteList list = read_phrase(1024, "C4:0+512 G4:512+512");
        list.AddApproachNotes(c.count, c.approach, 64, nullptr, c.target, scale);
        ASSERT_EQ(list.events.Count(), 2 + std::ssize(c.starts)) << c.count << " " << int(c.approach);
        for (size_t i = 0; i < c.starts.size(); i++) {
            const PhraseNoteEvent& event = list.events[static_cast<int>(i) + 2];
            EXPECT_EQ(event.start, c.starts[i]);
            EXPECT_EQ(event.length, 64);
            EXPECT_EQ(event.flags, note_scale_degree);
            EXPECT_EQ(event.pitch_index, 0);
            EXPECT_EQ(event.octave_offset, c.target == 72);
            EXPECT_EQ(event.step_offset, c.steps[i]);
            EXPECT_EQ(event.level, medium_accent);
        }
        EXPECT_EQ(list.events[1].End(), c.starts.empty() ? 1024 - 64 : c.starts[0]);
    }
}

TEST(NoteListReshape, DrawsTheWayToTheNextPhrase)
{
    Scale scale = Scale::FromName("Major");
    rnd_context random;
    for (int run = 0; run < 20; run++) {
        rnd_context same = random;
        bool is_low_draw = rnd_float(&same) < 0.5f;
        PhraseNoteList list = read_phrase(1024, "G4:0+1024");
        list.AddApproachNotes(2, Approach::random, 64, &random, 60, scale);
        ASSERT_EQ(list.events.Count(), 3);
        EXPECT_EQ(list.events[1].step_offset, is_low_draw ? 1 : -1);
        EXPECT_EQ(list.events[2].step_offset, is_low_draw ? -1 : 1);
    }

    // With unusable arguments, the phrase stays as it is.
    PhraseNoteList list = read_phrase(1024, "G4:0+1024");
    list.AddApproachNotes(1, Approach::from_previous, 64, &random, 60, Scale());
    list.AddApproachNotes(2, Approach::random, 512, &random, 60, scale);
    list.AddApproachNotes(1, Approach::random, 0, &random, 60, scale);
    list.AddApproachNotes(3, Approach::from_previous, 64, &random, 60, scale);
    EXPECT_EQ(to_text(list), "G4:0+1024");
}

TEST(NoteListReshape, ReversesDrumHitsWithinThePhrase)
{
    const char* hits = "C4:0+0 D4:128+0 E4:256+64";
    PhraseNoteList list = read_phrase(512, hits);
    list.MirrorTimes(Affect::all);
    EXPECT_EQ(to_text(list), "C4:0+0 E4:192+64 D4:384+0");
    list.MirrorTimes(Affect::all);
    EXPECT_EQ(to_text(list), hits);
}
