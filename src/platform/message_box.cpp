#include "platform/message_box.h"

#include <cstdio>
#include <mutex>

namespace platform {

namespace {

std::mutex lock;
MessageBox current;

}

void set_message_box(MessageBox show)
{
    std::lock_guard guard(lock);
    current = std::move(show);
}

void show_message_box(const std::string& title, const std::string& text)
{
    std::unique_lock guard(lock);
    MessageBox show = current;
    guard.unlock();
    if (show)
        show(title, text);
    else
        fprintf(stderr, "%s: %s\n", title.c_str(), text.c_str());
}

}
