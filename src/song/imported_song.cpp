#include "song/imported_song.h"

#include "song/midi_file_import.h"
#include "song/song.h"
#include "song/track.h"

#include <array>

static void set_time(SongFragment& root, const MidiFileImport& file)
{
    static constexpr float slowest = 10;
    static constexpr float fastest = 600;

    if (file.tempo >= slowest && file.tempo <= fastest)
        root.tempo = file.tempo;
    time_signature_set(root.time_signature, file.numerator < 1 ? 4 : file.numerator, file.denominator);
}

std::shared_ptr<Song> make_imported_song(const MidiFileImport& file, const PString& title, int length)
{
    auto song = std::make_shared<Song>();
    song->SetTitle(title);
    song->CreateDefaultStructure(length, nullptr);
    set_time(song->Root(), file);
    song->MarkStructureChanged();
    return song;
}

// A file may count finer than a song: then a note that is struck twice at once would silence itself.
static void join_notes_that_begin_together(PhraseNoteList& notes)
{
    std::array<PhraseNoteEvent*, 128> last_of_key = {};
    for (PhraseNoteEvent& note : notes.events) {
        PhraseNoteEvent*& last = last_of_key[note.note];
        if (last && last->start == note.start) {
            last->length = std::max(last->length, note.length);
            last->level = std::max(last->level, note.level);
            note.flags |= note_to_delete;
        } else {
            last = &note;
        }
    }
    notes.RemoveMarked();
}

PhraseNoteList import_notes(const MidiFileImport& file, const PMIDITrackInfo& track, int first, int length)
{
    PhraseNoteList notes;
    notes.length = length;
    notes.events.Reserve(static_cast<int>(track.events.size()));
    for (const midi_import_event& event : track.events) {
        int start = file.ToSongTicks(event.time);
        int end = file.ToSongTicks(event.time + event.length);
        PhraseNoteEvent& note = notes.events.Add({start - first, end - start});
        note.SetPitch(basic_note_flags, event.key);
        note.note = event.key;
        note.second_note = event.key;
        note.level = event.velocity;
    }
    notes.SortByStart();
    join_notes_that_begin_together(notes);
    return notes;
}

Track* add_imported_track(Song& song, const PMIDITrackInfo& track, Instrument instrument)
{
    instrument.channel = track.channel;
    int index = song.Tracks().Count() + 1;
    Track* added = song.AddTrack(std::make_unique<Track>(&song, index, &instrument));
    added->name = track.name.IsEmpty() ? "{preset}" : track.name;
    added->program = track.program + 1;
    return added;
}
