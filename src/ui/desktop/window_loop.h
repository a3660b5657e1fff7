#pragma once

#include "ui/desktop/input/key_input.h"
#include "ui/desktop/input/modifier_query.h"
#include "ui/desktop/window_style.h"

#include <cstdint>
#include <memory>
#include <span>
#include <vector>

class DropWindow;
class NativeWindow;
class SDLSession;
class WindowClient;
union _XEvent;

// What the user-interface thread does between calls: gives each window its events and its frames. It sleeps
// while nobody touches a window.
class WindowLoop {
public:
    static constexpr int64_t frame_us = 17'000;

    // Null without a display.
    static std::unique_ptr<WindowLoop> Start();
    ~WindowLoop();

    std::shared_ptr<NativeWindow> Open(
        NativeHandle host, int width, int height, WindowClient& client, const WindowStyle& style = {});
    void Close(const std::shared_ptr<NativeWindow>& window);

    void GiveKeyBack(KeyTarget& window, const RawKey& key) { keys_.GiveBack(window, key); }

    // Handles what came, and paints when it is time. Times are those of platform::steady_us().
    void Run(int64_t now_us);

    // When to run again: as soon as one of the connections can be read, and at this time.
    std::span<const int> Connections() const { return connections_; }
    int64_t NextRun() const;

private:
    explicit WindowLoop(std::unique_ptr<SDLSession> session);
    void SettleTextInput();
    bool HandleEvents(int64_t now_us); // true when there were any
    bool NeedsFrames() const;
    void HandleX11Event(const _XEvent& event, int64_t now_us);
    void HandleKey(const std::shared_ptr<NativeWindow>& window, const _XEvent& event, int64_t now_us);
    void HandleDrag(NativeHandle handle, const DragEvent& event);
    void TellOfQuitRequest();
    void LoseWindow(const std::shared_ptr<NativeWindow>& window);

    std::unique_ptr<SDLSession> session_;
    ModifierQuery modifiers_;
    std::unique_ptr<DropWindow> drops_; // null when X refuses it
    std::vector<int> connections_;
    std::vector<std::shared_ptr<NativeWindow>> windows_; // copied to go through it: clients may close theirs
    KeyInput keys_;
    int64_t next_frame_us_ = 0;
    int64_t followed_until_us_ = 0;
};
