#pragma once

#include "context/phrase_state.h"

#include <atomic>
#include <mutex>

class QuorvaneContext;

// Notices when the user has changed what a project keeps of a context: the phrase with its groove, the
// options of the operations, the tempo or the signature. What follows the host doesn't count; nor do the
// selection, the loop and the display options.
class UserChanges {
public:
    explicit UserChanges(QuorvaneContext& context);

    // Whether there were any since the last call. From any thread; it never waits for an operation.
    bool Take();

    // In place of the context's own, so that the new tempo isn't taken for the user's. On the audio thread.
    bool SetHostTempo(float tempo);

private:
    bool TakeTempo();
    bool TakeSignature(TimeSignature before, TimeSignature now);

    QuorvaneContext& context_;
    std::atomic<float> known_tempo_;
    std::atomic<bool> is_setting_host_tempo_ = false;

    std::mutex mutex_; // guards all below
    std::shared_ptr<const PhraseState> known_;
    std::optional<TimeSignature> followed_signature_; // the host's, when the phrase last agreed with it
};
