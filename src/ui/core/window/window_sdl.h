#pragma once

#include "ui/core/window/window.h"
#include "ui/desktop/platform_window.h"

#include <mutex>

class PApplication;

// A window of elements on the real desktop. It is open while a PlatformWindow shows it: one that its owner
// attaches, as the plug-in does with that inside the host's, or one of its own.
class UIWindowSDL : public UIWindowBase {
public:
    // The application, if there is one, must outlive the window: it is told when the program is asked to end.
    UIWindowSDL(const char* name, WindowSize size, PApplication* application, Options options = {});
    ~UIWindowSDL() override; // never on the user-interface thread, and after Detach()

    // What the PlatformWindow is to be opened with.
    WindowClient& Client();

    // On the user-interface thread. The platform window must stay until Detach(), which waits for nobody.
    void Attach(PlatformWindow& platform);
    void Detach();

    // In place of those: a window of its own, until this one is deleted. When the user closes it the looper
    // gets '_QRQ'. False when there is no display.
    bool OpenOwnWindow(const WindowStyle& style);

    // The one that the open window uses; empty when it does without.
    PString RenderDriver() const;

    PRect GetScreenFrame() const override;
    PRect GetMonitorFrame() const override;
    void MoveTo(float x, float y) override;
    bool IsEmbedded() const override;
    uintptr_t GetNativeHandle() const override;

    PString GetTitle() const override;
    void SetTitle(const PString& title) override;
    void ShowPlatformWindow() override;
    void Hide() override;
    void Raise() override;
    bool IsMinimized() const override;
    void Restore() override;
    void SetAlwaysOnTop(bool on_top) override;
    void SetOpacity(float opacity) override;
    void AwaitDialog(int process) override;

    int GetModifiers() const override;
    void SetClipboardText(const PString& text) override;
    void AskForClipboardText(std::function<void(PString)> answer) override;

private:
    class Events;

    void RequestFrame() override;
    void Present(const PBufferWindow& pixels, const PRect& damage) override;
    void PresentPopup(LayerId popup, const PBufferWindow& pixels) override;
    void ClosePopup(LayerId popup) override;
    void AskForSize(int width, int height) override;
    void ApplySizeLimits(const WindowLimits& limits) override;
    void ShowCursor(CursorKind cursor) override;
    void UseKeyboard(KeyboardUse use) override;
    void GiveKeyBack(const KeyEvent& key) override;
    void BeginFileDrag(
        std::vector<std::string> paths, const DragImages& images, std::function<void(bool)> ended) override;
    void CancelFileDrag() override;

    // Calls a method of the platform window, which only posts. While closed: nothing, and an empty result.
    template <typename Method, typename... Arguments>
    auto Tell(Method method, Arguments&&... arguments) const;

    std::unique_ptr<Events> events_;
    std::unique_ptr<PlatformWindow> own_window_;

    mutable std::mutex link_mutex_; // guards all below, which any of the window's threads may use
    PlatformWindow* platform_ = nullptr;
    ScreenPlace place_;
    WindowLimits limits_; // like the title, for the next platform window too
    PString title_ = WindowStyle().title.c_str();
};
