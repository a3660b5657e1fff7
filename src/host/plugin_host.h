#pragma once

#include "host/transport.h"
#include "plugin/plugin_interface.h"
#include "ui/desktop/input/input_events.h"

#include <functional>
#include <memory>
#include <span>
#include <string>
#include <vector>

// Runs one plug-in as a music host does: makes the calls and answers those that come back. It has neither a
// window nor sound of its own.
class PluginHost {
public:
    // The plug-in of a library. Null when there is none: `error` says why.
    static std::unique_ptr<PluginHost> Load(
        const std::string& path, int sample_rate, int block_size, std::string& error);

    // A plug-in of this program itself. Null when it refuses.
    static std::unique_ptr<PluginHost> Start(PluginEntry entry, int sample_rate, int block_size);

    ~PluginHost();
    PluginHost(const PluginHost&) = delete;

    const PluginRecord& Record() const { return *plugin_; }

    // Any call of the interface, for those that have no operation below.
    intptr_t Call(
        int32_t code, int32_t index = 0, intptr_t value = 0, void* pointer = nullptr, float option = 0);
    std::string AskForText(int32_t code);

    // Blocks. One thread at a time.

    Transport transport;

    // At most the block size.
    void RunBlock(int frames, std::span<const MidiEvent> midi_in = {});

    // What the last block gave
    std::span<const MidiEvent> MidiOut() const { return midi_out_; }
    const float* Output(int channel) const { return outputs_[channel].data(); }

    // The editor, all on one thread. The parent is an X11 window.

    EditorBounds GetEditorBounds();
    bool OpenEditor(NativeHandle parent);
    void CloseEditor() { Call(PluginCall::close_editor); }
    void Idle() { Call(PluginCall::idle_editor); } // some 30 times a second

    // The plug-in wants another size for its window. True when it gets it.
    std::function<bool(int width, int height)> on_resize;

    // The plug-in says that the project has changes to save.
    std::function<void()> on_edit;

    // The state, and a file as if it were dropped on the editor

    std::vector<uint8_t> SaveState(); // empty when there is none
    bool LoadState(std::span<const uint8_t> state);
    bool DropFile(const std::string& path);

private:
    struct Library;

    PluginHost(std::unique_ptr<Library> library, int sample_rate, int block_size);
    static std::unique_ptr<PluginHost> Start(
        std::unique_ptr<Library> library, PluginEntry entry, int sample_rate, int block_size);
    static intptr_t HandleCall(
        PluginRecord* plugin, int32_t code, int32_t index, intptr_t value, void* pointer, float option);
    intptr_t Handle(int32_t code, int32_t index, intptr_t value, void* pointer);
    void SendEvents(std::span<const MidiEvent> events);
    void TakeEvents(EventList& events);
    void PrepareTime();

    std::unique_ptr<Library> library_; // null for a plug-in of this program
    PluginRecord* plugin_ = nullptr;
    const int sample_rate_;
    const int block_size_;

    TimeInfo time_; // of the block in hand
    bool is_in_block_ = false;
    std::vector<MidiEvent> midi_out_;
    std::vector<std::vector<float>> outputs_;
    std::vector<float*> output_pointers_;
};
