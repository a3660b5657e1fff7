#pragma once

#include "song/files/midi_file_contents.h"

#include <string_view>

class Track;

// One track and channel of a dropped file, and what kind of music it is.
struct MIDITrackInfo : PMIDITrackInfo {
    std::string_view kind = "Empty"; // or "Monophonic", "Polyphonic", "Percussion", "Probably percussion"
    bool used = false; // has notes
    bool analysed = false; // its notes count when the chords are detected

    // In song ticks, from the quarter note in which the first note starts to the one in which the last one
    // ends
    int start = 0;
    int end = 0;

    void Classify(const MidiFileImport& file);
};

enum class ImportHarmony {
    none, // the notes keep their pitches, in C major
    analysed, // the song gets the chords and the scale that are found in the file, and its melodies follow
              // them
};

// Makes a song of a MIDI file that the user dropped: it tells drums from melodies, leaves out the silence at
// the start, and can find the chords. MidiFileImport reads the notes for it.
class MidiImportContext {
public:
    // Gives an empty text on success, else an error message for the user.
    PString ReadMidiFile(const PString& path);

    std::vector<MIDITrackInfo> tracks;

    int64_t latest_end = 0; // of all notes, in the file's ticks

    // The earliest start and the latest end of the tracks, in song ticks. Those without notes start at 0.
    int first = 0;
    int last = 0;

    // A song of the tracks that have notes, from the first of them on: melodies, then drums. Only after a
    // file was read.
    std::shared_ptr<Song> BuildSong(ImportHarmony harmony) const;

private:
    void ClassifyTracks();
    void Analyse(Song& song, int begin) const;
    Track* AddTrack(Song& song, const MIDITrackInfo& track, int begin, int length) const;

    MidiFileImport file_;
    PString file_name_;
};
