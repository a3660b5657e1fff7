#include "context/operations/voicings.h"

#include "context/operations/note_section.h"
#include "framework/random.h"

#include <algorithm>
#include <map>

namespace {

using Candidate = note_section::Candidate;

// Plays the note whenever the models do. The copies are not locked: the next voicing may replace them.
void double_events(PhraseNoteList& notes, const TArray<int>& models, int note)
{
    int first = notes.events.Count();
    notes.AppendCopiesWithPitch(models, notes, note);
    for (int i = first; i < notes.events.Count(); i++)
        notes.events[i].flags &= ~note_locked;
}

// The density says how many of the candidates sound, the range how many of the lowest are left out. Its count
// is below 1 when locked notes leave nothing to choose.
VoicingTask make_task(const note_section& section, const ContextOptions& options, Voicing voicing)
{
    constexpr int fewest_tones = 3;

    VoicingTask task = {.tones = {},
        .distance = options.voicing_distance,
        .allows_octaves = options.repeat_chord_notes != 0,
        .is_widest = voicing == Voicing::widest};
    int highest_degree = 0;
    int locked = 0;
    unsigned locked_degrees = 0;
    for (const Candidate& candidate : section.candidates) {
        highest_degree = std::max(highest_degree, candidate.degree);
        locked += candidate.is_locked;
        (candidate.is_locked ? locked_degrees : task.degrees) |= 1u << candidate.degree;
    }
    task.degrees &= ~locked_degrees;

    int total = static_cast<int>(section.candidates.size());
    int wanted = std::max(to_int(static_cast<float>(total) * options.voicing_density + 0.5f), fewest_tones);
    int unused =
        std::max(to_int((1 - options.voicing_range) * static_cast<float>(total - highest_degree - 1)), 0);
    int usable = total - unused - locked;
    task.count = std::min(wanted - locked, usable);
    for (int i = unused; std::ssize(task.tones) < usable; i++) {
        if (!section.candidates[i].is_locked)
            task.tones.push_back(section.candidates[i]);
    }
    return task;
}

// Adds those notes of a higher octave that sound while none of the others does. Both are in order.
void add_where_silent(TArray<int>& models, const TArray<int>& higher, const PhraseNoteList& meant)
{
    const int count = models.Count();
    int next = 0;
    int busy_until = 0;
    for (int index : higher) {
        const PhraseNoteEvent& note = meant.events[index];
        for (; next < count && meant.events[models[next]].start < note.SoundingEnd(); next++)
            busy_until = std::max(busy_until, meant.events[models[next]].SoundingEnd());
        if (busy_until <= note.start)
            models.Add(index);
    }
    std::ranges::sort(models);
}

// The notes whose rhythm a tone of that degree takes over. Under a long chord some strikes may have the
// degree only in another octave than the lowest one, and would be lost without it.
TArray<int> find_models(const note_section& section, int degree, const PhraseNoteList& meant)
{
    const Candidate* lowest = section.FindCandidateByDegree(degree);
    if (!lowest)
        return {};
    TArray<int> models = lowest->events;
    for (const Candidate& candidate : section.candidates) {
        const bool is_higher = candidate.degree == lowest->degree && candidate.note > lowest->note;
        if (is_higher && !candidate.is_locked)
            add_where_silent(models, candidate.events, meant);
    }
    return models;
}

// The old notes are only marked, so that the indices of all sections hold.
void apply_voicing(PhraseNoteList& notes, const PhraseNoteList& meant, const note_section& section,
    const std::vector<VoicingTask::Tone>& tones)
{
    for (const VoicingTask::Tone& tone : tones)
        double_events(notes, find_models(section, tone.degree, meant), tone.note);
    for (const Candidate& candidate : section.candidates) {
        if (candidate.is_locked)
            continue;
        for (int index : candidate.events)
            notes.events[index].flags |= note_to_delete;
    }
}

void extend_voicing_down(PhraseNoteList& notes, const note_section& section, const ContextOptions& options)
{
    const Candidate* lowest = section.FirstVoicedCandidate();
    if (!lowest || lowest->is_locked)
        return;
    auto added =
        std::find_if(section.candidates.rbegin(), section.candidates.rend(), [&](const Candidate& c) {
            return lowest->note - c.note >= options.voicing_distance
                && (c.degree != lowest->degree || options.repeat_chord_notes);
        });
    if (added == section.candidates.rend())
        return;
    const Candidate* model = section.FindVoicedCandidate(added->degree);
    double_events(notes, (model ? model : lowest)->events, added->note);
}

}

std::vector<TickRange> revoice_chords(
    PhraseNoteList& notes, const PhraseHarmony& harmony, const ContextOptions& options, Voicing voicing)
{
    // Sections with the same chord and the same locks share one search.
    struct Choice {
        const note_section* section;
        uint64_t draw;
    };
    std::map<VoicingTask, std::vector<Choice>> choices_by_task;
    const std::vector<note_section> sections = collect_note_sections(notes, harmony, options);
    for (const note_section& section : sections) {
        VoicingTask task = make_task(section, options, voicing);
        if (section.has_notes && task.count > 0)
            choices_by_task[std::move(task)].push_back({&section, rnd_u64()});
    }

    const PhraseNoteList meant = notes.AsMeant();
    std::vector<TickRange> unchanged;
    for (const auto& [task, choices] : choices_by_task) {
        VoicingSearch search(task);
        for (auto [section, draw] : choices) {
            if (search.Count() == 0)
                unchanged.push_back(section->ticks);
            else
                apply_voicing(notes, meant, *section, search.Voicing(draw % search.Count()));
        }
    }
    notes.RemoveMarked();
    std::ranges::sort(unchanged, {}, &TickRange::start);
    return unchanged;
}

void extend_voicings_down(PhraseNoteList& notes, const PhraseHarmony& harmony, const ContextOptions& options)
{
    for (const note_section& section : collect_note_sections(notes, harmony, options))
        extend_voicing_down(notes, section, options);
}
