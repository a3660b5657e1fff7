#include "framework/buffer.h"
#include "framework/fourcc.h"

#include <gtest/gtest.h>

#include <random>

namespace {

PBuffer filled(int size)
{
    PBuffer buffer;
    for (int i = 0; i < size; i++)
        buffer.WriteUInt8(static_cast<uint8_t>(i * i >> 3));
    return buffer;
}

}

TEST(Buffer, StoresLittleEndianAndReadsBack)
{
    PBuffer buffer;
    buffer.WriteUInt32(fourcc("PBuf"));
    buffer.WriteInt16(-2);
    buffer.WriteString("ab");
    buffer.WriteFloat(0.5f);
    buffer.WriteInt64(-5);
    EXPECT_EQ(buffer.Size(), 21);
    EXPECT_EQ(std::memcmp(buffer.Data(),
                  "fuBP\xFE\xFF"
                  "ab\0",
                  9),
        0);
    buffer.SetPosition(0);
    EXPECT_EQ(buffer.PeekUInt32(), fourcc("PBuf"));
    EXPECT_EQ(buffer.ReadUInt32(), fourcc("PBuf"));
    EXPECT_EQ(buffer.ReadInt16(), -2);
    EXPECT_EQ(buffer.ReadString(), "ab");
    EXPECT_EQ(buffer.ReadFloat(), 0.5f);
    EXPECT_EQ(buffer.ReadInt64(), -5);
}

TEST(Buffer, ReadsNothingBehindItsEnd)
{
    const uint8_t bytes[] = {1, 2, 'x', 'y'};
    PBuffer buffer(bytes, 4);
    EXPECT_EQ(buffer.ReadInt16(), 0x201);
    EXPECT_EQ(buffer.ReadInt32(), 0);
    EXPECT_EQ(buffer.Position(), 4);
    EXPECT_EQ(buffer.ReadString(), "");
    buffer.SetPosition(2);
    EXPECT_EQ(buffer.ReadString(), "xy");
    buffer.SetPosition(3);
    uint8_t target[4] = {9, 9, 9, 9};
    EXPECT_EQ(buffer.ReadBytes(target, 4), 1);
    EXPECT_EQ(target[0], 'y');
    EXPECT_EQ(target[3], 0);
}

TEST(Buffer, CopiesBorrowedBytesBeforeItWrites)
{
    uint8_t bytes[] = {1, 2, 3, 4, 5};
    PBuffer buffer(bytes, 5);
    buffer.SetPosition(1);
    buffer.WriteUInt8(9);
    EXPECT_EQ(bytes[1], 2);
    EXPECT_EQ(buffer.Size(), 5);
    EXPECT_EQ(buffer.Data()[1], 9);
    buffer.PatchInt32(0, 7);
    EXPECT_EQ(buffer.Position(), 2);
    EXPECT_EQ(buffer.Data()[0], 7);
}

TEST(Buffer, CopiesOwnTheirBytesAndMovingLeavesNothing)
{
    uint8_t bytes[] = {1, 2};
    PBuffer borrowed(bytes, 2);
    PBuffer copy = borrowed;
    bytes[0] = 9;
    EXPECT_EQ(copy.ReadUInt8(), 1);

    PBuffer taken = std::move(copy);
    EXPECT_EQ(taken.ReadUInt8(), 2);
    EXPECT_EQ(copy.Size(), 0);
    copy.WriteUInt8(5);
    EXPECT_EQ(copy.Size(), 1);
}

TEST(Buffer, ArchivesItsContent)
{
    PBuffer archived = filled(100);
    archived.SetPosition(5);
    PBuffer target;
    archived.WriteTo(target);
    EXPECT_EQ(target.Size(), 21);

    target.SetPosition(0);
    PBuffer restored;
    EXPECT_EQ(restored.ReadFrom(target), 0);
    EXPECT_EQ(restored.Size(), 5);
    EXPECT_EQ(restored.Position(), 5);

    EXPECT_EQ(restored.ReadFrom(target), -1);
    EXPECT_EQ(restored.Size(), 5);
    for (int length = 16; length < target.Size(); length++) {
        PBuffer cut(target.Data(), length);
        EXPECT_EQ(restored.ReadFrom(cut), -1);
        EXPECT_EQ(restored.Size(), 5);
    }
}

TEST(Buffer, CompressesAndRefusesWhatIsDamaged)
{
    for (int size : {0, 1, 10000}) {
        PBuffer packed;
        EXPECT_EQ(filled(size).Compress(packed, fourcc("Sett")), 0);
        packed.SetPosition(0);
        PBuffer unpacked;
        EXPECT_EQ(unpacked.Uncompress(packed, PBuffer::Tag::still_ahead), 0);
        EXPECT_EQ(unpacked.Position(), 0);
        EXPECT_TRUE(std::ranges::equal(unpacked.Bytes(), filled(size).Bytes()));

        std::mt19937 random(size);
        for (int length = 0; length < packed.Size(); length++) {
            PBuffer cut(packed.Data(), length);
            PBuffer kept = filled(3);
            EXPECT_EQ(kept.Uncompress(cut, PBuffer::Tag::still_ahead), -1);
            EXPECT_EQ(kept.Size(), 3);

            PBuffer changed(packed.Data(), packed.Size());
            changed.SetPosition(length);
            changed.WriteUInt8(random());
            changed.SetPosition(0);
            kept.Uncompress(changed, PBuffer::Tag::still_ahead);
        }
    }
}

TEST(Buffer, RefusesHugeLengths)
{
    PBuffer chunk;
    chunk.WriteUInt32(fourcc("Sett"));
    chunk.WriteUInt32((100 << 20) + 1);
    chunk.WriteUInt32(0);
    chunk.SetPosition(0);
    EXPECT_EQ(PBuffer().Uncompress(chunk, PBuffer::Tag::still_ahead), -1);
}
