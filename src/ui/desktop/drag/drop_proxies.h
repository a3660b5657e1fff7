#pragma once

#include "ui/desktop/drag/xdnd_connection.h"

#include <vector>

union _XEvent;

// Programs that drag something speak to top-level windows alone, so they would never find ours inside the
// host's. This leads them to the connection's window instead, and in the end leaves the host's windows as
// they were.
class DropProxies {
public:
    explicit DropProxies(XdndConnection& connection) : connection_(connection) { }
    ~DropProxies();

    // One of our windows, already in its place.
    void Add(NativeHandle window);
    void Remove(NativeHandle window);

    // Hosts show, move and change their windows at any time.
    void HandleEvent(const _XEvent& event);

    // Which of ours is seen at a point of the screen, inside the window that a message is meant for.
    struct Place {
        NativeHandle window = 0; // 0 = none
        PPoint at; // in that window
    };
    Place Find(NativeHandle target, int x, int y) const;

    struct Member {
        NativeHandle window;
        NativeHandle top_level; // the host's around it
    };
    const std::vector<Member>& Members() const { return members_; }

    // Who takes what is dropped on the host's own part of that window; 0 = nobody.
    NativeHandle FindHost(NativeHandle target) const;

private:
    struct TopLevel {
        NativeHandle window;
        NativeHandle proxy_before;
        bool takes_drops; // without a proxy
        unsigned long own_change; // the request by which we said that it does
    };

    void Update();
    NativeHandle FindTopLevel(NativeHandle window) const;
    void Occupy(NativeHandle window);
    bool GiveBack(const TopLevel& top_level);
    void HandleChange(NativeHandle window, unsigned long property, unsigned long request);

    XdndConnection& connection_;
    std::vector<Member> members_;
    std::vector<TopLevel> top_levels_;
};
