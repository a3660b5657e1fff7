#pragma once

#include "ui/desktop/input/input_events.h"
#include "ui/desktop/x11_errors.h"

#include <array>
#include <memory>

struct _XDisplay;

// The names of XDND, by which programs on X11 drag things to each other: the source sends messages to the
// window under the pointer, or to a proxy that takes them for it, and offers its data as a selection.
struct XdndAtoms {
    explicit XdndAtoms(_XDisplay* display);

    // Properties of windows.
    unsigned long aware; // takes part; holds the version
    unsigned long proxy; // the window that takes the messages
    unsigned long managed; // by a window manager

    // Messages of the source, then the answers.
    unsigned long enter, position, leave, drop;
    unsigned long status, finished;

    unsigned long selection;
    unsigned long copy; // what is to be done with the files
    unsigned long targets; // asks for the types that are offered, as Wayland compositors do
    unsigned long uri_list;
    unsigned long in_parts; // more than one message can hold
};

// One side of it, on an X connection of its own.
class XdndConnection {
public:
    static constexpr int version = 5;

    // Null when X refuses.
    static std::unique_ptr<XdndConnection> Open();
    ~XdndConnection();
    XdndConnection(const XdndConnection&) = delete;

    _XDisplay* const display;
    const XdndAtoms atoms;
    const NativeHandle window; // speaks for us; nobody sees it

    // From now on X tells of the window's end, and of changes to its place and properties. False when it has
    // gone already.
    bool Watch(NativeHandle other);

    // `target` is the window that the message is meant for, `receiver` the one that takes it.
    void Send(
        NativeHandle receiver, NativeHandle target, unsigned long message, const std::array<long, 5>& data);

    // A property that is a single number; 0 when there is none.
    unsigned long ReadNumber(NativeHandle other, unsigned long property);
    void WriteNumber(NativeHandle other, unsigned long property, unsigned long number);

    // A proxy names itself, too. What names another, or has gone, is a leftover of a program that has ended.
    bool IsProxy(NativeHandle other) { return other && ReadNumber(other, atoms.proxy) == other; }

private:
    explicit XdndConnection(_XDisplay* open_display);

    X11ErrorGuard errors_;
};
