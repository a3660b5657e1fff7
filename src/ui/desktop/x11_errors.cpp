#include "ui/desktop/x11_errors.h"

#include <X11/Xlib.h>
#include <cstdio>
#include <mutex>
#include <vector>

struct X11Errors {
    static bool Swallow(Display* display, const XErrorEvent& error);
    static int Handle(Display* display, XErrorEvent* error);

    inline static std::mutex mutex;
    inline static std::vector<X11ErrorGuard*> guards;
    inline static XErrorHandler before = nullptr;
};

bool X11Errors::Swallow(Display* display, const XErrorEvent& error)
{
    std::lock_guard lock(mutex);
    for (X11ErrorGuard* guard : guards) {
        if (guard->connection_ != ConnectionNumber(display))
            continue;
        guard->had_error_ = true;
        if (error.error_code != BadWindow) // others close theirs when they like
            std::fprintf(stderr, "X11 error %d of request %d.%d on 0x%lx\n", error.error_code,
                error.request_code, error.minor_code, error.resourceid);
        return true;
    }
    return false;
}

int X11Errors::Handle(Display* display, XErrorEvent* error)
{
    // A handler that came after ours may go on to it, and be the one that ours found when it came again.
    static thread_local bool is_passing_on = false;
    if (Swallow(display, *error) || is_passing_on)
        return 0;
    XErrorHandler next;
    {
        std::lock_guard lock(mutex);
        next = before;
    }
    is_passing_on = true;
    int result = next ? next(display, error) : 0;
    is_passing_on = false;
    return result;
}

X11ErrorGuard::X11ErrorGuard(int connection) : connection_(connection)
{
    std::lock_guard lock(X11Errors::mutex);
    XErrorHandler current = XSetErrorHandler(X11Errors::Handle); // the host may have removed ours
    if (current != X11Errors::Handle)
        X11Errors::before = current;
    X11Errors::guards.push_back(this);
}

X11ErrorGuard::~X11ErrorGuard()
{
    std::lock_guard lock(X11Errors::mutex);
    std::erase(X11Errors::guards, this);
    if (!X11Errors::guards.empty())
        return;
    XErrorHandler current = XSetErrorHandler(X11Errors::before);
    if (current != X11Errors::Handle)
        XSetErrorHandler(current); // somebody came after us
}
