#pragma once

class PMessage;

// The colours of the process, between two runs.

// Leaves the colour manager with the editor's entries under their names. Settings that no editor has stored
// yet may hold a theme that lacks some of them: it gives way to the usual one.
void load_theme(const PMessage& settings);

void store_theme(PMessage& settings);
