#pragma once

#include "phrase/notes/note_list.h"

#include <memory>

class MidiFileImport;
class PString;
class Song;
class SongFragment;
class Track;
struct Instrument;
struct PMIDITrackInfo;

// What songs made from MIDI files have in common. `first` is the tick of the song where they begin.

// One section with the file's last tempo and metre, in C major, and no tracks yet.
std::shared_ptr<Song> make_imported_song(const MidiFileImport& file, const PString& title, int length);

// Divides that section where the file changes its tempo or metre.
void follow_time_changes(Song& song, const MidiFileImport& file);

// Divides the last section of such a song and gives the new end. It may begin there already. Null behind the
// song.
SongFragment* begin_section(Song& song, int tick);

// In ticks of the song. Notes of one pitch that would begin together there are one.
PhraseNoteList import_notes(const MidiFileImport& file, const PMIDITrackInfo& track, int first, int length);

// Appends a track with the name, channel and program of the imported one.
Track* add_imported_track(Song& song, const PMIDITrackInfo& track, Instrument instrument);
