#pragma once

#include "music/ticks.h"

#include <atomic>

// What the host says, and what the user has set about following it. All plug-ins of a process share one host:
// the plug-in writes these on whatever thread hears of it, songs read them.

// Quarter notes per minute, 0 until the host reports one. It is that of the plug-in that ran last, for those
// who have no plug-in to ask. Songs that follow it want to hear of a change: see Song::MarkTempoChanged.
inline std::atomic<float> host_tempo = 0;

// The numerator is up to 24; below 1 the host has not reported one.
inline std::atomic<TimeSignature> host_time_signature = TimeSignature{0, 4};

// When set, the song that follows the host starts at its own beginning, wherever the host starts, and ends or
// wraps at its own end.
inline std::atomic<bool> vst_use_relative_sync_to_host = false;

inline std::atomic<bool> export_chords_as_markers = false;
