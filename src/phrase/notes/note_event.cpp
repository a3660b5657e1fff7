#include "phrase/notes/note_event.h"

#include "framework/buffer.h"
#include "framework/fourcc.h"
#include "music/ticks.h"

#include <bit>

namespace {

constexpr int version = 1;
constexpr int has_curves = 1;

}

int numeric_level(uint8_t level)
{
    switch (level) {
    case strong_accent:
        return 127;
    case weak_accent:
        return 76;
    default:
        return level < 128 ? level : 100;
    }
}

PhraseNoteEvent PhraseNoteEvent::MakeMiddleC(int start, int length, uint8_t level)
{
    PhraseNoteEvent event(start, length);
    event.SetPitch(rhythm_note_flags, 60);
    event.note = 60;
    event.second_note = 60;
    event.level = level;
    return event;
}

PhraseNoteEvent PhraseNoteEvent::MakeChordNote(int start, int chord_tone)
{
    PhraseNoteEvent event(start, ticks_per_quarter);
    event.SetPitch(note_chord_tone, chord_tone);
    return event;
}

void PhraseNoteEvent::MoveInPhrase(int ticks, int phrase_length)
{
    int moved = std::max(start + ticks, 0);
    bool leaves = start < phrase_length && moved >= phrase_length;
    if (!leaves)
        start = moved;
}

void PhraseNoteEvent::SetPitch(uint32_t new_flags, int index)
{
    flags = new_flags;
    pitch_index = static_cast<int8_t>(index);
    step_offset = 0;
    semitone_offset = 0;
    octave_offset = 0;
}

bool PhraseNoteEvent::SamePitch(const PhraseNoteEvent& other) const
{
    for (uint32_t kind : {note_chord_tone, note_scale_degree, note_bass}) {
        if (flags & kind)
            return other.flags & kind && HasSameReference(other);
    }
    return flags & other.flags & note_absolute && pitch_index == other.pitch_index;
}

bool PhraseNoteEvent::HasSameReference(const PhraseNoteEvent& other) const
{
    return pitch_index == other.pitch_index && step_offset == other.step_offset
        && semitone_offset == other.semitone_offset && octave_offset == other.octave_offset;
}

void PhraseNoteEvent::Write(PBuffer& target) const
{
    target.WriteUInt32(fourcc("PhNo"));
    target.WriteInt32(version);
    target.WriteInt32(start);
    target.WriteInt32(timing_offset);
    target.WriteInt32(length);
    target.WriteInt32(pitch_index);
    target.WriteUInt32(flags);
    target.WriteInt32(static_cast<int8_t>(level));
    target.WriteFloat(velocity);
    target.WriteInt32(octave_offset);
    target.WriteInt32(step_offset);
    target.WriteInt32(semitone_offset);
    target.WriteInt32(second_note);
    target.WriteInt32(note);
    target.WriteInt32(articulation_key);
    target.WriteInt32(articulation_key2);
    target.WriteInt32(articulation_checksum);
    target.WriteInt32(std::bit_cast<int32_t>(articulation));
    target.WriteInt32(stored_word);
    target.WriteInt32(std::bit_cast<int32_t>(second_articulation));
    target.WriteInt16(cc_curves.IsEmpty() ? 0 : has_curves);
    if (!cc_curves.IsEmpty())
        cc_curves.Write(target);
}

int PhraseNoteEvent::Read(PBuffer& source)
{
    if (source.ReadUInt32() != fourcc("PhNo") || source.ReadInt32() != version)
        return -1;
    PhraseNoteEvent event;
    event.start = read_ticks(source);
    event.timing_offset = read_ticks(source);
    event.length = read_ticks(source);
    event.pitch_index = static_cast<int8_t>(source.ReadInt32());
    event.flags = source.ReadUInt32();
    event.level = static_cast<uint8_t>(source.ReadInt32());
    event.velocity = source.ReadFloat();
    event.octave_offset = static_cast<int8_t>(source.ReadInt32());
    event.step_offset = static_cast<int8_t>(source.ReadInt32());
    event.semitone_offset = static_cast<int8_t>(source.ReadInt32());
    event.second_note = static_cast<int16_t>(source.ReadInt32());
    event.note = static_cast<int16_t>(source.ReadInt32());
    event.articulation_key = source.ReadInt32();
    event.articulation_key2 = source.ReadInt32();
    event.articulation_checksum = source.ReadInt32();
    event.articulation = std::bit_cast<Articulation>(source.ReadInt32());
    event.stored_word = source.ReadInt32();
    event.second_articulation = std::bit_cast<Articulation>(source.ReadInt32());
    if (source.ReadInt16() & has_curves && event.cc_curves.Read(source) != 0)
        return -1;
    *this = std::move(event);
    return 0;
}
