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

ChordFinder::Explanation ChordFinder::Explain(const SoundingSection& section, int pitch_classes)
{
    // Beyond an eleventh chords are alike. At the cost of everything, notes are left out that would make an
    // eleventh and sound for less than a fifth of the time, or a ninth and an eighth of it.
    static constexpr float most_unusual = 300;
    static constexpr float everything = 1500;

    if (count_bits(pitch_classes) < 3) {
        ChordMatch chord = Complete(pitch_classes, section.lowest_pitch);
        return {chord, cost_of_few_notes(pitch_classes, chord)};
    }
    float total = std::max(section.WeightOf(pitch_classes), 1.0f);
    Explanation simplest = {{}, everything};
    float left_out = 0; // what it costs
    for (int kept = pitch_classes; count_bits(kept) >= 3 && left_out < simplest.cost;) {
        ChordMatch chord = FindExact(kept, section.lowest_pitch);
        if (!chord)
            chord = index_->SimplestContaining(kept, section.lowest_pitch);
        if (chord) {
            float unusual = std::min(static_cast<float>(chord.type->Complexity()), most_unusual);
            if (unusual + left_out < simplest.cost)
                simplest = {chord, unusual + left_out};
        }
        int lightest = section.LightestOf(kept);
        left_out += everything * section.weights[lightest] / total;
        kept &= ~pitch_class_bit(lightest);
    }
    return simplest;
}
