#pragma once

#include "framework/geometry.h"
#include "framework/string.h"

#include <optional>

class UIWindowBase;

// Dialogs that wait for the user's answer. Like all waits of a window they are for its input worker and its
// looper, and anything may have changed when they return.

// Lets the user edit a line of text, centred on the target or the window. Enter or a press elsewhere gives
// what was typed, Escape the first text. Empty when the window closes or nobody may wait.
PString prompt_text(
    UIWindowBase& window, std::string_view title, const PString& first_text, const PRect& target = {});

// The same for a caller to whom an empty text is an answer: nothing when the window closes.
std::optional<PString> prompt_answered_text(
    UIWindowBase& window, std::string_view title, const PString& first_text);

// The same for a path: the field is as wide as the window allows, and there is nothing unless the user
// accepted.
std::optional<PString> prompt_accepted_text(
    UIWindowBase& window, std::string_view title, const PString& first_text);

enum class Answer {
    none = -1, // the window closed, or nobody may wait
    yes,
    no,
    cancel,
    ok = yes,
};

// Title and text are never markup. Enter answers "OK" or "Yes", Escape "Cancel" or else "No"; a press outside
// does nothing.
Answer ask_ok_cancel(UIWindowBase& window, std::string_view title, std::string_view text);
Answer ask_yes_no(UIWindowBase& window, std::string_view title, std::string_view text);
Answer ask_yes_no_cancel(UIWindowBase& window, std::string_view title, std::string_view text);

enum class MessageKind { information, error };

// The same with one button. Where nobody may wait it returns at once and the box stays; while the window is
// closed the box is a window of its own.
void show_message_box(UIWindowBase& window, std::string_view title, std::string_view text,
    MessageKind kind = MessageKind::information);
