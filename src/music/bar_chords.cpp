#include "music/chord_strategies.h"

#include <algorithm>
#include <bit>
#include <cfloat>
#include <optional>

namespace {

struct ChordSection : SoundingSection {
    int pitch_classes = 0; // without passing notes
    ChordMatch chord;
    bool is_certain = false; // the chord has exactly these pitch classes, or is part of a divided bar
};

// A bar is certain where its notes are exactly a chord. Else it is divided into beats, joined with a
// neighbour that explains it, or named by the chord that comes closest.
class BarChords {
public:
    BarChords(const SoundingNotes& notes, ChordFinder& finder, TimeSignature signature, int options)
        : notes_(notes), finder_(finder), signature_(signature), options_(options)
    {
    }

    std::vector<ChordSection> Detect(int start, int end);

private:
    void AddBar(const SoundingSection& sounding, std::vector<ChordSection>& sections);
    ChordSection Weigh(const SoundingSection& sounding) const;
    ChordSection NameExactly(const SoundingSection& sounding) const;
    ChordMatch Explain(const ChordSection& section);
    std::vector<ChordSection> DivideIntoBeats(const ChordSection& bar);
    std::vector<SoundingSection> FindDivision(int start);
    std::optional<ChordSection> JoinWithCertain(const ChordSection& first, const ChordSection& second) const;
    void JoinWithCertainNeighbours(std::vector<ChordSection>& sections) const;
    void JoinUncertainPairs(std::vector<ChordSection>& sections) const;

    const SoundingNotes& notes_;
    ChordFinder& finder_;
    TimeSignature signature_;
    int options_;
};

int count_bits(int mask)
{
    return std::popcount(static_cast<unsigned>(mask));
}

}

std::vector<ChordSection> BarChords::Detect(int start, int end)
{
    int bar_length = time_signature_ticks_per_bar(signature_);
    int position = start;
    while (position + bar_length < end && !notes_.Section(position, bar_length).sounding)
        position += bar_length;

    std::vector<ChordSection> sections;
    do {
        AddBar(notes_.Section(position, bar_length), sections);
        position += bar_length;
    } while (position < end);
    sections[0].length += sections[0].start - start;
    sections[0].start = start;

    JoinWithCertainNeighbours(sections);
    JoinUncertainPairs(sections);
    for (ChordSection& section : sections) {
        if (!section.is_certain)
            section.chord = Explain(section);
    }
    return sections;
}

void BarChords::AddBar(const SoundingSection& sounding, std::vector<ChordSection>& sections)
{
    ChordSection bar = NameExactly(sounding);
    ChordSection* last = sections.empty() ? nullptr : &sections.back();
    bool divides_bars = options_ & chord_detection_in_beats && signature_.IsValid();
    if (last && !bar.sounding) {
        last->length += bar.length; // a rest belongs to the harmony before it
    } else if (last && signature_.numerator == 1 && last->pitch_classes == bar.pitch_classes) {
        *last = NameExactly(notes_.Join(*last, bar));
    } else if (divides_bars && count_bits(bar.pitch_classes) > 3) {
        for (const ChordSection& part : DivideIntoBeats(bar))
            sections.push_back(part);
    } else {
        sections.push_back(bar);
    }
}

ChordSection BarChords::Weigh(const SoundingSection& sounding) const
{
    static constexpr float passing_parts[] = {0.01f, 0.02f, 0.05f, 0.2f};
    int pitch_classes = sounding.WithoutPassingNotes(sounding.sounding, passing_parts[options_ & 3]);
    return {sounding, pitch_classes, {}, false};
}

ChordSection BarChords::NameExactly(const SoundingSection& sounding) const
{
    bool takes_two = options_ & (chord_detection_of_two_notes | chord_detection_of_thirds);
    ChordSection section = Weigh(sounding);
    if (count_bits(section.pitch_classes) < (takes_two ? 2 : 3))
        return section;
    section.chord = finder_.FindExact(section.pitch_classes, section.lowest_pitch);
    section.is_certain = static_cast<bool>(section.chord);
    if (options_ & chord_detection_of_thirds)
        section.chord = finder_.GiveThird(section.chord);
    return section;
}

ChordMatch BarChords::Explain(const ChordSection& section)
{
    // A ninth is left out when it sounds for less than an eighth of the time.
    static constexpr float price_of_everything = 1500;
    return finder_.Explain(section, section.pitch_classes, price_of_everything).chord;
}

