#include "music/scales/scale.h"
#include "tests/music/shipped_libraries.h"

using ScaleChords = ShippedLibraries;

static Scale make_scale(const char* name, int root, Scale::Notes notes)
{
    Scale scale;
    scale.name = name;
    scale.notes = notes;
    scale.SetRoot(root);
    return scale;
}

static MyChord make_chord(const char* name, std::initializer_list<int16_t> intervals, int root = 0)
{
    MyChord chord = MyChord::FromNotes(name, std::span(intervals.begin(), intervals.size()));
    chord.root = root;
    return chord;
}

TEST_F(ScaleChords, GiveTheTonicChord)
{
    struct {
        Scale scale;
        const char* chord;
        int root;
    } cases[] = {
        {make_scale("Major", 7, {0, 2, 4, 5, 7, 9, 11}), "Major", 7},
        {make_scale("Dorian", 2, {0, 2, 3, 5, 7, 9, 10}), "Minor", 2},
        {make_scale("Locrian", 11, {0, 1, 3, 5, 6, 8, 10}), "Diminished", 11},
        {make_scale("Whole Tone", 3, {0, 2, 4, 6, 8, 10}), "Augmented", 3},
        {make_scale("Two Notes", 3, {0, 1}), "Major", 0},
    };
    for (const auto& c : cases) {
        MyChord tonic = c.scale.GetTonicChord();
        EXPECT_EQ(tonic.name, c.chord) << c.scale.name.CStr();
        EXPECT_EQ(tonic.root, c.root) << c.scale.name.CStr();
    }
    libraries_.reset();
    EXPECT_EQ(cases[1].scale.GetTonicChord().name, "Major");
}

TEST_F(ScaleChords, SuggestScales)
{
    struct {
        MyChord chord;
        const char* scale;
        int root;
    } cases[] = {
        {make_chord("Major 7th", {0, 4, 7, 11}, 5), "Major", 5},
        {make_chord("Minor", {0, 3, 7}, 9), "Minor", 9},
        {make_chord("Diminished", {0, 3, 6}, 11), "Minor", 9},
        {make_chord("Diminished", {0, 3, 6}, 0), "Minor", 10},
        {make_chord("Augmented", {0, 4, 8}), "Harmonic Major", 0},
    };
    for (bool has_libraries : {true, false}) {
        if (!has_libraries)
            libraries_.reset();
        for (auto& c : cases) {
            SCOPED_TRACE(testing::Message() << c.chord.name.CStr() << " on " << c.chord.root);
            c.chord.position = 256;
            c.chord.length = 512;
            Scale scale;
            scale.DeriveFromChord(c.chord);
            EXPECT_EQ(scale.name, c.scale);
            EXPECT_EQ(scale.notes, Scale::FromName(c.scale).notes);
            EXPECT_EQ(scale.root, c.root);
            EXPECT_EQ(scale.position, 256);
            EXPECT_EQ(scale.length, 512);
            EXPECT_TRUE(scale.chord.Equals(c.chord));
            EXPECT_EQ(scale.SpellPitch(c.root).degree, 0);
        }
    }
}

TEST_F(ScaleChords, KeepTheScaleWhenTheySuggestNone)
{
    Scale scale = make_scale("Major", 5, {0, 2, 4, 5, 7, 9, 11});
    scale.position = 256;
    scale.chord = make_chord("Major", {0, 4, 7}, 5);
    scale.DeriveFromChord(make_chord("Sus 4", {0, 5, 7}, 2));
    EXPECT_EQ(scale.name, "Major");
    EXPECT_EQ(scale.root, 5);
    EXPECT_EQ(scale.chord.name, "");
    EXPECT_EQ(scale.position, 0);
}

TEST_F(ScaleChords, AreShownWithTheirScale)
{
    EXPECT_EQ(make_scale("Minor", 6, {0, 2, 3, 5, 7, 8, 10}).GetDisplayName(), "F# Minor");

    Scale automatic = make_scale("Auto", 0, {0, 2, 4, 5, 7, 9, 11});
    EXPECT_EQ(automatic.GetDisplayName(), "Auto");
    automatic.chord = MyChord::Major();
    EXPECT_EQ(automatic.GetDisplayName(), "Auto (C Major)");
    automatic.chord.name = "";
    EXPECT_EQ(automatic.GetDisplayName(), "Auto (Wrong Chord!)");
}
