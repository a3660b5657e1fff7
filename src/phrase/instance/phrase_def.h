#pragma once

#include "framework/deep_ptr.h"
#include "framework/list.h"
#include "framework/string.h"
#include "phrase/controllers/curve.h"
#include "phrase/notes/note_list.h"
#include "phrase/rhythm/rhythm_options.h"

#include <cstdint>
#include <memory>

class PBuffer;
class PhraseController;
struct AudioSamples;

// What a phrase is made of: stored notes; or a generator, usually fed by a rhythm; or an audio file.
class PhraseDef {
public:
    // Bits of `flags`. The phrase library knows more.
    static constexpr uint32_t scales_from_chords = 0x2; // in place of the song's scales
    static constexpr uint32_t stores_rhythm = 0x40;
    static constexpr uint32_t generated = 0x100; // generator_controller writes the notes
    static constexpr uint32_t stale = 0x200; // the notes must be generated again before use
    static constexpr uint32_t always_generate = 0x1000;
    static constexpr uint32_t needs_next_phrase = 0x2000; // as the flag of controllers; generated ones only
    static constexpr uint32_t rendered_last = 0x4000; // on its track
    static constexpr uint32_t connects_phrases = 0x8000; // lies between two others
    static constexpr uint32_t audio = 0x20000;
    static constexpr uint32_t edited = 0x200000; // up to the next generation

    PhraseDef();
    PhraseDef(const PhraseDef& source);
    PhraseDef(PhraseDef&& source) noexcept;
    PhraseDef& operator=(const PhraseDef& source);
    PhraseDef& operator=(PhraseDef&& source) noexcept;
    ~PhraseDef();

    int length = 0; // in ticks, 0 = not set
    PString name;
    PString group; // of the phrase library
    PString extra_text; // belongs to a stored phrase: copies don't get it, nor options.stored_word
    uint32_t flags = 0;

    DeepPtr<PhraseController> rhythm_controller; // writes rhythm_notes
    PhraseNoteList rhythm_notes; // their pitches mean nothing
    DeepPtr<PhraseController> generator_controller; // writes notes, never missing in a generated phrase
    PhraseNoteList notes;
    MIDICCCurveList curves;
    RhythmOptions options;

    PString audio_path;
    float tempo = 120; // at which an audio phrase has its length
    std::shared_ptr<const AudioSamples> audio_samples; // shared by copies

    bool IsGenerated() const { return flags & generated; }
    bool LendsGenerators() const; // child instances generate their own notes with its generators

    // Copies all but the controllers: then this one has none.
    void AssignWithoutControllers(const PhraseDef& source);

    // Generating

    void ApplyRhythmOptions(); // to rhythm_notes
    void NewRandomSeeds(); // the next generation gives something else
    void ClearNoteMarks(); // takes note_highlighted and note_chord_only off the notes

    // Audio phrases

    int LoadAudio(float at_tempo); // audio_path; 0, or -1 and no samples

    // Adds the samples from frame `start` on to a stereo output, which may begin earlier. The gain moves
    // evenly from the first to the second. Gives the largest values that were added.
    struct Peaks {
        float left = 0;
        float right = 0;
    };
    Peaks MixAudio(int64_t start, float* output, int frame_count, float start_gain, float end_gain) const;

    // Storing. Reading gives 0, or -1 and no change: what the generator libraries don't know can't be read.

    void Write(PBuffer& target) const;
    int Read(PBuffer& source);
};

// The built-in rhythm generators, in the order in which users see them. Filled when the libraries are loaded.
extern TObjectList<PhraseDef*> phrase_definitions;

// In any letter case; null when there is none.
const PhraseDef* find_phrase_def(const PString& name);
const PhraseController* find_phrase_def_generator(const PString& name);
