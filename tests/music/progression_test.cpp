#include "music/progression.h"

#include "framework/buffer.h"

#include <gtest/gtest.h>

#include <string>
#include <vector>

static void add_chords(ChordProgression& progression, const std::vector<int>& lengths)
{
    for (int length : lengths) {
        MyChord chord = MyChord::Major();
        chord.length = length;
        progression.InsertChord(chord, -1);
    }
}

static std::vector<int> lengths_of(const ChordProgression& progression)
{
    std::vector<int> lengths;
    for (const MyChord* chord : progression.chords)
        lengths.push_back(chord->length);
    return lengths;
}

TEST(ChordProgression, LaysItsChordsEndToEnd)
{
    ChordProgression progression;
    EXPECT_EQ(progression.GetTotalLength(), 0);
    add_chords(progression, {1024, 1024, 2048});
    EXPECT_EQ(progression.GetTotalLength(), 4096);
    EXPECT_EQ(progression.GetChord(2)->position, 2048);
    EXPECT_EQ(progression.GetChord(3), nullptr);

    ChordProgression copy;
    copy.name = "old";
    add_chords(copy, {1});
    copy.CopyFrom(progression);
    copy.CopyFrom(copy);
    EXPECT_EQ(copy.name, "");
    EXPECT_EQ(lengths_of(copy), (std::vector{1024, 1024, 2048}));
}

TEST(ChordProgression, FitsALength)
{
    struct {
        std::vector<int> lengths;
        int ticks;
        std::vector<int> expected;
    } cases[] = {
        {{1024, 1024, 2048}, 5120, {1024, 1024, 3072}},
        {{1024, 1024, 2048}, 2500, {1024, 1024, 452}},
        {{1024, 1024, 2048}, 2048, {1024, 1024}},
        {{1024, 1024, 2048}, 1500, {1024, 476}},
        {{1024}, 512, {512}},
        {{}, 512, {}},
    };
    for (const auto& c : cases) {
        ChordProgression progression;
        add_chords(progression, c.lengths);
        progression.FitToLength(c.ticks);
        EXPECT_EQ(lengths_of(progression), c.expected) << c.ticks;
    }
}

TEST(ChordProgression, FindsTheChordThatSounds)
{
    ChordProgression progression;
    add_chords(progression, {256, 0, 256});
    struct {
        int tick, index;
    } cases[] = {{99, -1}, {100, 0}, {355, 0}, {356, 1}, {867, 1}, {868, 2}, {1124, -1}};
    for (const auto& c : cases)
        EXPECT_EQ(progression.ChordAt(c.tick, 100), progression.GetChord(c.index)) << c.tick;
}

TEST(ChordProgression, PrintsItsFirstChords)
{
    ChordProgression progression;
    add_chords(progression, {0, 0});
    progression.GetChord(1)->root = 7;
    EXPECT_EQ(progression.GetText(chord_naming_notes, nullptr), "C - G");
    add_chords(progression, std::vector(70, 0));
    EXPECT_EQ(progression.GetText(chord_naming_notes, nullptr).Length(), 64 + 63 * 3);
}

static PBuffer bytes_of(const ChordProgression& progression, int offset = 0)
{
    PBuffer buffer;
    for (int i = 0; i < offset; i++)
        buffer.WriteUInt8(0xEE);
    progression.WriteBinary(buffer);
    buffer.SetPosition(offset);
    return buffer;
}

TEST(ChordProgressionChunk, HasItsLayout)
{
    ChordProgression progression;
    progression.name = "ab";
    PBuffer buffer = bytes_of(progression, 1);
    const char expected[] = "\xEE\0\0\0\x14\0\0\0cprg\1\0\0\0ab\0\0\0\0\0";
    EXPECT_EQ(
        std::string(buffer.Bytes().begin(), buffer.Bytes().end()), std::string(expected, sizeof expected));
}

TEST(ChordProgressionChunk, BringsProgressionsOfAnyLengthBack)
{
    for (int count : {0, 1, 256, 257, 1000}) {
        ChordProgression progression;
        progression.name = "Song";
        add_chords(progression, std::vector(count, 512));
        PBuffer buffer = bytes_of(progression, 3);
        ChordProgression loaded;
        add_chords(loaded, {1, 2, 3});
        ASSERT_EQ(loaded.ReadBinary(buffer), 0) << count;
        EXPECT_TRUE(buffer.IsAtEnd());
        EXPECT_EQ(loaded.name, "Song");
        EXPECT_EQ(lengths_of(loaded), lengths_of(progression));
    }
}

TEST(ChordProgressionChunk, RefusesCountsThatTheDataCannotHold)
{
    ChordProgression progression;
    add_chords(progression, {512, 512});
    PBuffer whole = bytes_of(progression);
    constexpr int count_offset = 13;
    struct {
        int count, result, chords;
    } cases[] = {{300, -1, 0}, {0x7FFFFFFF, -1, 0}, {-1, 0, 0}, {2, 0, 2}, {5, 0, 5}};
    for (const auto& c : cases) {
        PBuffer buffer = whole;
        buffer.PatchInt32(count_offset, c.count);
        ChordProgression loaded;
        add_chords(loaded, {1});
        EXPECT_EQ(loaded.ReadBinary(buffer), c.result) << c.count;
        EXPECT_EQ(loaded.chords.Count(), c.chords) << c.count;
    }
}

TEST(ChordProgressionChunk, ReadsShortAndDamagedChunks)
{
    ChordProgression progression;
    progression.name = "Song";
    add_chords(progression, {512, 512});
    PBuffer whole = bytes_of(progression);
    for (int length = 0; length < whole.Size(); length++) {
        PBuffer prefix(whole.Data(), length);
        ChordProgression loaded;
        EXPECT_EQ(loaded.ReadBinary(prefix), length < 12 ? -1 : 0) << length;
    }
    for (int i = 0; i < whole.Size(); i++) {
        for (int value : {0, 1, 0x7F, 0x80, 0xFF}) {
            std::vector<uint8_t> bytes(whole.Bytes().begin(), whole.Bytes().end());
            bytes[i] = static_cast<uint8_t>(value);
            PBuffer damaged{std::span<const uint8_t>(bytes)};
            ChordProgression loaded;
            loaded.ReadBinary(damaged);
            loaded.FitToLength(loaded.GetTotalLength() / 2);
            loaded.ChordAt(100, 0);
        }
    }
}
