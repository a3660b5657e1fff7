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

// The steps from the contents of a MIDI file to a song that MidiFileImport::BuildSong and
// MidiImportContext::BuildSong share.

// A song of one section, with the file's last tempo and metre, in C major, and no tracks yet.
std::shared_ptr<Song> make_imported_song(const MidiFileImport& file, const PString& title, int length);

// Divides that section where the file changes its tempo or metre.
void follow_time_changes(Song& song, const MidiFileImport& file);

// Gives the section that begins at the tick, splitting the song's last section there if need be. Null when
// the tick lies behind the song.
SongFragment* begin_section(Song& song, int tick);

// The notes of a track in song ticks, counted from `first`. Notes of one pitch that land on the same tick are
// merged.
PhraseNoteList import_notes(const MidiFileImport& file, const PMIDITrackInfo& track, int first, int length);

// Appends a track with the name, channel and program of the imported one.
Track* add_imported_track(Song& song, const PMIDITrackInfo& track, Instrument instrument);
