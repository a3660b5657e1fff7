#pragma once

// The modes of the calls of QuorvaneContext.

// Where an operation begins when it was also the last thing done to the phrase. After anything else it begins
// from the notes as they are.
enum class Run {
    on_top, // from its own result
    reroll, // from the notes before it, with new random numbers
    replay, // from the notes before it, with the same random numbers: only the options differ
};

// A click on a dice tries again; with Ctrl it goes on from what is there.
constexpr Run dice_click(bool with_ctrl)
{
    return with_ctrl ? Run::on_top : Run::reroll;
}

// Where a new rhythm comes from: one of six generators, or the phrase's own notes and rests in another order.
enum class RhythmKind { probabilistic, subdivision, generic, euclidean, polyrhythm, modern, notes_and_rests };

enum class Voicing { random, widest };

enum class PitchSteps { diatonic, chromatic }; // degrees of the scale, or semitones

enum class OuterVoice { lowest, highest };
enum class VoiceInterval { third, fifth, seventh };

enum class Dragged { notes, copies };

enum class Locking { lock, unlock };
enum class WhichNotes { selected, unselected, all };

enum class Selecting { replace, add, toggle };

enum class NoteClick {
    plain, // the selection grows as the three select_same_... options say
    whole_chord, // all notes under the same chord follow the clicked one
};
