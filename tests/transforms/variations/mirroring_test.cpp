#include "tests/transforms/variations/varied_phrase.h"

TEST(DoubleAndTriplePhrase, RepeatThePhraseInItsOwnLength)
{
    expect_on_phrase("Double Phrase",
        {
            {"one note", {}, "C4:512+256", "C4:256+128 C4:768+128"},
            {"early and beyond the end", {}, "C4:-9+101 D4:1100+9", "C4:-5+50 C4:507+50 D4:550+4 D4:1062+4"},
        });
    expect_on_phrase("Triple Phrase",
        {{"two notes", {}, "C4:0+300 D4:512+2",
            "C4:0+100 D4:170+0 C4:341+100 D4:511+0 C4:682+100 D4:852+0"}});
}

TEST(MirrorHorizontally, PlaysBackwards)
{
    const char* notes = "C4:0+256! D4:300+100 E4:512+128";
    expect_on_phrase("Mirror Horizontally",
        {
            {"locked notes too", {}, notes, "E4:384+128 D4:624+100 C4:768+256!"},
            {"on the old starts", {{"preserve", 1}}, notes, "E4:0+128 D4:300+100 C4:512+256!"},
            {"drum hits", {}, "C4:0+0 D4:256+0", "C4:0+0 D4:768+0"},
        });
}

TEST(MirrorVertically, TurnsEachKindOfPitchOverInItsOwnRange)
{
    struct Pitch {
        uint32_t flags;
        int index;
        int octave = 0;
        int semitones = 0;

        bool operator==(const Pitch&) const = default;
    };
    constexpr uint32_t from_top = note_chord_tone | note_from_top;
    const struct {
        const char* what;
        std::vector<Pitch> before;
        std::vector<Pitch> after;
    } cases[] = {
        {"absolute, also locked",
            {{note_absolute | note_locked, 60}, {note_absolute, 64}, {note_absolute, 67}},
            {{note_absolute | note_locked, 67}, {note_absolute, 63}, {note_absolute, 60}}},
        {"in low octaves", {{note_scale_degree, -3, -2}, {note_scale_degree, -1, -1}},
            {{note_scale_degree, -1, -1}, {note_scale_degree, -3, -2}}},
        {"mixed", {{note_chord_tone, 1}, {note_chord_tone, 2}, {from_top, -1}, {note_scale_degree, 5}},
            {{note_chord_tone, 2}, {note_chord_tone, 1}, {from_top, 0}, {note_scale_degree, 5}}},
        {"a single note", {{note_scale_degree, 2, -1, 1}}, {{note_scale_degree, 2, -1, -1}}},
    };
    for (const auto& [what, before, after] : cases) {
        PhraseInstance phrase;
        for (const Pitch& pitch : before) {
            PhraseNoteEvent& event = phrase.events.events.Add({0, 9});
            event.SetPitch(pitch.flags, pitch.index);
            event.octave_offset = static_cast<int8_t>(pitch.octave);
            event.semitone_offset = static_cast<int8_t>(pitch.semitones);
        }
        make_variation("Mirror Vertically").Run(phrase, {});
        std::vector<Pitch> mirrored;
        for (const PhraseNoteEvent& event : phrase.events.events)
            mirrored.push_back({event.flags, event.pitch_index, event.octave_offset, event.semitone_offset});
        EXPECT_EQ(mirrored, after) << what;
    }
}
