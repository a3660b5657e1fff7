#include "song/files/midi_file_writer.h"

#include "tests/song/midi_bytes.h"

#include <gtest/gtest.h>

namespace {

std::string content(const PBuffer& file)
{
    return {reinterpret_cast<const char*>(file.Content().data()), file.Content().size()};
}

}

TEST(MidiFileWriter, WritesNumbersOfVariableLength)
{
    struct Case {
        uint32_t value;
        const char* expected;
    };
    const Case cases[] = {{0, "00"}, {127, "7F"}, {128, "81 00"}, {0x3FFF, "FF 7F"}, {0x4000, "81 80 00"},
        {0xFFFFFFF, "FF FF FF 7F"}};
    for (const Case& test : cases) {
        PBuffer file;
        smf_write_varlen(file, test.value);
        EXPECT_EQ(content(file), from_hex(test.expected)) << test.value;
    }
}

TEST(MidiFileWriter, WritesTracksOfEvents)
{
    PBuffer file;
    file.WriteBytes("before", 6);
    smf_write_track(file, [&] {
        const uint8_t note[] = {0x3C, 0x40};
        const uint8_t name[] = {'A', 'B'};
        smf_write_meta_event(file, 0, 0x03, name);
        smf_write_channel_event(file, 200, 0x90, 16 + 5, note);
        return 96;
    });
    EXPECT_EQ(content(file),
        "before" + midi_chunk("MTrk", from_hex("00 FF 03 02 41 42 81 48 95 3C 40 60 FF 2F 00")));
}
