#pragma once

#include "framework/fourcc.h"
#include "song/playback/midi_event.h"

#include <cstddef>
#include <cstdint>

// What a host and its plug-ins share in memory on Linux. Only PluginBase and PluginHost use it: everybody
// else sees their operations.

struct PluginRecord;

// A call in either direction. Who doesn't know it answers 0.
using InterfaceCall = intptr_t (*)(
    PluginRecord* plugin, int32_t code, int32_t index, intptr_t value, void* pointer, float option);

// The function that a plug-in's library exports. It answers null when there can't be a plug-in.
using PluginEntry = PluginRecord* (*)(InterfaceCall host);
constexpr const char* plugin_entry_name = "VSTPluginMain";

constexpr int32_t plugin_magic = 0x56737450;
constexpr int32_t interface_version = 2400;
constexpr int longest_name = 24; // of a program, with its final zero
constexpr int longest_parameter_name = 8; // the same
constexpr int longest_text = 64; // of any other text

// The bits of PluginRecord::flags.
struct PluginFlag {
    enum : int32_t { has_editor = 0x1, replaces_output = 0x10, state_is_chunk = 0x20, is_instrument = 0x100 };
};

// The plug-in as the host sees it: its functions and properties.
struct PluginRecord {
    using ProcessFunction = void (*)(PluginRecord* plugin, float** inputs, float** outputs, int32_t frames);

    int32_t magic = plugin_magic;
    InterfaceCall call = nullptr;
    ProcessFunction accumulate = nullptr;
    void (*set_parameter)(PluginRecord* plugin, int32_t index, float value) = nullptr;
    float (*get_parameter)(PluginRecord* plugin, int32_t index) = nullptr;
    int32_t program_count = 0;
    int32_t parameter_count = 0;
    int32_t input_count = 0;
    int32_t output_count = 0;
    int32_t flags = 0;
    intptr_t reserved_for_host[2] = {};
    int32_t latency = 0; // in samples
    int32_t unused[2] = {};
    float unused_ratio = 1;
    void* object = nullptr; // the plug-in's own
    void* user = nullptr;
    int32_t unique_id = 0;
    int32_t version = 0;
    ProcessFunction process = nullptr;
    void (*process_doubles)(
        PluginRecord* plugin, double** inputs, double** outputs, int32_t frames) = nullptr;
    uint8_t reserved[56] = {};
};
static_assert(sizeof(PluginRecord) == 192);
static_assert(offsetof(PluginRecord, latency) == 80 && offsetof(PluginRecord, process) == 120);

// Calls from the host
struct PluginCall {
    enum : int32_t {
        open = 0,
        close = 1, // the record is gone afterwards
        set_program = 2,
        get_program = 3,
        set_program_name = 4,
        get_program_name = 5,
        get_parameter_name = 8,
        set_sample_rate = 10,
        set_block_size = 11,
        switch_processing = 12,
        get_editor_bounds = 13,
        open_editor = 14,
        close_editor = 15,
        idle_editor = 19,
        get_state = 23, // the bytes stay until the next call
        set_state = 24,
        take_events = 25, // before the block to which they belong
        get_program_name_at = 29,
        get_category = 35,
        get_name = 45,
        get_maker = 47,
        get_product = 48,
        get_version = 49,
        call_own = 50, // what each plug-in defines for itself
        can_do = 51, // 1 yes, -1 no, 0 don't know
        get_interface_version = 58,
    };
};

// The index of our own call: `pointer` is the UTF-8 path of a file to drop. 1 when it was taken.
constexpr int32_t drop_file_index = fourcc("drop");

// Calls to the host
struct HostCall {
    enum : int32_t {
        parameter_changed = 0, // `option` is its new value
        get_interface_version = 1,
        get_time = 7, // valid during the block's call
        send_events = 8, // only during the block's call
        resize_editor = 15, // only on the thread of the host's windows
        get_sample_rate = 16,
        get_block_size = 17,
        get_maker = 32,
        get_product = 33,
        get_version = 34,
        can_do = 37,
        display_changed = 42, // hosts take it as a change of the project
    };
};

// The editor's rectangle in pixels, as the host asks for it.
struct EditorBounds {
    int16_t top = 0;
    int16_t left = 0;
    int16_t bottom = 0;
    int16_t right = 0;
};

// The bits by which the host tells the state of its transport, and which of its times are valid.
struct TimeFlag {
    enum : int32_t {
        changed = 0x1,
        playing = 0x2,
        looping = 0x4,
        has_quarter_position = 0x200,
        has_tempo = 0x400,
        has_bar_start = 0x800,
        has_loop = 0x1000,
        has_signature = 0x2000,
    };
};

// Positions are in quarter notes unless they say otherwise.
struct TimeInfo {
    double sample_position = 0;
    double sample_rate = 0;
    double nanoseconds = 0;
    double quarter_position = 0;
    double tempo = 0;
    double bar_start = 0;
    double loop_start = 0;
    double loop_end = 0;
    int32_t numerator = 0;
    int32_t denominator = 0;
    int32_t smpte_offset = 0;
    int32_t smpte_rate = 0;
    int32_t samples_to_next_clock = 0;
    int32_t flags = 0;
};
static_assert(sizeof(TimeInfo) == 88);

// Events of one block. Pointers to them follow in memory, as many as `count` says.
struct EventList {
    int32_t count = 0;
    intptr_t reserved = 0;

    MidiEvent** Events() { return reinterpret_cast<MidiEvent**>(this + 1); }
};
static_assert(sizeof(EventList) == 16);

// One with room for them
struct FullEventList : EventList {
    static constexpr int capacity = 2064;

    MidiEvent* events[capacity];
};

// An event of another type, such as a system-exclusive message, has this type and size in front, too.
constexpr int32_t midi_event_type = 1;
