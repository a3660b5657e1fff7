#pragma once

#include "framework/fixed_array.h"
#include "framework/string.h"

#include <array>
#include <cstdint>
#include <span>

// A voicing says in which octaves the tones of a chord sound, which are left out, and which extensions join.
// Users write it as text, a name and one list for each number of chord tones:
//
//     OPEN@0;1;0$0;1;0;1$0;;0;1,0;+9:0
//
// The tones follow each other behind ";". Each has its octave shift, or several for the player to choose
// from, or nothing to be left out. "+7:", "+9:", "+11:" and "+13:" add a tone that the chord hasn't got.

// One tone of a list.
struct VoicingEntry {
    static constexpr int max_shifts = 31;

    int extension = 0; // 1 to 4: the seventh, ninth, eleventh, thirteenth; 0 = the next chord tone
    FixedArray<int8_t, max_shifts> shifts; // octaves; none = the tone is left out
};

// A list as the chord keeps it: a zero-terminated program of at most 64 bytes, stored in chord chunks.
// 255 leaves out a tone. Any other byte holds the number of shifts that follow it (1 to 31) and, in its upper
// bits, the extension.
class CompiledVoicing {
public:
    static constexpr int capacity = 64;

    CompiledVoicing() = default;

    // Keeps the whole entries at the front, whatever the bytes are.
    explicit CompiledVoicing(std::span<const uint8_t> program);

    bool IsEmpty() const { return bytes_[0] == 0; }
    bool operator==(const CompiledVoicing&) const = default;

    // False when there is no room for the whole entry: the program stays as it is then.
    bool Add(const VoicingEntry& entry);

    // Reads the entry at an offset, which starts at 0, and moves the offset to the next. False at the end.
    bool Next(int& offset, VoicingEntry& entry) const;

    // The program with its terminator.
    std::span<const uint8_t> Bytes() const { return {bytes_.data(), static_cast<size_t>(length_) + 1}; }

private:
    std::array<uint8_t, capacity> bytes_{};
    int length_ = 0;
};

// The other octaves that a list allows for its tones, beside the ones that were chosen.
class VoicingAlternatives {
public:
    bool IsEmpty() const { return length_ == 0; }

    // The octave shifts that entry number `entry` of the compiled voicing could have instead of its own.
    std::span<const int8_t> ShiftsOf(int entry) const;

    // False when there is no room: the entry is left out then.
    bool Add(int entry, std::span<const int8_t> shifts);

private:
    std::array<int8_t, 64> bytes_{}; // for each entry its number, the number of its shifts, and the shifts
    int length_ = 0;
};

// The inversions that everybody has, by the number of chord tones that they need.
struct VoicingPreset {
    const char* text;
    int min_tones;
};
extern const std::array<VoicingPreset, 6> voicing_presets;

// Texts

// The text before "@"; empty without one.
PString voicing_name_from_text(std::string_view text);

// How many chord tones a list is for.
int voicing_list_note_count(std::string_view list);

// The first list for this number of chord tones; empty when there is none.
std::string_view voicing_text_select_list(std::string_view text, int note_count);

// Puts a list in the place of the one for as many chord tones, or behind the others.
void voicing_text_set_list(PString& text, std::string_view list);

// Compiling. A program that would be too long ends after the last whole entry that fits.

// With every shift of every entry: each of them sounds.
CompiledVoicing compile_voicing_list(std::string_view list);

// With one shift an entry: 0 if it is listed, else 1, else -1, else the smallest one.
CompiledVoicing compile_voicing_choose(std::string_view list);

// The shifts that compile_voicing_choose doesn't choose.
VoicingAlternatives voicing_list_alternatives(std::string_view list);

PString compiled_voicing_text(const CompiledVoicing& voicing);

// How far the voices move from one chord to another, in semitones. Both lists are ascending and have at most
// 32 notes. When one has fewer, its notes go where ups and downs balance best.
int voicing_distance(std::span<const int16_t> notes, std::span<const int16_t> other_notes);
