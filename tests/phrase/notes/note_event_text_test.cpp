#include "music/scales/scale.h"
#include "phrase/notes/note_event.h"

#include <gtest/gtest.h>

TEST(NoteEvent, NamesItsPitchForTheUser)
{
    struct {
        uint32_t flags;
        int index;
        int steps;
        int semitones;
        const char* text;
    } cases[] = {
        {note_chord_tone, 0, 0, 0, "#1"},
        {note_chord_tone, 11, 0, 0, "#12"},
        {note_chord_tone, 12, 0, 0, "#+12"},
        {note_chord_tone, -1, 0, 0, "#-1"},
        {note_chord_tone | note_from_top, -1, 0, 0, "#TOP"},
        {note_chord_tone | note_from_top, -3, 0, 0, "#TOP-2"},
        {note_chord_tone | note_from_top, 2, 0, 0, "#3"},
        {note_scale_degree, 0, 0, 0, "I"},
        {note_scale_degree, 8, 0, 0, "II"},
        {note_scale_degree, -1, 0, 0, "VII"},
        {note_semitone, 5, 0, -1, "Semitone(5)-1"},
        {note_bass, 0, 1, 2, "Bass+I+2"},
        {note_absolute, 60, 0, 0, "C4"},
        {note_chord_tone, 0, 23, 0, "#1+XXIII"},
        {note_chord_tone, 0, 24, 0, "#1+24 Steps"},
        {note_chord_tone, 0, -4, 0, "#1-IV"},
        {note_chord_tone, 0, -24, 0, "#1-24 Steps"},
        {0, 5, 0, 0, "Error"},
    };
    const Scale scale = Scale::FromName("Major");
    for (const auto& c : cases) {
        PhraseNoteEvent event;
        event.SetPitch(c.flags, c.index);
        event.note = 60;
        event.step_offset = static_cast<int8_t>(c.steps);
        event.semitone_offset = static_cast<int8_t>(c.semitones);
        event.octave_offset = 1;
        EXPECT_EQ(event.PitchText(scale), c.text);
    }
}

TEST(NoteEvent, HasNoDegreeInAnEmptyScale)
{
    PhraseNoteEvent event;
    event.SetPitch(note_scale_degree, 3);
    EXPECT_EQ(event.PitchText(Scale()), "Error");
}
