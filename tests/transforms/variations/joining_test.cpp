#include "music/chords/chord.h"
#include "tests/transforms/variations/varied_phrase.h"

TEST(JoinNotes, JoinsWithinTheTolerance)
{
    expect_on_phrase("Join Notes",
        {
            {"touching", {}, "C4:0+100 C4:100+100 D4:200+9 C4:201+9", "C4:0+200 D4:200+9 C4:201+9"},
            {"25 ticks apart or over", {{"tolerance", 10}}, "C4:0+100 C4:125+100 C4:200+100 C4:326+9",
                "C4:0+300 C4:326+9"},
        });
}

TEST(JoinNotes, StopsAtTheChordsOfTheContext)
{
    controller_parameters context;
    for (int position : {100, 1024 + 512})
        context.chord_track.Add(std::make_unique<MyChord>(MyChord::Major()))->position = position;
    PhraseController join = make_variation("Join Notes", {{"inhchrd", 1}});
    EXPECT_EQ(vary_phrase(join, *rendered_phrase("C4:0+100 C4:100+412 C4:512+9", 1024), context),
        "C4:0+512 C4:512+9");
}

TEST(JoinNotes, TiesNotesAcrossThePhrasesOfATrack)
{
    expect_on_track("Join Notes",
        {
            {"overlapping, and inside", {}, "C4:0+300 C4:50+9 C4:200+200 C4:401+9", "C4:0+400 C4:401+9"},
            {"through a whole phrase", {},
                "C4:512+512 E4:512+511 | C4:0+512 E4:0+9 C4:512+512 | C4:0+9 C4:10+9",
                "C4:512+1545 E4:512+511 | E4:0+9 | C4:10+9"},
        });
}

TEST(JoinNotes, LosesNoNoteToAPhraseThatOverlapsOrIsMuted)
{
    PhraseController join = make_variation("Join Notes");
    EXPECT_EQ(vary_track(join, {rendered_phrase("C4:768+100"), rendered_phrase("C4:0+9 C4:600+50", 256)}),
        "C4:768+138 | C4:0+9");

    RenderedPhrases phrases = rendered_phrases("C4:0+1024 | C4:0+9");
    phrases[0]->muted = true;
    EXPECT_EQ(vary_track(join, phrases), "C4:0+1024 | C4:0+9");
}

TEST(JoinNotes, RenewsTheExtentOfPhrasesThatWereFinished)
{
    RenderedPhrases phrases = rendered_phrases("C4:0+1024 | C4:0+500");
    phrases[0]->UpdateExtent();
    phrases[0]->needs_track_variations = false;
    PhraseController join = make_variation("Join Notes");
    vary_track(join, phrases);
    EXPECT_GE(phrases[0]->rendered_end, 1524);
}
