#include "phrase/pitch/pitch_reference.h"

#include "music/note_names.h"
#include "phrase/notes/note_event.h"
#include "phrase/pitch/pitch_resolution.h"

#include <gtest/gtest.h>

static std::ostream& operator<<(std::ostream& stream, const PitchReference& reference)
{
    return stream << std::hex << reference.flags << std::dec << ": " << int(reference.pitch_index)
                  << ", steps " << int(reference.step_offset) << ", semitones "
                  << int(reference.semitone_offset) << ", octaves " << int(reference.octave_offset);
}

namespace {

MyChord make_chord(int root, std::initializer_list<int16_t> intervals)
{
    MyChord chord = MyChord::FromNotes("Test", std::vector<int16_t>(intervals));
    chord.root = root;
    chord.BuildNotes(nullptr);
    return chord;
}

Scale make_scale(int root, Scale::Notes notes)
{
    Scale scale;
    scale.name = "Test";
    scale.notes = notes;
    scale.SetRoot(root);
    return scale;
}

const Scale c_scale = make_scale(0, {0, 2, 4, 5, 7, 9, 11});

}

TEST(PitchReference, NamesNotesInTheHarmony)
{
    const MyChord c_major = make_chord(0, {0, 4, 7});
    MyChord low = c_major;
    low.octave = 4;
    low.BuildNotes(nullptr);
    struct {
        PitchKind kind;
        int note;
        const MyChord* chord;
        const Scale* scale;
        PitchReference reference;
    } cases[] = {
        {PitchKind::scale_degree, 64, &c_major, &c_scale, {0x12, 2}},
        {PitchKind::scale_degree, 49, &c_major, &c_scale, {0x12, 0, 0, 1, -1}},
        {PitchKind::scale_degree, 64, &c_major, nullptr, {0x4000, 64}},
        {PitchKind::chord_tone, 65, &c_major, &c_scale, {0x11, 1, 0, 1}},
        {PitchKind::chord_tone_and_steps, 64, &c_major, &c_scale, {0x41, 1}},
        {PitchKind::chord_tone_and_steps, 77, &c_major, &c_scale, {0x41, 1, 1, 0, 1}},
        {PitchKind::chord_tone_and_steps, 61, &c_major, &c_scale, {0x11, 0, 0, 1}},
        {PitchKind::chord_tone_and_steps, 65, &c_major, nullptr, {0x11, 1, 0, 1}},
        {PitchKind::bass, 64, &low, &c_scale, {0x90, 0, 0, 4, 1}},
        {PitchKind::bass, 54, &low, &c_scale, {0x90, 0, 0, -6, 1}},
        {PitchKind::bass_and_steps, 64, &low, &c_scale, {0xC0, 0, 2, 0, 1}},
        {PitchKind::bass_and_steps, 47, &low, &c_scale, {0xC0, 0, -1}},
        {PitchKind::absolute, 64, &c_major, &c_scale, {0x4000, 64}},
        {PitchKind::bass, 64, nullptr, &c_scale, {0x4000, 64}},
    };
    for (const auto& c : cases)
        EXPECT_EQ(encode_note_as_pitch_reference(c.kind, c.note, c.chord, c.scale), c.reference) << c.note;

    MyChord without_notes = low;
    without_notes.voiced_notes.MakeEmpty();
    EXPECT_EQ(encode_note_as_pitch_reference(PitchKind::chord_tone, 64, &without_notes, &c_scale),
        (PitchReference{0x90, 0, 0, 4, 1}));
}

TEST(PitchReference, ResolvesToTheSameNote)
{
    const MyChord chords[] = {make_chord(0, {0, 4, 7}), make_chord(9, {0, 3, 7, 10}), make_chord(5, {0, 7}),
        make_chord(11, {0, 3, 6, 9}), make_chord(2, {0, 3, 7, 10, 14, 17})};
    const Scale scales[] = {c_scale, make_scale(9, {0, 2, 3, 5, 7, 8, 11}), make_scale(3, {0, 3, 5, 7, 10}),
        make_scale(1, {0, 1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11}), make_scale(4, {0})};
    for (const MyChord& chord : chords) {
        for (const Scale& scale : scales) {
            for (int kind = 0; kind <= static_cast<int>(PitchKind::absolute); kind++) {
                for (int note = 0; note < 128; note++) {
                    PitchReference reference =
                        encode_note_as_pitch_reference(static_cast<PitchKind>(kind), note, &chord, &scale);
                    PhraseNoteEvent event;
                    reference.ApplyTo(event);
                    ASSERT_EQ(resolve_event_pitch(event, &chord, &scale), note)
                        << reference << " in a chord on " << chord.root << ", scale on " << scale.root;
                }
            }
        }
    }
}

TEST(PitchReference, LeavesMarksOnTheNote)
{
    PhraseNoteEvent event;
    event.flags = note_chord_tone | note_selected | note_locked | note_highlighted;
    PitchReference({0x12, 1, 2, 3, 4}).ApplyTo(event);
    EXPECT_EQ(event.flags, 0x12 | note_selected | note_locked);
    EXPECT_EQ(event.pitch_index, 1);
    EXPECT_EQ(event.step_offset, 2);
    EXPECT_EQ(event.semitone_offset, 3);
    EXPECT_EQ(event.octave_offset, 4);
}

TEST(PitchReference, ReadsNoteSelections)
{
    using References = std::vector<PitchReference>;
    struct {
        const char* text;
        References references;
    } cases[] = {
        {"", {{0x201, 0}}},
        {" ,;", {{0x201, 0}}},
        {"#1,#3", {{0x201, 0}, {0x201, 2}}},
        {"#-1,#,#0,#-2", {{0x201, -1}, {0x201, -1}, {0x201, -1}, {0x201, -2}}},
        {"(#4),(#-5)+1oct", {{0x301, 3}, {0x301, -5, 0, 0, 1}}},
        {"B+IV", {{0x80, -1, 4}}},
        {"b-VI-2", {{0x80, -1, -6, -2}}},
        {"B-1", {{0x80, -1, 0, -1}}},
        {"I,III,V", {{0x2, 0}, {0x2, 2}, {0x2, 4}}},
        {"vii+12", {{0x2, 6, 0, 12}}},
        {"C4,A4,c#4,Bb4,bb3,b4,C-1",
            {{0x4000, 60}, {0x4000, 69}, {0x4000, 61}, {0x4000, 70}, {0x4000, 58}, {0x4000, 71},
                {0x4000, 0}}},
        {"H,h#7", {{0x4000, 60}, {0x4000, 60}}},
        {"#1+1oct", {{0x201, 0, 0, 0, 1}}},
        {"#1-2OCT+II-3", {{0x201, 0, 2, -3, -2}}},
        {"#+II", {{0x201, -1, 2}}},
        {"#1 , #3;", {{0x201, 0}, {0x201, 2}}},
        {"#99999999999,#500", {{0x201, -1}, {0x201, 127}}},
        {"#1+", {{0x201, 0}}},
    };
    for (const auto& c : cases) {
        TArray<PitchReference> references = parse_note_selection(c.text);
        EXPECT_EQ(References(references.begin(), references.end()), c.references) << c.text;
    }
    naming_preferences.base_octave = -2;
    EXPECT_EQ(parse_note_selection("C3")[0], (PitchReference{0x4000, 60}));
    naming_preferences.base_octave = -1;
}
