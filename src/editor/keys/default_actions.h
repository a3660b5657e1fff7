#pragma once

class KeyboardFocusHandler;

// Adds the group "Quorvane" and makes it current. Its actions are commands of QuorvaneContext, with the keys
// that every editor begins with.
void add_default_actions(KeyboardFocusHandler& keys);
