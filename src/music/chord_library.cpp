#include "music/chord_library.h"

#include "framework/property_list.h"

#include <algorithm>
#include <numeric>
#include <unordered_map>

ChordDB* chord_library = nullptr;

ItemResult ChordDB::ParseItem(DatabaseItem& item, const PropertyList& record)
{
    Database2::ParseItem(item, record);
    auto chord = std::make_shared<MyChord>();
    if (record.GetText("name", chord->name) != 0 || record.GetText("shortname", chord->aliases) != 0)
        return ItemResult::skip;
    int value = 0;
    if (record.GetInt("kind", value) == 0)
        chord->absolute_notes = value != 0;
    for (int i = 0; record.GetInt("notes", value, i) == 0; i++)
        chord->intervals.Add(static_cast<int16_t>(value));
    // An older form that counts from 1. It continues "notes" where that list ends.
    for (int i = chord->intervals.Count(); record.GetInt("notes1", value, i) == 0; i++) {
        if (value > 0)
            chord->intervals.Add(static_cast<int16_t>(value - 1));
    }
    chord->ComputeHarmony();
    item.name = chord->name;
    item.payload = std::move(chord);
    return ItemResult::keep;
}

bool ChordDB::WriteItem(const DatabaseItem& item, PropertyList& record)
{
    const MyChord& chord = *item.Payload<MyChord>();
    record.AddString("name", chord.name);
    record.AddString("shortname", chord.aliases);
    if (chord.absolute_notes)
        record.AddInt("kind", 1);
    for (int interval : chord.intervals)
        record.AddInt("notes", interval);
    record.AddString("group2", GroupPathAt(item.group));
    WriteAttributes(
        item, record, {"name", "shortname", "kind", "notes", "notes1", "harmony", "group2", "group"});
    return true;
}

void ChordDB::WriteHeader(PropertyList& file)
{
    file.WriteComment("Chord Database");
    file.WriteComment("format: name=<name>; shortname=<short name>; [kind=0(keyboard chord, DEFAULT) or "
                      "1(guitar chord)]; notes=<list of notes, lowest is 0>}");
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

// The library's chords at one moment, arranged for searching.
struct ChordDB::Index {
    static constexpr int mask_count = 1 << 12;

    std::vector<MyChord> chords;
    std::vector<int> masks; // on root C
    std::vector<int> by_complexity;
    std::unordered_map<std::string, int> by_name; // in lower case
    std::unordered_map<std::string, int> by_alias;

    // By mask: the first chord that is it on root C, and the first that is it on any root. -1 = none.
    std::array<int16_t, mask_count> exact;
    std::array<int16_t, mask_count> exact_transposed;

    explicit Index(std::vector<MyChord> library_chords) : chords(std::move(library_chords))
    {
        exact.fill(-1);
        exact_transposed.fill(-1);
        for (int i = 0; i < static_cast<int>(chords.size()); i++) {
            AddMask(i);
            AddNames(i);
        }
        by_complexity.resize(chords.size());
        std::iota(by_complexity.begin(), by_complexity.end(), 0);
        std::ranges::stable_sort(by_complexity, {}, [this](int i) { return chords[i].Complexity(); });
    }

    void AddMask(int chord)
    {
        int mask = masks.emplace_back(chords[chord].PitchClassMask());
        if (mask == 0)
            return;
        if (exact[mask] < 0)
            exact[mask] = static_cast<int16_t>(chord);
        for (int root = 0; root < 12; root++) {
            int16_t& first = exact_transposed[transpose_pitch_class_mask(mask, root)];
            if (first < 0)
                first = static_cast<int16_t>(chord);
        }
    }

    void AddNames(int chord)
    {
        by_name.emplace(to_lower(chords[chord].name).View(), chord);
        std::string_view aliases = chords[chord].aliases;
        for (size_t start = 0, end = 0; end != std::string_view::npos; start = end + 1) {
            end = aliases.find(',', start);
            std::string_view alias = aliases.substr(start, end - start);
            alias.remove_prefix(std::min(alias.find_first_not_of(' '), alias.size()));
            by_alias.emplace(folded_alias(alias), chord);
        }
        if (chords[chord].name == "Major")
            by_alias.emplace("", chord);
    }

    // The lowest root on which the chord has all these pitch classes, or -1.
    int RootContaining(int mask, int chord) const
    {
        for (int root = 0; root < 12; root++) {
            if (Contains(mask, chord, root))
                return root;
        }
        return -1;
    }

    bool Contains(int mask, int chord, int root) const
    {
        return masks[chord] != 0 && (mask & ~transpose_pitch_class_mask(masks[chord], root)) == 0;
    }

    bool Take(int chord, int root, MyChord& found) const
    {
        found = chords[chord];
        found.root = root;
        return true;
    }
};

std::shared_ptr<const ChordDB::Index> ChordDB::CurrentIndex() const
{
    {
        std::lock_guard guard(index_lock_);
        if (index_ && index_revision_ == Revision())
            return index_;
    }
    // The library's own lock comes first: others hold it when they look something up.
    LockGuard library_guard(*this);
    std::vector<MyChord> chords;
    for (const DatabaseItem* item : Items()) {
        chords.push_back(*item->Payload<MyChord>());
        chords.back().root = 0;
    }
    auto index = std::make_shared<const Index>(std::move(chords));
    std::lock_guard guard(index_lock_);
    index_revision_ = Revision();
    index_ = index;
    return index;
}

std::shared_ptr<const std::vector<MyChord>> ChordDB::Chords() const
{
    auto index = CurrentIndex();
    return {index, &index->chords};
}

bool ChordDB::IsBasic(const MyChord& chord)
{
    return chord.name == "Major" || chord.name == "Minor" || chord.name == "5th";
}

bool ChordDB::GetChordByName(std::string_view name, MyChord& found) const
{
    auto index = CurrentIndex();
    auto entry = index->by_name.find(std::string(to_lower(name)));
    return entry != index->by_name.end() && index->Take(entry->second, 0, found);
}

bool ChordDB::GetChordByAlias(std::string_view suffix, MyChord& found) const
{
    auto index = CurrentIndex();
    auto entry = index->by_alias.find(folded_alias(suffix));
    return entry != index->by_alias.end() && index->Take(entry->second, 0, found);
}

bool ChordDB::FindByMask(int mask, int preferred_root, MyChord& found) const
{
    auto index = CurrentIndex();
    if (preferred_root >= 0) {
        int root = pitch_class(preferred_root);
        int chord = index->exact[transpose_pitch_class_mask(mask, pitch_class(-root))];
        if (chord >= 0)
            return index->Take(chord, root, found);
    }
    int chord = index->exact_transposed[mask];
    return chord >= 0 && index->Take(chord, index->RootContaining(mask, chord), found);
}

bool ChordDB::FindSimplestContaining(int mask, int preferred_root, MyChord& found) const
{
    auto index = CurrentIndex();
    if (preferred_root >= 0) {
        int root = pitch_class(preferred_root);
        for (int chord : index->by_complexity) {
            if (index->Contains(mask, chord, root))
                return index->Take(chord, root, found);
        }
    }
    for (int chord : index->by_complexity) {
        int root = index->RootContaining(mask, chord);
        if (root >= 0)
            return index->Take(chord, root, found);
    }
    return false;
}
