#include "song/playback/midi_output.h"

#include <gtest/gtest.h>

#include <string>
#include <vector>

namespace {

constexpr uint8_t control_change = 0xB0;

std::string text_of(const MidiEvent& event)
{
    char text[64];
    snprintf(text, sizeof text, "%d:%X,%d,%d", event.delta_frames, event.status, event.data1, event.data2);
    return text;
}

std::vector<std::string> write(MidiOutput& output, int earliest = 0, int room = 100)
{
    std::vector<MidiEvent> events(room);
    int count = 0;
    output.Write(earliest, count, events);
    std::vector<std::string> texts;
    for (int i = 0; i < count; i++)
        texts.push_back(text_of(events[i]));
    return texts;
}

using Texts = std::vector<std::string>;

}

TEST(MidiOutput, FillsTheHostsRecords)
{
    MidiOutput output;
    output.NoteOn(7, {this, {0x23}, 60}, 100, 4800);
    std::vector<MidiEvent> events(3);
    int count = 1;
    output.Write(0, count, events);
    EXPECT_EQ(count, 2);
    EXPECT_EQ(text_of(events[1]), "7:93,60,100");
    EXPECT_EQ(events[1].note_length, 4800);
    EXPECT_EQ(events[1].port, 2);
}

TEST(MidiOutput, EndsOnlyNotesThatSound)
{
    MidiOutput output;
    MidiOutput::Note note = {this, {1}, 60};
    output.NoteOff(0, note, 10);
    output.NoteOn(0, note, 100, 0);
    output.NoteOn(1, {&output, {1}, 60}, 101, 0);
    output.NoteOff(2, note, 11);
    output.NoteOff(3, note, 12);
    auto all = [](const MidiOutput::Note&) { return true; };
    output.EndNotes(4, 64, all);
    output.EndNotes(5, 64, all);
    EXPECT_EQ(write(output), (Texts{"0:91,60,100", "1:91,60,101", "2:81,60,11", "4:81,60,64"}));
}

TEST(MidiOutput, SendsWhatDoesntFitWithTheNextBlocks)
{
    MidiOutput output;
    for (uint8_t i = 0; i < 5; i++)
        output.Send(10 * i, {0}, control_change, 7, i);
    EXPECT_EQ(write(output, 0, 2), (Texts{"0:B0,7,0", "10:B0,7,1"}));
    output.Send(0, {0}, control_change, 7, 5);
    EXPECT_EQ(write(output, 0, 2), (Texts{"0:B0,7,2", "0:B0,7,3"}));
    EXPECT_EQ(write(output, 8, 2), (Texts{"8:B0,7,4", "8:B0,7,5"}));
}

TEST(MidiOutput, KeepsRoomForTheEndsOfNotes)
{
    MidiOutput output;
    for (uint8_t key = 0; key < 100; key++)
        output.NoteOn(0, {this, {0}, key}, 100, 0);
    for (int i = 0; i < MidiOutput::capacity; i++)
        output.Send(0, {0}, control_change, 7, 0);
    EXPECT_FALSE(output.HasRoom());
    output.NoteOn(0, {this, {0}, 100}, 100, 0);
    output.EndNotes(1, 0, [](const MidiOutput::Note&) { return true; });

    Texts texts = write(output, 0, 2 * MidiOutput::capacity);
    EXPECT_EQ(std::ssize(texts), MidiOutput::capacity);
    for (int key = 0; key < 100; key++)
        EXPECT_EQ(texts[texts.size() - 100 + key], "1:80," + std::to_string(key) + ",0");
}
