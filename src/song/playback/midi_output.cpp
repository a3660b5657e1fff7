#include "song/playback/midi_output.h"

#include "song/instruments/soundfont_player.h"

void MidiOutput::NoteOn(int offset, const Note& note, uint8_t velocity, int length)
{
    bool has_room_for_end = messages_.Count() + notes_.Count() + 1 < capacity;
    if (!has_room_for_end || !notes_.Add(note))
        return;
    Add({.offset = offset,
            .note_length = length,
            .status = midi::note_on,
            .data1 = note.key,
            .data2 = velocity},
        note.channel);
}

void MidiOutput::NoteOff(int offset, const Note& note, uint8_t velocity)
{
    const Note* found = std::ranges::find(notes_, note);
    if (found == notes_.end())
        return;
    notes_.RemoveAt(static_cast<int>(found - notes_.begin()));
    Add({.offset = offset, .status = midi::note_off, .data1 = note.key, .data2 = velocity}, note.channel);
}

void MidiOutput::Send(int offset, const MidiChannel& channel, uint8_t status, uint8_t data1, uint8_t data2)
{
    if (HasRoom())
        Add({.offset = offset, .status = status, .data1 = data1, .data2 = data2}, channel);
}

void MidiOutput::Add(Message message, const MidiChannel& channel)
{
    if (channel.sound_fonts) {
        channel.sound_fonts->Schedule({.time = clock_ + message.offset,
            .status = message.status,
            .channel = static_cast<uint8_t>(channel.number),
            .data1 = message.data1,
            .data2 = message.data2});
        return;
    }
    message.status |= channel.number & 0xF;
    message.port = channel.number >> 4 & 0xF;
    messages_.Add(message);
}

void MidiOutput::Write(int earliest, int& count, std::span<MidiEvent> events)
{
    int written = std::clamp(static_cast<int>(events.size()) - count, 0, messages_.Count());
    for (int i = 0; i < written; i++) {
        const Message& message = messages_[i];
        events[count++] = {.delta_frames = std::max(message.offset, earliest),
            .note_length = message.note_length,
            .status = message.status,
            .data1 = message.data1,
            .data2 = message.data2,
            .port = message.port};
    }
    int left = messages_.Count() - written;
    for (int i = 0; i < left; i++) {
        messages_[i] = messages_[written + i];
        messages_[i].offset = at_once;
    }
    messages_.Truncate(left);
}
