#pragma once

#include "framework/threads/lock.h"
#include "plugin/editor_window.h"
#include "plugin/plugin_engine.h"
#include "plugin/state_chunk.h"

// One plug-in behind its face to the host: the phrase with all that sound needs, the editor, and the state of
// the project. Little exists at first: a new plug-in is silent until the host delivers a state, somebody
// drops a file, or the editor opens.
class QuorvanePluginUnit {
public:
    QuorvanePluginUnit(PApplication& application, const PluginParts& parts);

    // After the last block, and when the application has ended. On the thread of the host's windows.
    ~QuorvanePluginUnit();

    // For the audio thread: null as long as the plug-in is silent. What is there stays.
    PluginEngine* Engine() const { return playing_engine_; }

    void SetSampleRate(int rate);

    // The state of the project, on any thread but the user-interface thread

    // False when there is one that can't be had now: it is still being built.
    bool Serialize(PBuffer& state);

    // Bytes that nobody understands are kept for the project. All is done when this returns: the host may go
    // on to render its song.
    void Unserialize(std::span<const uint8_t> state);

    bool DropFile(const PString& path);

    // Whether the user has changed the state since the last call, or since the host last gave or took it.
    bool TakeNewEdits();

    // The editor, on the thread of the host's windows

    bool OpenEditor(NativeHandle parent);
    void CloseEditor(); // also on the application's thread
    void ResizeEditor(WindowSize size); // as the user and the host have agreed
    WindowSize GetEditorSize() const; // of the open window, or for the next one
    EditorWindow& Editor() { return editor_; }

    WindowPlace GetPlace() const; // for the next window, also when the project is opened again
    void SetPlace(const WindowPlace& place);

private:
    using Bytes = std::vector<uint8_t>;

    void BuildEngine();
    void PublishEngine();
    std::unique_ptr<HostedEditor> MakeEditor();
    void TellOfHost(HostedEditor& editor) const;
    bool ShowEditor(NativeHandle parent);
    void TryHeldState();
    Bytes HeldState() const;
    void HoldState(Bytes state);

    PApplication& application_;
    const PluginParts parts_;
    std::atomic<int> sample_rate_ = 0; // 0 = not known yet

    // Held while things are built and a first state is applied. Whoever holds it may wait for the
    // user-interface thread, so that one never takes it.
    PLock building_;
    EditorWindow editor_;
    bool had_editor_ = false;
    bool is_restored_ = false; // the host has delivered a state
    std::unique_ptr<PluginEngine> engine_;
    std::atomic<PluginEngine*> playing_engine_ = nullptr;

    mutable std::mutex mutex_; // guards all below, for a few instructions
    WindowPlace place_;
    Bytes held_state_; // the project's, while no phrase has taken it

    // The EditCount of the phrase that the user saw in place of the held one. As long as nobody changes it,
    // looking at the editor costs the project nothing.
    uint32_t shown_instead_ = 0;
};
