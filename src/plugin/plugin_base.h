#pragma once

#include "framework/buffer.h"
#include "plugin/host_transport.h"
#include "plugin/plugin_interface.h"
#include "ui/desktop/input/input_events.h"

#include <array>
#include <atomic>
#include <span>

// What a plug-in tells hosts about itself.
struct PluginDescription {
    const char* name;
    const char* maker;
    int32_t version;
    uint32_t unique_id;
};

// A plug-in as its host sees it: MIDI in, MIDI and two channels of sound out, an editor, and its state as a
// row of bytes. Subclasses fill the operations and know nothing of the interface. An exception that leaves
// one ends that call alone.
class PluginBase {
public:
    PluginBase(const PluginDescription& description, InterfaceCall host);
    virtual ~PluginBase() = default;
    PluginBase(const PluginBase&) = delete;

    // For the host, which deletes the plug-in through it.
    PluginRecord* Record() { return &record_; }

    static constexpr int most_events = FullEventList::capacity; // in one block

protected:
    // Waits for the block that runs. None follows: so begins the destructor of a subclass.
    void EndBlocks();

    // The audio thread

    virtual void ProcessMidiMsg(const MidiEvent& message) = 0; // comes before the block that it belongs to

    // Fills the outputs, of which some may be null, and the MIDI to be sent. Gives the number of messages.
    // One without a status isn't sent.
    virtual int ProcessBlock(const HostTransport& transport, std::span<float* const> outputs, int frames,
        std::span<MidiEvent, most_events> midi_out) = 0;

    // Between two blocks, on any thread: there is a new sample rate, or processing starts.
    virtual void OnReset() = 0;
    int SampleRate() const { return sample_rate_; } // 0 until the host tells
    int BlockSize() const { return block_size_; } // the longest block; 0 until the host tells

    // The thread of the host's windows

    virtual WindowSize GetEditorSize() = 0;
    virtual bool OpenWindow(NativeHandle parent) = 0; // false when nothing shows
    virtual void CloseWindow() = 0;
    virtual void OnIdle() = 0; // many hosts call it 20 times a second and more, some never

    // Asks the host for another size of its window. False when it refuses. Only from the four above.
    bool EditorResizeFromUI(WindowSize size);

    // So that the host asks before it closes the project unsaved.
    void TellHostOfEdit();

    // Any thread

    virtual bool SerializeState(PBuffer& chunk) = 0; // false: the host gets no bytes

    // Gives the position behind the state. 0 or -1: it can't be read.
    virtual int UnserializeState(PBuffer& chunk, int start) = 0;

    virtual bool DropFile(const PString& path) = 0; // as if the user had dropped it on the editor

private:
    static intptr_t HandleCall(
        PluginRecord* record, int32_t code, int32_t index, intptr_t value, void* pointer, float option);
    static void HandleBlock(PluginRecord* record, float** inputs, float** outputs, int32_t frames);

    intptr_t Handle(int32_t code, int32_t index, intptr_t value, void* pointer, float option);
    void SetSampleRate(float rate);
    intptr_t GiveEditorBounds(void* target);
    intptr_t TakeEvents(EventList* events);
    intptr_t WriteState(void* target);
    intptr_t ReadState(const void* bytes, intptr_t size);
    template <typename Work> void RunOnAudioThread(Work work);
    void RunBlock(float** outputs, int frames);
    HostTransport AskForTime();
    void SendMidi(int count, int frames);

    const PluginDescription description_;
    const InterfaceCall host_;
    PluginRecord record_;
    std::atomic<int> sample_rate_ = 0;
    std::atomic<int> block_size_ = 0;
    std::atomic<bool> is_in_block_ = false;
    std::atomic<bool> has_ended_ = false;
    EditorBounds editor_bounds_; // where the host finds them
    PBuffer state_; // the same

    std::array<MidiEvent, most_events> midi_out_;
    FullEventList sent_events_;
};
