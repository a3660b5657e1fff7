#pragma once

#include "music/ticks.h"

class PString;
class Song;

// Writes a Standard MIDI File: a first track with the title, the tempo and the time signature, then
// `track_count` more. With a song, the first also tells where these change, and the others are the song's
// tracks, all as far as Song::export_settings say; without one they are empty.
// 0, or -1: then the file is as it was before.
int write_midi_file(const PString& path, int track_count, float tempo, Song* song, const PString& title,
    TimeSignature signature);
