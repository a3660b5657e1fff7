#pragma once

#include <string>

// Shows a text to the user in a window of its own. Returns when the user has closed it; on the user-interface
// thread, which shows it, at once. Without a display the text goes to standard error.
void show_message_window(const std::string& title, const std::string& text);

// As if the user had read all that are there. Who waits for one is released.
void close_message_windows();
