#include "song/files/midi_file_writer.h"

void smf_write_varlen(PBuffer& file, uint32_t value)
{
    for (int shift = 21; shift > 0; shift -= 7) {
        if (value >> shift != 0)
            file.WriteUInt8(static_cast<uint8_t>(0x80 | value >> shift));
    }
    file.WriteUInt8(value & 0x7F);
}

void smf_write_channel_event(
    PBuffer& file, int delta, uint8_t type, int channel, std::span<const uint8_t> data)
{
    smf_write_varlen(file, delta);
    file.WriteUInt8(type | (channel & 0x0F));
    file.WriteBytes(data);
}

void smf_write_meta_event(PBuffer& file, int delta, uint8_t type, std::span<const uint8_t> data)
{
    smf_write_varlen(file, delta);
    file.WriteUInt8(0xFF);
    file.WriteUInt8(type);
    smf_write_varlen(file, static_cast<uint32_t>(data.size()));
    file.WriteBytes(data);
}

void smf_write_track(PBuffer& file, const std::function<int()>& Mf_trackwriter)
{
    constexpr uint8_t end_of_track = 0x2F;
    file.WriteBytes("MTrk", 4);
    int length_position = file.Position();
    file.WriteUInt32(0);
    int events_position = file.Position();
    int last_delta = Mf_trackwriter();
    smf_write_meta_event(file, last_delta, end_of_track, {});
    file.PatchInt32(length_position, __builtin_bswap32(file.Position() - events_position)); // big-endian
}
