#pragma once

#include "context/context_options.h"
#include "context/core/phrase_harmony.h"
#include "context/operations/voicing_search.h"
#include "music/ticks.h"

// The notes under one chord, sorted by the tones of the chord that lie in the allowed range. Voicing changes
// only these: other notes, such as a melody above the range, stay.
struct note_section {
    struct Candidate : VoicingTask::Tone {
        TArray<int> events; // the notes that play it; with none it is not voiced
        bool is_locked = false; // one of them is
    };

    TickRange ticks;
    bool has_notes = false; // of any pitch
    std::vector<Candidate> candidates; // rising

    // These give the lowest such candidate that is voiced, or null.
    const Candidate* FirstVoicedCandidate() const;
    const Candidate* FindVoicedCandidate(int degree) const;
    const Candidate* FindCandidateByDegree(int degree) const; // else of the next lower, else higher, degree
};

// One for each chord. The notes are absolute.
std::vector<note_section> collect_note_sections(
    const PhraseNoteList& notes, const PhraseHarmony& harmony, const ContextOptions& options);
