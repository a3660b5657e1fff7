#pragma once

#include "framework/fixed_array.h"
#include "music/midi.h"
#include "song/playback/midi_event.h"

#include <algorithm>
#include <span>

class SoundFontPlayer;

// Where a message goes: to the host, or to a player of SoundFonts.
struct MidiChannel {
    int number = 0; // its high four bits are the host's port
    SoundFontPlayer* sound_fonts = nullptr;

    bool operator==(const MidiChannel&) const = default;
};

// What the songs and previews of one plug-in send, on its way to the host. It belongs to the audio thread and
// never allocates.
//
// It knows which notes sound, and keeps room for their ends: whatever else is left out when far too much is
// sent at once, no note hangs.
class MidiOutput {
public:
    // Notes that sound together: every key of the host's 16 channels and of the 32 of SoundFonts.
    static constexpr int most_notes = (16 + 32) * 128;

    // Messages that wait, together with notes that sound: all of them may end and begin again at once.
    static constexpr int capacity = 3 * most_notes + 1;

    static constexpr uint8_t velocity_of_stop = 64; // of note-offs that cut a note short

    // Offsets are samples of the host's block. This one sends as early in the block as possible.
    static constexpr int at_once = 0;

    struct Note {
        const void* owner = nullptr; // who started it: tells equal notes of different senders apart
        MidiChannel channel = {};
        uint8_t key = 0;

        bool operator==(const Note&) const = default;
    };

    // The host's block begins at that sample of the transport's clock.
    void BeginBlock(int64_t clock) { clock_ = clock; }

    void NoteOn(int offset, const Note& note, uint8_t velocity, int length);
    void NoteOff(int offset, const Note& note, uint8_t velocity); // nothing when it doesn't sound

    void Send(int offset, const MidiChannel& channel, uint8_t status, uint8_t data1, uint8_t data2);

    // Ends the sounding notes for which `ends(note)` is true.
    template <typename Predicate> void EndNotes(int offset, uint8_t velocity, Predicate ends)
    {
        EndSurplusNotes(offset, velocity, [&](const Note& note) { return ends(note) ? 0 : most_notes; });
    }

    // Of equal notes that sound, the first `allowed(note)` go on and the others end.
    template <typename Count> void EndSurplusNotes(int offset, uint8_t velocity, Count allowed)
    {
        int kept = 0;
        for (const Note& note : notes_) {
            int count = allowed(note);
            if (count > kept
                || (count > 0 && count > std::count(notes_.begin(), notes_.begin() + kept, note)))
                notes_[kept++] = note;
            else
                Add({.offset = offset, .status = midi::note_off, .data1 = note.key, .data2 = velocity},
                    note.channel);
        }
        notes_.Truncate(kept);
    }

    bool HasRoom() const { return messages_.Count() + notes_.Count() < capacity; }

    // Appends what the host gets, all in the order in which it was sent, none before the offset `earliest`.
    // What doesn't fit comes first in the next block.
    void Write(int earliest, int& count, std::span<MidiEvent> events);

private:
    struct Message {
        int offset = 0;
        int note_length = 0;
        uint8_t status = 0;
        uint8_t data1 = 0;
        uint8_t data2 = 0;
        uint8_t port = 0;
    };

    void Add(Message message, const MidiChannel& channel);

    int64_t clock_ = 0;
    FixedArray<Message, capacity> messages_;
    FixedArray<Note, most_notes> notes_;
};
