#include "context/core/phrase_analysis.h"
#include "context/core/phrase_harmony.h"
#include "tests/context/test_context.h"

#include <gtest/gtest.h>

namespace {

ChordProgression make_chords(std::initializer_list<std::pair<const char*, int>> symbols_and_lengths)
{
    ChordProgression chords;
    for (auto [symbol, length] : symbols_and_lengths)
        chords.chords.Add(std::make_unique<MyChord>(MyChord::FromText(symbol)))->length = length;
    chords.GetTotalLength();
    return chords;
}

std::string entry_text(const ShadingEntry& entry)
{
    std::string text =
        PString::Format("%d+%d on %d ", entry.start, entry.length, pitch_class(entry.reference_pitch)).CStr();
    for (ShadingEntry::Mark mark : entry.marks)
        text += ".xe"[static_cast<int>(mark)];
    return text;
}

class Harmony : public testing::Test {
protected:
    TestDataFolder folder_;
    Scale major_ = Scale::FromName("Major");
};

}

TEST_F(Harmony, AChordThatIsShutIsLeftOut)
{
    PhraseHarmony harmony(make_chords({{"C", 512}, {"F", 0}, {"G9/B", 512}}), major_);
    ScaleShading shading = make_scale_shading(harmony);
    EXPECT_EQ(entry_text(shading.scale), "0+82944 on 0 x.x.xx.x.x.x");
    ASSERT_EQ(shading.chords.Count(), 2);
    EXPECT_EQ(entry_text(shading.chords[0]), "0+512 on 0 x...x..x....");
    EXPECT_EQ(entry_text(shading.chords[1]), "512+512 on 11 ..x..x.x.e.x");
    EXPECT_EQ(harmony.Chords()[harmony.Sections()[1].chord].root, 7);
}

TEST_F(Harmony, ANoteIsResolvedInTheChordOfItsNominalPosition)
{
    PhraseHarmony harmony(make_chords({{"C", 256}, {"G7", 256}, {"C", 256}, {"Cm", 256}}), major_);
    EXPECT_EQ(harmony.Chords().size(), 3u);
    PhraseNoteList notes = make_notes(1024, "65@0+9 65@250+9 64@512+9 63@600+9 63@768+9");
    notes.events[1].timing_offset = -6;
    harmony.ResolveNotes(notes);
    std::string text;
    for (const PhraseNoteEvent& note : notes.events)
        text += PString::Format(
            "%d/%d/%d ", note.pitch_class_kind, note.pitch_class_index, note.pitch_class_degree);
    EXPECT_EQ(text, "1/3/0 2/3/7 2/1/3 0/63/0 2/1/3 ");
}

TEST_F(Harmony, ChordRelativeNotesFollowOtherChords)
{
    PhraseNoteList notes = make_notes(1024, "60@0+9 64@0+9L 60@512+9 64@512+9s");
    PhraseHarmony(make_chords({{"C", 1024}}), major_).MakeNotesChordRelative(notes, {0, 1024});
    PhraseHarmony(make_chords({{"Cm", 512}, {"Dm", 512}}), major_).MakeNotesAbsolute(notes);
    EXPECT_EQ(notes_text(notes), "60@0+9 63@0+9L 62@512+9 65@512+9s");
}

TEST_F(Harmony, OfManyScalesThoseOnTheWeightiestNoteComeFirst)
{
    auto first_scale = [](const char* notes) {
        return detect_phrase_scales(weigh_notes(make_notes(1024, notes)))[0].GetDisplayName();
    };
    EXPECT_EQ(first_scale("69@0+500 64@500+100"), "A Major");
    EXPECT_EQ(first_scale("67@0+20"), "G Major");
    EXPECT_EQ(first_scale("69@0+500 71@0+9 72@0+9 74@0+9 76@0+9 77@0+9 79@0+9"), "C Major");
    EXPECT_EQ(first_scale("69@0+500 71@0+9 72@0+9 74@0+9 76@0+9 77@0+9 80@0+9"), "A Harmonic Minor");
}
