#pragma once

#include "framework/random.h"
#include "phrase/notes/note_list.h"
#include "phrase/services.h"

#include <array>
#include <string_view>

struct AccentPreset;

// The settings of "Rhythm Lab", and the making of its rhythm. Three slots each repeat a pattern of accents
// over the length; combined, they give the places where a note may lie, each with a weight and a level. Of
// these some are drawn, heavy ones more often. In all its lists a note's velocity factor is its weight.
class RhythmLabAccents : public AccentsState {
public:
    static constexpr int slot_count = 3;

    // What a slot does to those before it. The numbers of both enums are stored.
    enum class Combination : uint8_t { unused, add, remove_common, keep_common, remove_common_too };

    // The level of a place that is added where there is one already
    enum class LevelMerge : uint8_t { higher, average, lower };

    RhythmLabAccents();

    // The slots keep what they hold within both the old length and the new.
    void SetLength(int length) override;

    // How many notes are drawn; 0 = one for each place.
    void SetNoteCount(int count) override { note_count_ = count; }

    // 1 pushes the weights apart, 0.5 keeps them, 0.25 makes them equal and 0 turns them upside down.
    void SetProportion(float proportion) { proportion_ = proportion; }

    // A slot repeats a preset, which must outlive it, or a pattern of the user's. What it holds before
    // `old_length` stays.
    void SetSlotPreset(int slot, const AccentPreset& preset, int old_length = 0);
    void SetSlotPattern(int slot, const PhraseNoteList& pattern, int old_length = 0);
    void SetPresetByName(std::string_view name); // of the first slot

    // For the second and third slot; the first is always used.
    void SetCombination(int slot, Combination combination, LevelMerge merge = LevelMerge::higher);

    // The places where a note may lie, in order.
    PhraseNoteList Combine() const;

    // The same rhythm comes out until the seed changes. Without any place it is one quarter note.
    void Generate(PhraseNoteList& rhythm);
    void SetSeed(const rnd_context& seed) { seed_ = seed; }
    void Reseed() override { seed_.SeedFromTime(); }

    std::unique_ptr<GeneratorState> Clone() const override;
    void Write(PBuffer& target) const override;
    int Read(PBuffer& source) override; // 0, or -1 and no change

private:
    struct Slot {
        const AccentPreset* preset = nullptr; // null: the custom pattern
        PhraseNoteList custom;
        PhraseNoteList rendered; // the pattern over the whole length
        Combination combination = Combination::unused;
        LevelMerge merge = LevelMerge::higher;
    };

    void Render(Slot& slot, int old_length) const;
    int ReadSlots(PBuffer& source);

    int length_ = 0; // in ticks
    int note_count_ = 0;
    float proportion_ = 0.5f;
    rnd_context seed_{0, 0}; // none until the first rhythm is made
    std::array<Slot, slot_count> slots_;
};

// The accents of a "Rhythm Lab"; null for a controller that has none.
RhythmLabAccents* lab_accents(PhraseController& controller);
