#pragma once

#include <cstdint>
#include <functional>

class PhraseInstance;
struct PhraseNoteEvent;
struct VariationRange;

// Finds out for every note where the next one begins, without looking at all later notes each time.

// A number that is equal for notes of which PhraseNoteEvent::SamePitch is true, to sort them by pitch. Notes
// that are never the same as another have `no_pitch_key`.
int64_t pitch_key(const PhraseNoteEvent& event);
constexpr int64_t no_pitch_key = -1;

enum class NextNote { any, of_same_pitch };

// `next_start` counts from the phrase's position. Notes come from the last to the first, and must not be
// moved.
using NextStartVisitor = std::function<void(PhraseInstance& phrase, PhraseNoteEvent& event, int next_start)>;

// The next note is the first that begins at this one's end or later. Without one it is the list's end.
void for_each_next_start(PhraseInstance& phrase, NextNote next, const NextStartVisitor& visit);

// For the phrases that the range holds. The next note is the earliest with a later nominal position, also in
// the phrases that follow on the track. Without one it is the phrase's end.
void for_each_next_start(VariationRange& range, NextNote next, const NextStartVisitor& visit);
