#pragma once

#include "ui/dialogs/bubbles.h"

#include <optional>

// One of the texts of a notification. It is never markup.
struct NotificationText {
    PString text;
    float size = 20; // in points. Of the first text 16 and 20 stand for 24; up to 0 is the system font.
    uint32_t color = 0xFF000000;
};

// What the editor tells the user in the middle of its window, for some seconds.
struct Notification {
    static constexpr uint32_t warning = 0xFFEE6688;
    static constexpr uint32_t advice = 0xFF88AAEE;

    uint32_t background = advice;
    NotificationText first;
    std::optional<NotificationText> second = {};
    float radius = 8;
    float padding = 10;
};

LayerId show_notification(UIWindowBase& window, const Notification& notification);
