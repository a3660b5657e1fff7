#pragma once

#include "framework/deep_ptr.h"
#include "framework/list.h"
#include "framework/string.h"
#include "phrase/curve.h"
#include "phrase/note_list.h"

#include <cstdint>
#include <memory>
#include <string_view>

class PBuffer;
class PhraseController;
struct AudioSamples;

// How a generated rhythm is shaped before it gets its pitches. Stored as it stands here: a row of 32-bit
// words. Sixteenths are notes of 64 ticks.
struct RhythmOptions {
    enum LengthMode { keep_lengths, legato, fixed_length, scaled_length, added_length };
    enum RestMode { no_rests, rest_from, rest_up_to, rest_from_trimming };

    int stored_word = 0; // means nothing to us, like stored_number

    int length_mode = keep_lengths;
    int lengths_may_overlap = 0; // the next note; not with legato
    float length_amount = 0.5f; // sixteenths, or a factor

    int rest_mode = no_rests; // the first two remove every note that they touch
    int restart_after_rest = 1; // a trimmed note that reaches beyond the rest begins again there
    float rest_position = 0; // in sixteenths, like the next two
    float rest_length = 0;
    float rest_interval = 0; // from one rest to the next; below one sixteenth there is only one

    float stored_number = 0;

    int rotation_grid = 128; // in ticks
    float rotation = 0; // in percent of the phrase

    float beat_level = 0; // changes of levels, in percent: on the beat,
    float offbeat_level = 0; // half way to the next one
    float other_level = 0;

    float humanize_position = 0; // in percent: see PhraseNoteList::Humanize
    float humanize_length = 0;
    float humanize_level = 0;

    int dotted_pairs = 0; // see PhraseNoteList::DotPairs
};

// What a phrase is made of: stored notes; or a generator, usually fed by a rhythm; or an audio file.
class PhraseDef {
public:
    // Bits of `flags`. The phrase library and the tracks know more.
    static constexpr uint32_t scales_from_chords = 0x2; // in place of the song's scales
    static constexpr uint32_t stores_rhythm = 0x40;
    static constexpr uint32_t generated = 0x100; // generator_controller writes the notes
    static constexpr uint32_t stale = 0x200; // the notes must be generated again before use
    static constexpr uint32_t always_generate = 0x1000;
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

    // Copies all but the controllers: then this one has none.
    void AssignWithoutControllers(const PhraseDef& source);

    // Generating

    void ApplyRhythmOptions(); // to rhythm_notes
    void NewRandomSeeds(); // the next generation gives something else
    void ClearNoteMarks(); // highlighted, and silent beyond the chord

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

private:
    void CopyPlainFields(const PhraseDef& source);
};

// The built-in rhythm generators, in the order in which users see them. Filled when the libraries are loaded.
extern TObjectList<PhraseDef*> phrase_definitions;

// In any letter case; null when there is none.
const PhraseDef* find_phrase_def(std::string_view name);
const PhraseController* find_phrase_def_generator(std::string_view name);
