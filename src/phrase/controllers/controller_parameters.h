#pragma once

#include "framework/array.h"
#include "framework/list.h"
#include "framework/random.h"
#include "framework/string.h"
#include "music/ticks.h"
#include "phrase/controllers/curve.h"

#include <cstdint>
#include <string_view>

class MyChord;
class PBuffer;
class PhraseController;
class PhraseInstance;
class Scale;
struct UIspec;

// What a generator or variation says about one of its parameters: a row of its table. All texts are literals.
struct ParameterDescription {
    // Bits of `flags`. All others tell the settings panel how to show the parameter, and aren't stored.
    static constexpr uint32_t constant = 1; // `value` holds, not the automation
    static constexpr uint32_t stored_option = 2;

    // Values of `control_kind` that phrases know
    static constexpr int text_control = 19; // these two hold a text
    static constexpr int note_selection = 32;

    std::string_view key{}; // code and stored phrases find the parameter by it
    std::string_view caption{}; // choices follow it: "Order|Up|Down", and the value is their index
    uint32_t flags = 0;
    int display_code = 0;
    int control_kind = 0;
    float min_value = 0;
    float max_value = 1;
    float value = 0; // the default; a range has its upper end in value2
    float value2 = 0;
    float value3 = 0;
    std::string_view format{}; // see value_format.h
    std::string_view default_text{};
    std::string_view low_caption{}; // these three stand along a slider
    std::string_view middle_caption{};
    std::string_view high_caption{};
    std::string_view second_captions[4]{}; // of controls that show two values: format and label of each
    std::string_view help{};
    float display_range[4] = {0, 1, 0, 1};
    int seed_word = 100;
    const UIspec* spec = nullptr; // describes the control in place of the texts and the range

    // The user changed the value of the controller's parameter with that index.
    void (*on_change)(PhraseController& controller, int index) = nullptr;
};

// What a generator or variation is handed besides the phrase: the harmony, metre and tempo where it works.
struct controller_parameters {
    struct single_controller_parameter;

    // A further value that the track hands to generators, found by its tag: see GetOption
    struct OptionRecord {
        uint32_t tag;
        int value;
    };

    controller_parameters();
    ~controller_parameters();

    TArray<OptionRecord> option_records;
    TObjectList<MyChord*> chord_track; // in order of position, like the scales
    TObjectList<Scale*> scale_track;
    const TList<MyChord*>* chord_override = nullptr; // used in place of the own track when set
    const TList<Scale*>* scale_override = nullptr;

    TimeSignature time_signature{4, 4};
    int signature_start = 0; // where its first bar begins, in ticks of the song
    float tempo = 120; // quarter notes per minute
    int phrase_position = 0; // of the phrase in the song
    int phrase_length = 256;

    // The chord or scale in force at a tick; before the first one, that one. An empty track gives C major and
    // the chromatic scale.
    const MyChord& GetChordAt(int position) const;
    const Scale& GetScaleAt(int position) const;

    // `missing` when there is no such record.
    int GetOption(uint32_t tag, int missing) const;

    // C major in 4/4, for phrases outside a song.
    void SetDefaultHarmony();
};

// One parameter of a controller: its description, its value, constant or automated, and its random seed.
struct controller_parameters::single_controller_parameter : ParameterDescription {
    single_controller_parameter() : single_controller_parameter(ParameterDescription()) { }
    explicit single_controller_parameter(const ParameterDescription& description);

    PString text; // the value of parameters that hold a text
    rnd_context seed{0, 0}; // s0 = 0: none yet, see ensure_parameter_seed
    MIDICCCurve automation{MIDICCCurve::parameter};

    // Links to what the parameter is about while the program runs: not owned, not stored.
    PhraseInstance* linked_instance = nullptr;
    PhraseController* linked_controller = nullptr;

    // The position counts in ticks of the song. An automation without points gives 0.
    float GetValueAt(int position) const
    {
        return flags & constant ? value : automation.GetValueAt(position);
    }

    // Stored are values and seed; the description comes from the generator. Reading gives 0, or -1 and no
    // change.

    void Write(PBuffer& target) const;
    int Read(PBuffer& source);
};
