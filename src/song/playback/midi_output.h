#pragma once

#include "framework/fixed_array.h"
#include "song/playback/midi_event.h"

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
    static constexpr int capacity = 8192; // messages that wait, together with notes that sound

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
        int kept = 0;
        for (const Note& note : notes_) {
            if (ends(note))
                Add({.offset = offset, .status = note_off, .data1 = note.key, .data2 = velocity},
                    note.channel);
            else
                notes_[kept++] = note;
        }
        notes_.Truncate(kept);
    }

    bool HasRoom() const { return messages_.Count() + notes_.Count() < capacity; }

    // Appends what the host gets, all in the order in which it was sent, none before the offset `earliest`.
    // What doesn't fit comes first in the next block.
    void Write(int earliest, int& count, std::span<MidiEvent> events);

private:
    static constexpr uint8_t note_on = 0x90;
    static constexpr uint8_t note_off = 0x80;
    static constexpr int most_notes = 1024; // that sound together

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
