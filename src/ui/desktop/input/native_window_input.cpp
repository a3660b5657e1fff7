#include "ui/desktop/input/modifier_query.h"
#include "ui/desktop/native_window.h"
#include "ui/desktop/sdl_session.h"

#include <X11/Xlib.h>

namespace {

PPoint point(int x, int y)
{
    return {static_cast<float>(x), static_cast<float>(y)};
}

int held_buttons(unsigned state)
{
    return (state & Button1Mask ? pointer_left : 0) | (state & Button2Mask ? pointer_middle : 0)
        | (state & Button3Mask ? pointer_right : 0);
}

int button_bit(unsigned x11_button)
{
    constexpr int bits[] = {0, pointer_left, pointer_middle, pointer_right};
    return x11_button < std::size(bits) ? bits[x11_button] : 0;
}

// The nearest window, from the host's upwards, in which somebody listens to the keyboard.
Window find_key_listener(Display* display, Window host)
{
    Window window = host;
    for (;;) {
        XWindowAttributes attributes;
        if (!XGetWindowAttributes(display, window, &attributes))
            return host;
        if (attributes.all_event_masks & KeyPressMask)
            return window;
        Window root = None, parent = None, *children = nullptr;
        unsigned count;
        XQueryTree(display, window, &root, &parent, &children, &count);
        if (children)
            XFree(children);
        if (parent == root)
            return host;
        window = parent;
    }
}

}

void NativeWindow::HandleEvent(const XEvent& event)
{
    switch (event.type) {
    case MotionNotify:
        return pointer_.Move(point(event.xmotion.x, event.xmotion.y));
    case EnterNotify:
        return pointer_.Enter(point(event.xcrossing.x, event.xcrossing.y));
    case LeaveNotify:
        return pointer_.Leave(point(event.xcrossing.x, event.xcrossing.y));
    case ButtonPress:
    case ButtonRelease:
        return HandleButton(event);
    case ConfigureNotify:
        size_ = {event.xconfigure.width, event.xconfigure.height};
        return;
    case Expose:
        return pixels_.ShowAll();
    }
}

void NativeWindow::HandleButton(const XEvent& event)
{
    const XButtonEvent& button = event.xbutton;
    if (button.button >= Button4 && button.button <= 7)
        return HandleWheel(event);
    PPoint at = point(button.x, button.y);
    if (event.type == ButtonPress)
        pointer_.Press(button_bit(button.button), at, modifier_keys_at(event.xbutton.state),
            static_cast<uint32_t>(button.time));
    else
        pointer_.Release(button_bit(button.button), at);
    is_keyboard_settled_ &= !wants_keyboard_; // window managers give it to the host at each click
}

// X sees a wheel as buttons: 4 and 5 turn up and down, 6 and 7 sideways.
void NativeWindow::HandleWheel(const XEvent& event)
{
    static uint32_t last_ms = 0;
    constexpr uint32_t pause_ms = 12;
    uint32_t now_ms = static_cast<uint32_t>(event.xbutton.time);
    if (event.type != ButtonPress || event.xbutton.button > Button5 || now_ms - last_ms < pause_ms)
        return;
    last_ms = now_ms;
    pointer_.ReportMove();
    float delta = event.xbutton.button == Button4 ? 1 : -1;
    if (window_)
        client_.OnWheel(
            {point(event.xbutton.x, event.xbutton.y), delta, modifier_keys_at(event.xbutton.state)});
}

// While a button is held: another program may take the pointer, and then no event tells of the release.
void NativeWindow::AskPointer()
{
    Window root, child;
    int root_x, root_y, x, y;
    unsigned state;
    if (XQueryPointer(session_.XDisplay(), handle_, &root, &child, &root_x, &root_y, &x, &y, &state))
        pointer_.Update({point(x, y), held_buttons(state)});
}

void NativeWindow::AskForKeyboard(bool is_wanted)
{
    wants_keyboard_ = is_wanted;
    is_keyboard_settled_ = false;
    SettleKeyboard();
}

// When the keyboard changes hands, SDL lets go of the pointer: nobody would hear of a held button's release.
void NativeWindow::SettleKeyboard()
{
    if (!window_ || is_keyboard_settled_ || pointer_.IsHeld())
        return;
    is_keyboard_settled_ = true;
    wants_keyboard_ ? keyboard_.Take() : keyboard_.Return();
}

void NativeWindow::LendPointer()
{
    is_pointer_lent_ = true;
    XUngrabPointer(session_.XDisplay(), CurrentTime);
    XSync(session_.XDisplay(), False);
}

bool NativeWindow::UseKey(const KeyEvent& event)
{
    pointer_.ReportMove(); // the key may be meant for what is under it
    return window_ && client_.OnKey(event);
}

void NativeWindow::PassKeyOn(const RawKey& key, KeyStroke stroke)
{
    if (!window_ || !host_)
        return;
    Display* display = session_.XDisplay();
    XEvent event{};
    event.xkey.type = stroke == KeyStroke::press ? KeyPress : KeyRelease;
    event.xkey.display = display;
    event.xkey.window = find_key_listener(display, host_);
    event.xkey.root = DefaultRootWindow(display);
    event.xkey.time = key.time_ms;
    event.xkey.state = key.state;
    event.xkey.keycode = key.code;
    event.xkey.same_screen = True;
    XSendEvent(display, event.xkey.window, False, NoEventMask, &event); // to the program that made the window
    XFlush(display);
}
