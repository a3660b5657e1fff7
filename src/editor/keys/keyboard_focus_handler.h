#pragma once

#include "framework/fourcc.h"
#include "framework/string.h"

#include <deque>
#include <functional>
#include <vector>

class PMessage;

// A group of actions that are offered together.
struct focus_info {
    uint32_t id = 0;
    bool accepts_global = false; // the global actions of other groups work while it is the current one
    PString name;
};

// Something that a key does.
struct action_info {
    uint32_t focus_id = 0;
    uint32_t action_id = 0; // the code of its command
    bool is_global = false;
    PString name;
    int key = 0; // see ui_key_code; 0 = none
    int modifiers = 0; // only those of `shortcut_modifiers`
    int midi_trigger = 0; // shortcut files carry it along
};

// Shift, Ctrl, Alt and the system key. Locks and sides make no difference to a shortcut.
constexpr int shortcut_modifiers = 0xF;

// The editor's shortcuts: which key runs which action. It knows no window.
class KeyboardFocusHandler {
public:
    static constexpr uint32_t main_group = fourcc("qvne");

    // Runs an action whose key was pressed. False declines it.
    using Callback = std::function<bool(const action_info&)>;

    explicit KeyboardFocusHandler(Callback run_action) : run_action_(std::move(run_action)) { }

    // Groups and actions. Their order is that of the search for a key, of the page and of the files.

    void AddFocusGroup(focus_info group) { groups_.push_back(std::move(group)); }
    void AddAction(
        uint32_t action_id, std::string_view name, int key, int modifiers, uint32_t focus_id = main_group);

    const std::vector<focus_info>& Groups() const { return groups_; }
    PString GetFocusGroupName(uint32_t focus_id) const; // "Global" for an unknown one

    // They stay at their addresses. Change their keys freely.
    std::deque<action_info>& Actions() { return actions_; }
    const std::deque<action_info>& Actions() const { return actions_; }

    bool SelectMainFocusGroup(); // false: it was the current one already
    bool is_focus_enabled = true; // else no group is current, and only global actions can be found

    // Keys

    // Looks among the current group's own actions, then its global ones, then all global ones. Backspace and
    // Delete stand in for each other. True when an action ran.
    bool HandleKey(int key, int modifiers) const;

    // A warning when some action has this key already, else nothing.
    PString CheckConflict(uint32_t focus_id, int key, int modifiers) const;

    static PString KeyText(const action_info& action); // "Ctrl+Shift+Right"

    // Storing

    void WriteBindings(PMessage& message) const;

    // Records of unknown actions are skipped, and actions without a record keep their keys. False, and no
    // change, when there is no record or one is incomplete.
    bool ReadBindings(const PMessage& message);

    // A table for people to read. False when the file can't be written.
    bool ExportHTML(const PString& path) const;
    bool ExportHTMLTwoColumns(const PString& path) const;

private:
    Callback run_action_;
    std::vector<focus_info> groups_;
    std::deque<action_info> actions_;
    uint32_t current_group_ = 0;
    size_t current_index_ = 0;
};
