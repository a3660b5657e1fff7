#pragma once

#include "framework/string.h"

#include <bit>
#include <concepts>
#include <cstdint>
#include <span>
#include <vector>

static_assert(std::endian::native == std::endian::little, "stored bytes are little-endian");

// A block of bytes with one cursor: every stored chunk is written into one and read from one.
// Writing goes on at the position and lengthens the data. Reading never fails: past the end there are zeros
// and empty texts, so that older, shorter chunks load.
class PBuffer {
public:
    PBuffer() = default;
    PBuffer(const PBuffer& other); // with bytes of its own, whoever owns the others
    PBuffer(PBuffer&& other) noexcept { Swap(other); }
    PBuffer& operator=(PBuffer other) noexcept
    {
        Swap(other);
        return *this;
    }

    // Reads bytes that belong to somebody else; the first write copies them.
    PBuffer(const void* borrowed, int length);
    explicit PBuffer(std::span<const uint8_t> borrowed)
        : PBuffer(borrowed.data(), static_cast<int>(borrowed.size()))
    {
    }

    const uint8_t* Data() const { return borrowed_ ? borrowed_ : bytes_.data(); }
    int Size() const { return size_; }
    std::span<const uint8_t> Bytes() const { return {Data(), static_cast<size_t>(size_)}; }

    // The bytes before the position: what saving, archiving and compressing take.
    std::span<const uint8_t> Content() const { return Bytes().first(position_); }

    int Position() const { return position_; }
    void SetPosition(int position); // clamped to the data
    int Remaining() const { return size_ - position_; }
    bool IsAtEnd() const { return position_ >= size_; }

    void MakeEmpty();

    // Writing

    void WriteInt8(int8_t value) { Write(value); }
    void WriteUInt8(uint8_t value) { Write(value); }
    void WriteInt16(int16_t value) { Write(value); }
    void WriteUInt16(uint16_t value) { Write(value); }
    void WriteInt32(int32_t value) { Write(value); }
    void WriteUInt32(uint32_t value) { Write(value); }
    void WriteInt64(int64_t value) { Write(value); }
    void WriteUInt64(uint64_t value) { Write(value); }
    void WriteFloat(float value) { Write(value); }
    void WriteDouble(double value) { Write(value); }
    void WriteString(std::string_view text); // with a zero byte behind it
    void WriteBytes(const void* bytes, int count);
    void WriteBytes(std::span<const uint8_t> bytes)
    {
        WriteBytes(bytes.data(), static_cast<int>(bytes.size()));
    }

    // Puts a value over bytes written before, such as a length that is known only now.
    void PatchInt32(int offset, int32_t value);

    // Reading. A value of which only a part is left reads as 0 and moves the position to the end.

    int8_t ReadInt8() { return Read<int8_t>(); }
    uint8_t ReadUInt8() { return Read<uint8_t>(); }
    int16_t ReadInt16() { return Read<int16_t>(); }
    uint16_t ReadUInt16() { return Read<uint16_t>(); }
    int32_t ReadInt32() { return Read<int32_t>(); }
    uint32_t ReadUInt32() { return Read<uint32_t>(); }
    int64_t ReadInt64() { return Read<int64_t>(); }
    uint64_t ReadUInt64() { return Read<uint64_t>(); }
    float ReadFloat() { return Read<float>(); }
    double ReadDouble() { return Read<double>(); }
    PString ReadString(); // up to its zero byte, or to the end of the data

    // Gives the number of bytes that were there; the others become 0.
    int ReadBytes(void* target, int count);

    // Moves past `count` bytes and gives those that were there, without copying them.
    std::span<const uint8_t> ReadSpan(int count);

    // The next value without moving: chunk tags.
    uint32_t PeekUInt32() const;

    // Files. Results are 0 or -1.

    enum class Terminator { none, zero_byte };

    // Replaces the data by a whole file, with a zero byte behind it when asked for.
    // The position is then 0: writing it out again takes a position at the end.
    int ReadFile(const PString& path, Terminator terminator = Terminator::none);

    // Writes the content. The old file stays when this fails.
    int WriteFile(const PString& path) const;

    // Compression and archives. Results are 0 or -1; a failed read leaves this buffer as it was.

    // Appends the compressed content to the target behind `tag` and the two lengths. At most 100 MiB.
    int Compress(PBuffer& target, uint32_t tag) const;

    enum class Tag { still_ahead, already_read };

    // Replaces the data by the chunk at the source's position, whose tag the caller has checked.
    int Uncompress(PBuffer& source, Tag tag);

    void WriteTo(PBuffer& target) const;
    int ReadFrom(PBuffer& source); // the position is at the end afterwards

private:
    template <typename T> void Write(T value) { WriteBytes(&value, sizeof(T)); }

    template <typename T> T Read()
    {
        T value{};
        if (Remaining() >= static_cast<int>(sizeof(T))) {
            std::memcpy(&value, Data() + position_, sizeof(T));
            position_ += sizeof(T);
        } else {
            position_ = size_;
        }
        return value;
    }

    void Swap(PBuffer& other) noexcept;
    void Adopt(std::vector<uint8_t> bytes, int position);

    std::vector<uint8_t> bytes_;
    const uint8_t* borrowed_ = nullptr;
    int size_ = 0;
    int position_ = 0;
};
