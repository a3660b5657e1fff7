#pragma once

#include "context/context_options.h"
#include "context/core/scale_shading.h"
#include "music/progressions/progression.h"
#include "music/scales/scale.h"
#include "music/ticks.h"
#include "phrase/notes/note_list.h"
#include "phrase/rhythm/beat_timing.h"
#include "transforms/markov/markov_settings.h"

#include <memory>
#include <optional>

// All that can be shown of a QuorvaneContext, as it was after one call. It never changes, so reading it takes
// no lock. No pointer is null, and what a call left alone keeps its pointer.
struct PhraseState {
    // In order, absolute, and resolved against the chords and the scale. Its length is the phrase's.
    std::shared_ptr<const PhraseNoteList> notes;

    // Laid end to end over that length. One that was dragged shut has the length 0.
    std::shared_ptr<const ChordProgression> chords;

    std::shared_ptr<const ScaleShading> shading;
    std::shared_ptr<const TArray<Scale>> candidate_scales; // that fit the dropped file, the best first
    std::shared_ptr<const PhraseNoteList> rhythm_source; // without notes until a file is dropped for it
    PString rhythm_source_name;

    Scale scale;
    TimeSignature signature = {4, 4}; // always valid, and the groove's
    BeatTiming groove;
    ContextOptions options; // within their ranges
    MarkovSettings markov;

    std::optional<TickRange> loop_range; // inside the phrase, never empty
    bool loops = false;
    bool is_monophonic = true; // as it is meant: a legato line is
    bool can_undo = false;
    bool can_redo = false;
    uint32_t edit_count = 0; // of notes, chords and scale; selecting doesn't count
};

// What plays the phrase at this moment, and where.
struct Playback {
    enum class Source { nothing, preview, host };

    Source source = Source::nothing;
    int tick = 0; // the cursor's while nothing plays
};
