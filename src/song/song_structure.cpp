// Building and cutting the structure of a song.

#include "song/song.h"

#include <algorithm>

static std::unique_ptr<SongFragment> make_section(int length, const MyChord& chord)
{
    auto section = std::make_unique<SongFragment>();
    section->length = length;
    section->chord = chord;
    section->tempo = SongFragment::inherit_tempo;
    return section;
}

SongFragment* Song::CreateDefaultStructure(int length, const Scale* scale)
{
    SongEdit edit(*this);
    SongFragment* part = root_.AddChild(std::make_unique<SongFragment>());
    SongFragment* line = part->AddChild(std::make_unique<SongFragment>());
    root_.tempo = 120;
    root_.time_signature = {4, 4};
    root_.scale = scale ? *scale : Scale::FromName("Major");
    root_.chord = root_.scale.GetTonicChord();
    SetSingleChildFragment(line, length);
    return line;
}

void Song::SetSingleChildFragment(SongFragment* line, int length)
{
    SongEdit edit(*this);
    if (line->Depth() != SongFragment::line_depth)
        return;
    line->Clear();
    line->AddChild(make_section(length, MyChord::Major()));
    MarkStructureChanged();
    ApplyPendingChanges();
}

// The line that a section at the tick would lie in, with one section at least; or null.
SongFragment* Song::FindLineAt(int tick)
{
    SongFragment* line = root_.FindAt(tick, SongFragment::line_depth);
    if (!line || line->Depth() != SongFragment::line_depth || line->IsPlaceholder())
        return nullptr;
    if (line->IsLeaf()) {
        auto section = std::make_unique<SongFragment>();
        section->name = line->MakeUniqueChildName();
        section->start = line->start;
        section->length = line->length;
        line->AddChild(std::move(section));
    }
    return line;
}

// Takes the section's span away from the others of the line: they are cut or go. Gives the place that is free
// then. What is left behind the section of one that it divides comes back as `rest`.
static int make_room(SongFragment& line, const SongFragment& section, std::unique_ptr<SongFragment>& rest)
{
    const TList<SongFragment*>& others = line.Children();
    int index = others.IndexWhere([&](SongFragment* other) { return other->End() > section.start; });
    if (index < 0)
        return others.Count();
    if (others[index]->start < section.start) {
        SongFragment& divided = *others[index];
        if (divided.End() > section.End()) {
            rest = std::make_unique<SongFragment>();
            static_cast<SongFragmentContent&>(*rest) = divided;
            rest->start = section.End();
            rest->length = divided.End() - section.End();
        }
        divided.length = section.start - divided.start;
        index++;
    }
    while (index < others.Count() && others[index]->End() <= section.End())
        line.RemoveChild(index);
    if (index < others.Count() && others[index]->start < section.End()) {
        others[index]->length = others[index]->End() - section.End();
        others[index]->start = section.End();
    }
    return index;
}

void Song::InsertFragment(int tick, std::unique_ptr<SongFragment> section)
{
    SongEdit edit(*this);
    // What doesn't fit into the line goes on in the next one.
    for (int left = section->length; left > 0;) {
        SongFragment* line = FindLineAt(tick);
        if (!line)
            return;
        auto piece = std::make_unique<SongFragment>();
        static_cast<SongFragmentContent&>(*piece) = *section;
        piece->name = line->MakeUniqueChildName();
        piece->start = tick;
        piece->length = std::min(left, line->End() - tick);
        tick += piece->length;
        left -= piece->length;

        std::unique_ptr<SongFragment> rest;
        int index = make_room(*line, *piece, rest);
        line->InsertChild(std::move(piece), index);
        if (rest) {
            rest->name = line->MakeUniqueChildName();
            line->InsertChild(std::move(rest), index + 1);
        }
        structure_changed_ = true;
    }
}

int Song::InsertChordsAt(int tick, const TList<MyChord*>& chords)
{
    static constexpr int grid = 32;

    SongEdit edit(*this);
    ApplyPendingChanges();
    tick = std::max(tick, 0);
    if (chords.IsEmpty() || tick >= root_.End())
        return 0;
    SongFragment* first = root_.FindAt(tick);
    first->SplitAt(tick - first->start);
    root_.ClearSelection();

    // Sections begin on the grid. Each reaches to the next one, the last as far as its chord.
    for (MyChord* chord : chords) {
        const SongFragment* place = root_.FindAt(tick);
        if (!place)
            break;
        MyChord inserted = *chord;
        Scale scale = place->GetScale();
        if (root_.chord_spelling != chord_naming_notes)
            inserted.MakeScaleRelative(scale);
        else
            inserted.ResolveScaleDegrees(&scale);
        int start = tick / grid * grid;
        tick += chord->length < 1 ? ticks_per_whole : chord->length;
        int end = chord == chords.LastItem() ? tick : tick / grid * grid;
        InsertFragment(start, make_section(end - start, inserted));
    }
    MarkStructureChanged();
    ApplyPendingChanges();
    return tick;
}
