#include "editor/keys/default_actions.h"

#include "editor/keys/keyboard_focus_handler.h"
#include "ui/desktop/input/keyboard.h"

namespace {

struct DefaultAction {
    uint32_t command;
    const char* name;
    int key;
    int modifiers = 0;
};

constexpr int ctrl = ModifierKey::ctrl;

constexpr DefaultAction default_actions[] = {
    {fourcc("ME>>"), "Start/stop playback", NamedKey::space},
    {fourcc("ME2>"), "Start/stop playback with composition", NamedKey::space, ctrl},
    {fourcc("MElo"), "Toggle loop playback", 'L'},
    {fourcc("seal"), "Select all", 'A', ctrl},
    {fourcc("dese"), "Deselect all", 'D', ctrl},
    {fourcc("remo"), "Delete selection", NamedKey::forward_delete},
    {fourcc("Lock"), "Lock selection", 'K'},
    {fourcc("UnLk"), "Unlock selection", 'U'},
    {fourcc("UnLA"), "Unlock all notes", 'U', ctrl},
    {fourcc("InvH"), "Invert selection horizontally", 'H'},
    {fourcc("InvV"), "Invert selection vertically", 'V'},
    {fourcc("mvlt"), "Move selection left by 'snap'", NamedKey::left},
    {fourcc("mvrt"), "Move selection right by 'snap'", NamedKey::right},
    {fourcc("mvup"), "Transpose selection up by a scale step", NamedKey::up},
    {fourcc("mvdn"), "Transpose selection down by a scale step", NamedKey::down},
    {fourcc("HUnd"), "Undo", 'Z', ctrl},
    {fourcc("HRed"), "Redo", 'Y', ctrl},
};

}

void add_default_actions(KeyboardFocusHandler& keys)
{
    keys.AddFocusGroup({.id = KeyboardFocusHandler::main_group, .name = "Quorvane"});
    keys.SelectMainFocusGroup();
    for (const DefaultAction& action : default_actions)
        keys.AddAction(action.command, action.name, action.key, action.modifiers);
}
