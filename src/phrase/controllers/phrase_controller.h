#pragma once

#include "framework/deep_ptr.h"
#include "phrase/controllers/controller_parameters.h"
#include "phrase/notes/note_list.h"
#include "phrase/services.h"

#include <span>

class PhraseDef;
class PhraseInstance;
struct VariationRange;

// One generator or variation at work: its parameters, the function that does it, and what it keeps between
// two runs. Phrases own copies of the described ones; a copy is complete.
class PhraseController {
public:
    // A rhythm generator writes the definition's rhythm notes, any other its notes, and a variation changes
    // the instance's events.
    using Process = void (*)(PhraseController&, PhraseInstance&, const controller_parameters&);

    // Variations of a whole track work on many instances at once.
    using ProcessRange = void (*)(PhraseController&, VariationRange&, const controller_parameters&);

    // Bits of `flags` that phrases and tracks know
    static constexpr uint32_t track_wide = 0x1; // a track runs it once over all phrases: process_range
    static constexpr uint32_t shifts_note_range = 0x8; // a track's note range moves by note_range_shift
    static constexpr uint32_t bypassed = 0x400;
    static constexpr uint32_t changes_note_range = 0x2000; // a track looks for its lowest and highest anew
    static constexpr uint32_t needs_next_phrase = 0x4000; // the context's options tell its first note
    static constexpr uint32_t holds_phrases = 0x10000; // `definitions` and `instances` are stored
    static constexpr uint32_t uses_seeds = 0x20000; // new seeds give something else
    static constexpr uint32_t always_regenerate = 0x40000; // the phrase changes with every render
    static constexpr uint32_t lent_to_children = 0x80000; // child instances generate with copies of it
    static constexpr uint32_t runs_last = 0x200000; // after the pitches are resolved
    static constexpr uint32_t transposes_percussion = 0x800000;

    struct PercussionTrackInfo;

    PhraseController();
    PhraseController(const PhraseController& other);
    PhraseController(PhraseController&& other) noexcept;
    PhraseController& operator=(const PhraseController& other);
    PhraseController& operator=(PhraseController&& other) noexcept;
    ~PhraseController();

    PString name; // that of the generator or variation
    std::string_view help;
    uint32_t flags = 0;
    uint32_t colour = 0xFFDDDDDD; // ARGB
    TArray<controller_parameters::single_controller_parameter> parameters;
    Process process = nullptr;
    ProcessRange process_range = nullptr;

    // Lengths in ticks

    int length = 0; // what it fills; 0 = the whole phrase, negative = so many bars
    int rendered_length = 0; // what it filled last

    // A rhythm that is shorter than the phrase is stretched or repeated, with variations when both words are
    // set: see PhraseNoteList::RepeatWithVariations.
    bool stretch = false;
    uint32_t variation_bytes = 0;
    uint32_t variation_pattern = 0x21;
    rnd_context rnd; // for the variations

    int percussion_transposition = 0; // of the phrase when it is placed on a percussion track
    int note_range_shift = 0; // semitones by which its last run moved all notes: see shifts_note_range

    // What some generators keep

    DeepPtr<PhraseNoteList> notes;
    DeepPtr<PhraseDef> phrase_def;
    TArray<PercussionTrackInfo> percussion_tracks; // 127 at most
    DeepPtr<MelodySettingsState> melody_settings;
    DeepPtr<GeneratorState> markov;
    DeepPtr<AccentsState> accents;

    // The phrases that a container chooses from, what it made of them, and from what.
    TArray<DeepPtr<PhraseDef>> definitions;
    TArray<DeepPtr<PhraseInstance>> instances;
    struct Arrangement {
        rnd_context seed;
        int index = -1;
        int phrase_count = -1;
        int is_made = -1;
        int length = -1;
    };
    Arrangement last_arrangement;

    // Parameters. What isn't there counts as 0.

    controller_parameters::single_controller_parameter& AddParameter(
        const ParameterDescription& description = {});
    void AddParameters(std::span<const ParameterDescription> descriptions);
    float GetParameterValue(int index, int position) const;
    void SetParameterValue(float value, std::string_view key);
    int GetParameterPointCount(int index) const; // of its automation; an index outside is the nearest one
    void ClearParameterAutomation(int index);

    // Working

    bool IsActive() const { return process && !(flags & bypassed); }
    void Run(PhraseInstance& instance, const controller_parameters& context)
    {
        if (IsActive())
            process(*this, instance, context);
    }
    void RunOnRange(VariationRange& range, const controller_parameters& context)
    {
        if (process_range && !(flags & bypassed))
            process_range(*this, range, context);
    }

    // How many ticks to fill: its own length, else the instance's, else that of the list to be filled.
    int LengthToFill(PhraseInstance& instance, const controller_parameters& context, int list_length) const;

    // Stretches, repeats or cuts a rhythm to that many ticks, as this controller says. A rhythm without a
    // length keeps its notes and just gets that length.
    void FitRhythm(PhraseNoteList& rhythm, int ticks, rnd_context& random) const;

    // Whether percussion tracks play what it makes. Of all other generators they take the rhythm alone.
    bool SuitsPercussion() const;

    // The kept notes as a plain rhythm.
    PhraseNoteList GetRhythmNotes() const;

    // New seeds for everything that it owns: the next run gives something else.
    void ReseedAll();

    // Storing. A controller is read into one made for its name; parameters that this one doesn't have are
    // dropped. Reading gives 0, or -1 and no change.

    void Write(PBuffer& target) const;
    int Read(PBuffer& source);

private:
    int ReadFields(PBuffer& source);
    void WritePercussionTracks(PBuffer& target) const;
    int ReadPercussionTracks(PBuffer& source);
};

// One drum of a percussion generator
struct PhraseController::PercussionTrackInfo {
    explicit PercussionTrackInfo(PhraseController rhythm);

    bool muted = false;
    bool locked = false; // keeps its seeds
    bool stored_flag = false; // means nothing to us, but is stored

    // A MIDI note; -1 to -9 are tones of the chord, and below is its bass, always an octave lower.
    int16_t drum_note = 60;

    int offset = 0; // ticks by which its rhythm is moved
    DeepPtr<PhraseController> controller; // makes the rhythm; never null
};

// A seed that no parameter had before.
rnd_context fresh_parameter_seed();

// The random generator that a run draws from: a copy of the parameter's seed, so that the next run draws the
// same. A parameter without a seed gets one first. An index outside counts as the nearest one.
rnd_context ensure_parameter_seed(PhraseController& controller, int index);

// A copy of the built-in rhythm generator of that name, in any letter case; "Manual Editing" when there is
// none.
std::unique_ptr<PhraseController> make_phrase_controller(const PString& name);
