#include "music/chord_finder.h"

#include "music/chord_library.h"

#include <algorithm>
#include <bit>

static int count_bits(int mask)
{
    return std::popcount(static_cast<unsigned>(mask));
}

ChordFinder::ChordFinder(const PitchClassWeights* context)
    : index_(chord_library ? chord_library->Index() : std::make_shared<ChordIndex>(std::vector<MyChord>())),
      context_(context)
{
}

// Three tones that need a fourth to be heard as a chord.
static bool lacks_tone(const MyChord& type)
{
    return type.intervals.Count() == 3 && type.TriadKind() == Triad::other && !type.HasInterval(7);
}

ChordMatch ChordFinder::FindExact(int pitch_classes, int lowest_pitch) const
{
    ChordMatch found = index_->ByMask(pitch_classes, lowest_pitch);
    if (!found)
        return found;
    ChordMatch on_any_root = index_->ByMask(pitch_classes, -1);
    if (on_any_root.type->intervals.Count() < found.type->intervals.Count())
        found = on_any_root;
    if (!lacks_tone(*found.type))
        return found;
    ChordMatch whole = index_->SimplestContaining(pitch_classes, -1);
    return whole.type->Complexity() < found.type->Complexity() ? whole : found;
}

ChordMatch ChordFinder::GiveThird(ChordMatch chord) const
{
    if (!chord || chord.type->name != "5th" || chord.type->intervals.Count() != 2)
        return chord;
    const char* name = IsInContext(chord.root + 4) ? "Major" : IsInContext(chord.root + 3) ? "Minor" : "";
    ChordMatch triad = index_->ByName(name);
    return triad ? ChordMatch{triad.type, chord.root} : chord;
}

ChordMatch ChordFinder::Complete(int pitch_classes, int lowest_pitch)
{
    if (pitch_classes == 0)
        return index_->SimplestContaining(0, -1);
    if (ChordMatch exact = FindExact(pitch_classes, lowest_pitch))
        return exact;
    int lowest = pitch_class(lowest_pitch);
    if (count_bits(pitch_classes) == 1)
        return CompleteNote(lowest);
    auto [entry, is_new] = likeliest_.try_emplace(pitch_classes * 12 + lowest);
    if (is_new)
        entry->second = FindLikeliest(pitch_classes, lowest);
    return entry->second;
}

ChordMatch ChordFinder::CompleteNote(int root) const
{
    struct Completion {
        int third;
        int fifth;
        const char* chord;
    };
    static constexpr Completion completions[] = {{4, 7, "Major"}, {4, 8, "Augmented"}, {4, 6, "Flat 5th"},
        {3, 7, "Minor"}, {3, 6, "Diminished"}, {3, 5, "Minor Add 4th"}, {2, 7, "Sus 2"}, {2, 6, "Sus 2 b5"},
        {5, 7, "Sus 4"}, {5, 6, "Sus 4 b5"}};

    auto completion = std::ranges::find_if(completions, [&](const Completion& tones) {
        return IsInContext(root + tones.third) && IsInContext(root + tones.fifth);
    });
    bool found = completion != std::end(completions);
    return {index_->ByName(found ? completion->chord : "Major").type, root};
}

ChordMatch ChordFinder::FindLikeliest(int pitch_classes, int lowest) const
{
    ChordMatch likeliest;
    int least = 0;
    auto consider = [&](ChordMatch chord) {
        int unlikelihood = Unlikelihood(chord, pitch_classes, lowest);
        if (likeliest && unlikelihood >= least)
            return;
        likeliest = chord;
        least = unlikelihood;
    };
    for (const char* name : {"Major", "Minor"}) {
        const MyChord* triad = index_->ByName(name).type;
        for (int root = 0; triad && root < 12; root++) {
            if ((pitch_classes & ~transpose_pitch_class_mask(triad->PitchClassMask(), root)) == 0)
                consider({triad, root});
        }
    }
    index_->ForEachContaining(pitch_classes, consider);
    return likeliest;
}

int ChordFinder::Unlikelihood(ChordMatch chord, int pitch_classes, int lowest) const
{
    int unlikelihood = 3 * chord.type->intervals.Count();
    for (int interval : chord.type->intervals)
        unlikelihood -= IsInContext(chord.root + interval) ? 2 : 0;
    unlikelihood += pitch_classes & pitch_class_bit(chord.root) ? 0 : 1;
    return unlikelihood + (chord.root == lowest ? 0 : 1);
}

// Two notes of a triad hint at it; less tells nothing.
static float cost_of_few_notes(int pitch_classes, ChordMatch chord)
{
    static constexpr float hint = 300;
    static constexpr float nothing = 1000;

    if (pitch_classes == 0)
        return 0;
    bool is_triad = chord && chord.type->TriadKind() != Triad::other;
    return count_bits(pitch_classes) == 2 && is_triad ? hint : nothing;
}

// Chords that are rarer than sixths and sevenths are heard from their root. Beyond an eleventh all are alike.
static float unusualness(ChordMatch chord, int lowest_pitch)
{
    static constexpr float common = 12;
    static constexpr float most = 300;
    static constexpr float not_on_root = 200;

    auto complexity = static_cast<float>(chord.type->Complexity());
    bool is_on_root = chord.root == pitch_class(lowest_pitch);
    return std::min(complexity, most) + (complexity > common && !is_on_root ? not_on_root : 0);
}

ChordFinder::Explanation ChordFinder::Explain(
    const SoundingSection& section, int pitch_classes, float price_of_everything)
{
    if (count_bits(pitch_classes) < 3) {
        ChordMatch chord = Complete(pitch_classes, section.lowest_pitch);
        return {chord, cost_of_few_notes(pitch_classes, chord)};
    }
    static constexpr float unexplained = 10000;
    float price_of_tick = price_of_everything / std::max(section.WeightOf(pitch_classes), 1.0f);
    float price = 0;
    Explanation simplest = {{}, unexplained};
    FixedArray<int, 12> sorted = section.LightestFirst(pitch_classes);
    for (int i = 0; i + 3 <= sorted.Count() && price < simplest.cost; i++) {
        ChordMatch chord = FindExact(pitch_classes, section.lowest_pitch);
        if (!chord)
            chord = index_->SimplestContaining(pitch_classes, section.lowest_pitch);
        float cost = chord ? price + unusualness(chord, section.lowest_pitch) : unexplained;
        if (cost < simplest.cost)
            simplest = {chord, cost};
        price += price_of_tick * section.weights[sorted[i]];
        pitch_classes &= ~pitch_class_bit(sorted[i]);
    }
    return simplest;
}
