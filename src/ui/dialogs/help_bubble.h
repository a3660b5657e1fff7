#pragma once

class UIString;
class UIWindowBase;

// Gives a window the means to show pop-up help: a bubble beside the pointer, or, with HelpMode::status_line,
// the text of an element, for as long as that lives. The window's SetHelpMode switches help on.
void install_help(UIWindowBase& window, UIString* status_line = nullptr);
