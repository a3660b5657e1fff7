#include "tests/transforms/variations/varied_phrase.h"

TEST(Quantize, PullsStartsToTheGrid)
{
    const std::initializer_list<VariationCase> cases = {
        {"half way goes up", {}, "C4:70+9! D4:72+9", "C4:64+9! D4:80+9"},
        {"part of the way", {{"amount", 50}}, "C4:70+9 D4:75+9", "C4:67+9 D4:77+9"},
        {"up to the end", {{"selection", 0}}, "C4:900+9", "C4:1024+9"},
        {"even grids count from the phrase", {{"selection", 0}}, "C4:250+9", "C4:256+9", 100},
        {"tuplets from the song", {{"selection", 6}}, "C4:500+9", "C4:582+9", 100},
        {"not before the phrase", {{"selection", 6}}, "C4:10+9", "C4:0+9", 530},
        {"a tuplet ends short of the beat", {{"selection", 7}}, "C4:250+9", "C4:255+9"},
        {"past each other", {{"selection", 0}, {"amount", 200}}, "C4:260+9 D4:300+9", "D4:212+9 C4:252+9"},
        {"no grid", {{"selection", 14}}, "C4:70+9", "C4:70+9"},
    };
    expect_on_phrase("Quantize", cases);
    expect_on_track("Quantize", cases);
}

TEST(Quantize, MovesThePhrasesCurvesAndTakesThatBack)
{
    auto phrase = rendered_phrase("C4:300+9", 1024);
    MIDICCCurve curve(7);
    curve.InsertPointAt(300, 0.5f);
    phrase->def.curves.Add(curve);
    PhraseController quantize = make_variation("Quantize", {{"selection", 0}, {"qccs", 1}});
    vary_phrase(quantize, *phrase);
    EXPECT_EQ(phrase->def.curves[0].Points()[0].position, 256);
    quantize.SetParameterValue(0, "qccs");
    vary_phrase(quantize, *phrase);
    EXPECT_EQ(phrase->def.curves[0].Points()[0].position, 300);
}

TEST(Humanize, GivesEachAmountToItsPassWithItsSeed)
{
    auto phrase = rendered_phrase("C4:0+256 D4:256+256 E4:512+256 F4:768+256");
    PhraseNoteList expected = phrase->events;
    rnd_context random;
    expected.Humanize(100, 40, 70, &random);
    PhraseController humanize = make_variation("Humanize", {{"amount", 100}, {"len", 40}, {"velo", 70}});
    EXPECT_EQ(vary_phrase(humanize, *phrase), to_text(expected));
    EXPECT_TRUE(std::ranges::equal(
        phrase->events.events, expected.events, {}, &PhraseNoteEvent::level, &PhraseNoteEvent::level));
}

TEST(Swing, DelaysEverySecondStepOfTheSong)
{
    const std::initializer_list<VariationCase> cases = {
        {"quarters", {{"swing", 100}}, "C4:0+9 D4:256+9 E4:300+9 F4:512+9 G4:768+9",
            "C4:0+9 E4:300+9 D4:384+9 F4:512+9 G4:896+9"},
        {"eighths, by nominal position", {{"division", 2}, {"swing", 100}},
            "C4:128+9 D4:130+9 E4:256+9 F4:390+9@384", "D4:130+9 C4:192+9 E4:256+9 F4:454+9@448"},
        {"early, in the song", {{"division", 4}, {"swing", -50}}, "C4:0+9 D4:64+9", "C4:-16+9 D4:64+9", 64},
        {"triplets have a tolerance", {{"division", 1}, {"swing", 60}},
            "C4:165+9 D4:166+9 E4:175+9 F4:176+9 G4:341+9", "C4:165+9 F4:176+9 D4:217+9 E4:226+9 G4:341+9"},
        {"beyond the choices", {{"division", 10}, {"swing", 50}}, "C4:256+9", "C4:320+9"},
    };
    expect_on_phrase("Swing", cases);
    expect_on_track("Swing", cases);

    const char* colliding = "C4:256+100 C4:384+50";
    expect_on_phrase("Swing", {{"twins become one", {{"swing", 100}}, colliding, "C4:384+50"}});
    expect_on_track("Swing", {{"twins stay", {{"swing", 100}}, colliding, "C4:384+100 C4:384+50"}});
}

TEST(DelayNotes, MovesAndTruncates)
{
    const char* notes = "C4:0+200 D4:128+256 E4:700+200 F4:768+9";
    const std::initializer_list<VariationCase> cases = {
        {"early", {{"amount", -10}}, notes, "C4:-25+200 D4:103+256 E4:675+200 F4:743+9"},
        {"early, cut", {{"amount", -100}, {"truncate", 1}}, notes, "D4:0+128 E4:444+200 F4:512+9"},
        {"late, cut", {{"amount", 100}, {"truncate", 1}}, notes, "C4:256+200 D4:384+256 E4:956+68"},
        {"no delay cuts nothing", {{"truncate", 1}}, "C4:-9+2000", "C4:-9+2000"},
    };
    expect_on_phrase("Delay Notes", cases);
    expect_on_track("Delay Notes", cases);
}

TEST(DelayNotes, FollowsAutomationNoteByNoteOnlyOnATrack)
{
    const char* notes = "C4:0+100 D4:900+100 E4:950+100";
    PhraseController delay = make_variation("Delay Notes", {{"truncate", 1}});
    automate(delay, "amount", 50, 1024 + 920, -50);
    EXPECT_EQ(vary_phrase(delay, *rendered_phrase(notes, 1024)), "C4:128+100");
    EXPECT_EQ(vary_track(delay, rendered_phrases(notes, 1024)), "C4:128+100 E4:822+100 D4:1028+100");
}

TEST(RotateNotes, WrapsAroundThePhrase)
{
    const char* notes = "C4:0+100 D4:700+200 E4:900+100";
    expect_on_phrase("Rotate Notes",
        {
            {"right", {{"amount", 25}}, notes, "E4:132+100 C4:256+100 D4:956+68"},
            {"uncut", {{"amount", 25}, {"truncate", 0}}, notes, "E4:132+100 C4:256+100 D4:956+200"},
            {"left, unsnapped", {{"amount", -10}, {"snap", 5}}, notes, "D4:598+200 E4:798+100 C4:922+100"},
            {"snapped to nothing", {{"amount", 10}, {"snap", 0}}, notes, notes},
        });
}
