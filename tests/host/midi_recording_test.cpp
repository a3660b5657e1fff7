#include "host/midi_recording.h"

#include "tests/song/midi_bytes.h"

#include <gtest/gtest.h>

TEST(MidiRecording, WritesEachMessageAtItsTime)
{
    MidiRecording recording(48000);
    recording.AddBlock(512, {});
    const MidiEvent events[] = {
        {.delta_frames = 0, .status = 0x93, .data1 = 60, .data2 = 100},
        {.delta_frames = 10, .status = 0xC3, .data1 = 7},
        {.delta_frames = 11, .status = 0xF8},
    };
    recording.AddBlock(48000 - 512, events);
    const MidiEvent end{.delta_frames = 0, .status = 0x83, .data1 = 60, .data2 = 64};
    recording.AddBlock(48000, {&end, 1});

    PBuffer file;
    recording.WriteTo(file, {.tempo = 60, .numerator = 6, .denominator = 8});
    std::string written(reinterpret_cast<const char*>(file.Data()), file.Size());
    // 512 samples are 10 ticks
    EXPECT_EQ(written,
        midi_chunk("MThd", from_hex("00 00 00 01 03 C0"))
            + midi_chunk("MTrk",
                from_hex("00 FF 51 03 0F 42 40 00 FF 58 04 06 03 18 08 0A 93 3C 64 00 C3 07 87 36 83 3C 40"
                         " 87 40 FF 2F 00")));
}