// The chords within a bar, or the bar itself if it is one chord.
std::vector<ChordSection> BarChords::DivideIntoBeats(const ChordSection& bar)
{
    std::vector<ChordSection> parts;
    for (const SoundingSection& sounding : FindDivision(bar.start)) {
        ChordSection part = Weigh(sounding);
        part.chord = Explain(part);
        part.is_certain = true;
        if (!parts.empty() && parts.back().chord == part.chord)
            parts.back() = {notes_.Join(parts.back(), part), part.pitch_classes, part.chord, true};
        else
            parts.push_back(part);
    }
    return parts.size() == 1 ? std::vector{bar} : parts;
}

// The parts of a bar that the fewest and simplest chords explain.
std::vector<SoundingSection> BarChords::FindDivision(int start)
{
    static constexpr float price_of_everything = 400; // low: passing notes are no reason for a change
    static constexpr float price_of_change = 25;
    static constexpr int most_beats = 16;

    int beat_count = signature_.numerator;
    int beat_length = time_signature_ticks_per_beat(signature_);
    std::array<SoundingSection, most_beats> beats;
    for (int i = 0; i < beat_count; i++)
        beats[i] = notes_.Section(start + i * beat_length, beat_length);

    struct Division {
        float cost = FLT_MAX;
        SoundingSection last;
    };
    std::array<Division, most_beats + 1> best; // by the number of beats from the bar's start
    best[0].cost = 0;
    for (int from = 0; from < beat_count; from++) {
        SoundingSection part = beats[from];
        int sounding_beats = 0;
        for (int to = from + 1; to <= beat_count; to++) {
            if (to > from + 1)
                part = notes_.Join(part, beats[to - 1]);
            sounding_beats += beats[to - 1].sounding ? 1 : 0;
            float cost = best[from].cost + price_of_change;
            if (cost >= best[to].cost)
                continue;
            cost += static_cast<float>(sounding_beats)
                * finder_.Explain(part, part.sounding, price_of_everything).cost;
            if (cost < best[to].cost)
                best[to] = {cost, part};
        }
    }
    std::vector<SoundingSection> parts;
    for (int beat = beat_count; beat > 0; beat -= parts.back().length / beat_length)
        parts.push_back(best[beat].last);
    std::ranges::reverse(parts);
    return parts;
}

// The section that a certain and an uncertain neighbour form, if that is exactly a chord and no larger one.
std::optional<ChordSection> BarChords::JoinWithCertain(
    const ChordSection& first, const ChordSection& second) const
{
    ChordMatch known = first.is_certain ? first.chord : second.chord;
    if (first.is_certain == second.is_certain || !known)
        return std::nullopt;
    ChordSection joined = NameExactly(notes_.Join(first, second));
    bool is_same_size =
        joined.is_certain && joined.chord.type->intervals.Count() == known.type->intervals.Count();
    return is_same_size ? std::optional(joined) : std::nullopt;
}

// Uncertain sections join a neighbour, the one before them if both fit.
void BarChords::JoinWithCertainNeighbours(std::vector<ChordSection>& sections) const
{
    // Joined sections leave a gap between those that are done and those ahead.
    size_t done = 0;
    size_t ahead = 0;
    while (ahead < sections.size()) {
        ChordSection section = sections[ahead++];
        std::optional<ChordSection> joined;
        if (!section.is_certain && done > 0 && (joined = JoinWithCertain(sections[done - 1], section)))
            done--;
        else if (!section.is_certain && ahead < sections.size()
            && (joined = JoinWithCertain(section, sections[ahead])))
            ahead++;
        if (!joined) {
            sections[done++] = section;
            continue;
        }
        // The section before it has a new neighbour to join.
        sections[--ahead] = *joined;
        if (done > 0)
            sections[--ahead] = sections[--done];
    }
    sections.resize(done);
}

void BarChords::JoinUncertainPairs(std::vector<ChordSection>& sections) const
{
    size_t done = 0;
    for (const ChordSection& section : sections) {
        ChordSection joined;
        if (!section.is_certain && done > 0 && !sections[done - 1].is_certain)
            joined = NameExactly(notes_.Join(sections[done - 1], section));
        if (joined.is_certain)
            sections[done - 1] = joined;
        else
            sections[done++] = section;
    }
    sections.resize(done);
}

std::vector<DetectedChord> detect_bar_chords(
    const SoundingNotes& notes, ChordFinder& finder, int start, int end, TimeSignature signature, int options)
{
    std::vector<DetectedChord> chords;
    for (const ChordSection& section : BarChords(notes, finder, signature, options).Detect(start, end))
        chords.push_back({section.start, section.length, section.chord});
    return chords;
}
