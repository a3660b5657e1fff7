#pragma once

#include "framework/geometry.h"
#include "framework/string.h"
#include "views/roll/roll_style.h"

#include <array>
#include <cstdint>

class Scale;
struct PBufferWindow;
struct PFont;
struct PhraseNoteEvent;

// What a note says in this mode, without its lock.
PString note_label(const PhraseNoteEvent& note, NoteLabelMode mode, const Scale& scale);

// Writes into notes during one painting. Hold the font engine meanwhile.
class NoteLabels {
public:
    NoteLabels(NoteLabelMode mode, const Scale& scale, const PFont* font);

    bool HasLabel(const PhraseNoteEvent& note, float width) const;
    void Draw(PBufferWindow& buffer, const PhraseNoteEvent& note, const PRect& room, uint32_t color);

private:
    const PString& TextOf(const PhraseNoteEvent& note);

    const NoteLabelMode mode_;
    const Scale& scale_;
    const PFont* const font_; // null: nothing is written
    std::array<PString, 128> names_; // of those that were needed so far
    PString other_text_;
};
