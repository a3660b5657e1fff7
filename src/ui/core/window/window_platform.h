#pragma once

#include "framework/geometry.h"
#include "framework/string.h"
#include "ui/core/layers/layer.h"
#include "ui/desktop/input/cursor_kind.h"
#include "ui/desktop/input/keyboard_use.h"

#include <functional>
#include <string>
#include <vector>

struct PBufferWindow;

// Between which sizes the user may drag a window. -1 = no limit.
struct WindowLimits {
    float min_width = -1;
    float max_width = -1;
    float min_height = -1;
    float max_height = -1;

    bool operator==(const WindowLimits&) const = default;
};

// What hangs on the pointer during a drag. Each image may be missing.
struct DragImages {
    const PBufferWindow* image = nullptr;
    PPoint hot = {}; // the pointer's place, from the image's top left corner
    const PBufferWindow* copy_image = nullptr; // with one, Ctrl copies, Ctrl+Shift links, and all else moves
    const PBufferWindow* link_image = nullptr;
};

// What a window needs of the desktop. UIWindowSDL fills it for a real display, the tests' window for none.
// Calls come from any of the window's threads. None of them may wait for another thread or call back into the
// window before it returns, and all are harmless while the window is closed.
class WindowPlatform {
public:
    virtual ~WindowPlatform() = default;

    // Place and size

    virtual PRect GetScreenFrame() const = 0;
    virtual PRect GetMonitorFrame() const = 0; // of the monitor that shows the window, on the screen
    virtual void MoveTo(float x, float y) { }
    virtual bool IsEmbedded() const { return true; }
    virtual uintptr_t GetNativeHandle() const { return 0; }

    // A window of its own. One inside a host's ignores all this.

    virtual PString GetTitle() const { return {}; }
    virtual void SetTitle(const PString& title) { }
    virtual void ShowPlatformWindow() { }
    virtual void Hide() { }
    virtual void Raise() { }
    virtual bool IsMinimized() const { return false; }
    virtual void Restore() { }
    virtual void SetAlwaysOnTop(bool on_top) { }
    virtual void SetOpacity(float opacity) { }

    // Has the window manager keep the dialog that another process will show above this window. 0 = that
    // process has ended.
    virtual void AwaitDialog(int process) { }

    // Keyboard and clipboard

    // The bits of ModifierKey that are held now.
    virtual int GetModifiers() const = 0;

    virtual void SetClipboardText(const PString& text) = 0;

    // The answer comes later, on any thread, or never: hand it on through a WindowHandle.
    virtual void AskForClipboardText(std::function<void(PString)> answer) = 0;
};

// The operations of the desktop that only the window itself calls, under the same rules.
class WindowSurface {
public:
    virtual ~WindowSurface() = default;

    // Has UIWindowBase::Frame() called soon, on the user-interface thread. The window's threads stand still
    // until then, so no request may get lost while the window is open.
    virtual void RequestFrame() = 0;

    // Shows the damaged part of the window's pixels, which are valid during the call only.
    virtual void Present(const PBufferWindow& pixels, const PRect& damage) = 0;

    // The same for a pop-up layer, in a window of its own that the first call makes. pixels.Area() is its
    // place in the coordinates of this window, and may change. While there is one, this window grabs pointer
    // and keyboard.
    virtual void PresentPopup(LayerId popup, const PBufferWindow& pixels) = 0;
    virtual void ClosePopup(LayerId popup) = 0;

    // The answer, if any, is UIWindowBase::OnResize().
    virtual void AskForSize(int width, int height) = 0;
    virtual void ApplySizeLimits(const WindowLimits& limits) { }

    virtual void ShowCursor(CursorKind cursor) = 0;

    // Called when the use changes: the window knows who wants the keyboard.
    virtual void UseKeyboard(KeyboardUse use) = 0;
    virtual void GiveKeyBack(const KeyEvent& key) = 0;

    // Drags files to other programs, until the button is released or the drag is cancelled. The images are
    // valid during the call only. `ended` is called once, later, on any thread.
    virtual void BeginFileDrag(
        std::vector<std::string> paths, const DragImages& images, std::function<void(bool taken)> ended) = 0;
    virtual void CancelFileDrag() = 0;
};
