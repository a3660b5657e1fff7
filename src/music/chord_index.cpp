#include "music/chord_index.h"

#include <algorithm>
#include <climits>
#include <numeric>

static constexpr int mask_count = 1 << 12;
static constexpr int no_rank = INT_MAX;

bool ChordMatch::operator==(const ChordMatch& other) const
{
    bool is_same_type =
        type == other.type || (type && other.type && type->intervals == other.type->intervals);
    return is_same_type && root == other.root;
}

MyChord ChordMatch::Chord() const
{
    MyChord chord = type ? *type : MyChord::Major();
    chord.root = root;
    return chord;
}

// Symbols are compared without capitals, except for "M": C7SUS4 is C7sus4, but CM7 isn't Cm7.
static std::string folded_alias(std::string_view alias)
{
    std::string folded(to_lower(alias));
    for (size_t i = 0; i < alias.size(); i++) {
        if (alias[i] == 'M')
            folded[i] = 'M';
    }
    size_t diminished = folded.find("diM"); // from "DIM"
    if (diminished != std::string::npos)
        folded[diminished + 2] = 'm';
    return folded;
}

ChordIndex::ChordIndex(std::vector<MyChord> chords) : chords_(std::move(chords))
{
    exact_.fill(-1);
    exact_transposed_.fill(-1);
    for (int i = 0; i < static_cast<int>(chords_.size()); i++) {
        AddMask(i);
        AddNames(i);
    }
    RankByComplexity();
}

void ChordIndex::AddMask(int chord)
{
    int mask = masks_.emplace_back(chords_[chord].PitchClassMask());
    if (mask == 0)
        return;
    if (exact_[mask] < 0)
        exact_[mask] = chord;
    for (int root = 0; root < 12; root++) {
        int& first = exact_transposed_[transpose_pitch_class_mask(mask, root)];
        if (first < 0)
            first = chord;
    }
}

void ChordIndex::AddNames(int chord)
{
    const PString& name = chords_[chord].name;
    is_basic_.push_back(name == "Major" || name == "Minor" || name == "5th");
    by_name_.emplace(to_lower(name).View(), chord);
    std::string_view aliases = chords_[chord].aliases;
    for (size_t start = 0, end = 0; end != std::string_view::npos; start = end + 1) {
        end = aliases.find(',', start);
        std::string_view alias = aliases.substr(start, end - start);
        alias.remove_prefix(std::min(alias.find_first_not_of(' '), alias.size()));
        by_alias_.emplace(folded_alias(alias), chord);
    }
    if (name == "Major")
        by_alias_.emplace("", chord);
}

void ChordIndex::RankByComplexity()
{
    by_complexity_.resize(chords_.size());
    std::iota(by_complexity_.begin(), by_complexity_.end(), 0);
    std::ranges::stable_sort(by_complexity_, {}, [this](int i) { return chords_[i].Complexity(); });

    simplest_.fill(no_rank);
    for (int rank = static_cast<int>(by_complexity_.size()) - 1; rank >= 0; rank--) {
        if (int mask = masks_[by_complexity_[rank]])
            simplest_[mask] = rank;
    }
    // What has a pitch class more has all of the mask too.
    for (int bit = 1; bit < mask_count; bit <<= 1) {
        for (int mask = 0; mask < mask_count; mask++) {
            if (!(mask & bit))
                simplest_[mask] = std::min(simplest_[mask], simplest_[mask | bit]);
        }
    }
}

ChordMatch ChordIndex::ByName(std::string_view name) const
{
    auto entry = by_name_.find(std::string(to_lower(name)));
    return entry == by_name_.end() ? ChordMatch() : ChordMatch{&chords_[entry->second], 0};
}

ChordMatch ChordIndex::ByAlias(std::string_view suffix) const
{
    auto entry = by_alias_.find(folded_alias(suffix));
    return entry == by_alias_.end() ? ChordMatch() : ChordMatch{&chords_[entry->second], 0};
}

// The mask as it is when the root is C.
static int mask_from_root(int mask, int root)
{
    return transpose_pitch_class_mask(mask, pitch_class(-root));
}

ChordMatch ChordIndex::ByMask(int mask, int preferred_root) const
{
    if (preferred_root >= 0) {
        int root = pitch_class(preferred_root);
        int chord = exact_[mask_from_root(mask, root)];
        if (chord >= 0)
            return {&chords_[chord], root};
    }
    int chord = exact_transposed_[mask];
    if (chord < 0)
        return {};
    int root = 0;
    while (transpose_pitch_class_mask(masks_[chord], root) != mask)
        root++;
    return {&chords_[chord], root};
}

ChordMatch ChordIndex::SimplestContaining(int mask, int preferred_root) const
{
    if (preferred_root >= 0) {
        int root = pitch_class(preferred_root);
        int rank = simplest_[mask_from_root(mask, root)];
        if (rank != no_rank)
            return {&chords_[by_complexity_[rank]], root};
    }
    int best_rank = no_rank;
    int best_root = 0;
    for (int root = 0; root < 12; root++) {
        int rank = simplest_[mask_from_root(mask, root)];
        if (rank < best_rank) {
            best_rank = rank;
            best_root = root;
        }
    }
    return best_rank == no_rank ? ChordMatch() : ChordMatch{&chords_[by_complexity_[best_rank]], best_root};
}
