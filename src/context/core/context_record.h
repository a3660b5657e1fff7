#pragma once

#include "context/phrase_state.h"

class MarkovState;
class PBuffer;

// The working state of a QuorvaneContext as bytes, tagged "QVne": what a project, a saved phrase and the
// settings keep. The history, the loop, the clipboard and the rhythm source are not in it.

// Of the options it writes those that the table keeps in the record.
void write_context_record(PBuffer& target, const PhraseState& phrase, const ContextOptions& options,
    float tempo, const MarkovState& markov);

// What was read. It is whole, but its numbers may be anything.
struct ContextRecord {
    float tempo = 0;
    ContextOptions options; // those that aren't in the record have their defaults
    TimeSignature signature; // valid, and the groove's
    ChordProgression chords;
    Scale scale;
    std::optional<PhraseNoteList> notes;
    BeatTiming groove;
    std::unique_ptr<MarkovState> markov; // null when the record has none
};

// Nothing when the bytes are no such record, or one that is cut off within a part.
std::optional<ContextRecord> read_context_record(PBuffer& source);

// A groove by itself, as in a timing preset. Nothing also for one without a valid signature.
std::optional<BeatTiming> read_groove(PBuffer& source);
