#pragma once

#include "plugin/state_chunk.h"
#include "ui/desktop/input/input_events.h"

#include <functional>
#include <memory>
#include <mutex>
#include <optional>

class HostedEditor;
class PlatformWindow;
class PMessage;
class UIThread;

// The editor, and the window in which the host shows it for a while. The editor is made at the first opening
// and stays when the window closes. The thread of the host's windows opens and closes; the user-interface
// thread does the work.
class EditorWindow {
public:
    EditorWindow();
    ~EditorWindow(); // deletes the editor
    EditorWindow(const EditorWindow&) = delete;

    // Starts the user interface, which runs from then on. False without a display.
    bool Start();

    // After Start(). All plug-ins of the process share one theme. Only the first loads it: the settings of a
    // later one are older than what the user may have chosen since.
    void LoadTheme(const PMessage& settings);
    void StoreTheme(PMessage& settings) const;

    // After Start(). An open window gives way to the new one. Left and top count only without a parent. False
    // when there is no window.
    bool Open(NativeHandle parent, const WindowPlace& place,
        const std::function<std::unique_ptr<HostedEditor>()>& make_editor);
    void Close(); // also from the application's thread

    // The editor ends on the calling thread: it may wait for threads of its own, and the user-interface
    // thread must not.
    void DeleteEditor();

    // Of the open window, if there is one
    std::optional<WindowSize> TakeAskedSize(); // what the editor would like
    void Resize(WindowSize size);

    std::optional<WindowPlace> Place() const; // none while the size can't be the user's

    // For the next time: none also when the size is the host's
    std::optional<WindowPlace> PlaceToKeep() const;

    // For the editor, if there is one. From any thread: nobody waits for it.
    void Send(const PMessage& message);
    bool ShowError(const char* text); // false when no window is open in which the user could read it

private:
    struct Resources; // fonts and colours
    std::shared_ptr<UIThread> Thread() const;
    void Post(std::function<void(HostedEditor&)> call);
    template <typename Work> void Call(Work work) const;
    void CloseWindow();

    mutable std::mutex thread_mutex_;
    std::shared_ptr<UIThread> thread_;
    std::unique_ptr<Resources> resources_;

    std::unique_ptr<HostedEditor> editor_; // only for the user-interface thread
    std::mutex window_mutex_; // for changing the next, and for reading it elsewhere
    std::unique_ptr<PlatformWindow> window_;
};
