#pragma once

#include "framework/geometry.h"
#include "framework/string.h"
#include "views/roll/paint/label_fonts.h"
#include "views/roll/roll_style.h"

#include <cstdint>

class Scale;
struct PBufferWindow;
struct PhraseNoteEvent;

// What a note says, without its lock.
struct NoteLabel {
    PString text;
    PString short_text; // for a note that is too narrow for the other
};
NoteLabel note_label(const PhraseNoteEvent& note, NoteLabelMode mode, const Scale& scale);

// Writes into notes during one painting. Hold the font engine meanwhile. No text is ever cut off, since what
// is left of "Eb4" would name another note.
class NoteLabels {
public:
    NoteLabels(NoteLabelMode mode, const Scale& scale, LabelFonts& fonts);

    bool HasLabel(const PhraseNoteEvent& note, const PRect& rect) const;
    void Draw(PBufferWindow& buffer, const PhraseNoteEvent& note, const PRect& room, uint32_t color);

private:
    struct Measured {
        NoteLabel label;
        const PFont* font = nullptr;
        float width = 0;
        float short_width = 0;
    };
    const Measured& Measure(const PhraseNoteEvent& note, const PFont& font);

    const NoteLabelMode mode_;
    const Scale& scale_;
    LabelFonts& fonts_;
    std::array<Measured, 128> names_; // by pitch, as they were needed last
    Measured other_;
};
