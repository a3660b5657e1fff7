#include "context/operations/voicings.h"

#include "context/operations/note_section.h"
#include "framework/random.h"

#include <algorithm>
#include <map>

namespace {

using Candidate = note_section::Candidate;

// Plays the note whenever the model sounds. The copies are not locked: the next voicing may replace them.
void double_candidate(PhraseNoteList& notes, const Candidate& model, int note)
{
    int first = notes.events.Count();
    notes.AppendCopiesWithPitch(model.events, notes, note);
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

// The old notes are only marked, so that the indices of all sections hold.
void apply_voicing(
    PhraseNoteList& notes, const note_section& section, const std::vector<VoicingTask::Tone>& tones)
{
    for (const VoicingTask::Tone& tone : tones) {
        if (const Candidate* model = section.FindCandidateByDegree(tone.degree))
            double_candidate(notes, *model, tone.note);
    }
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
    double_candidate(notes, model ? *model : *lowest, added->note);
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

    std::vector<TickRange> unchanged;
    for (const auto& [task, choices] : choices_by_task) {
        VoicingSearch search(task);
        for (auto [section, draw] : choices) {
            if (search.Count() == 0)
                unchanged.push_back(section->ticks);
            else
                apply_voicing(notes, *section, search.Voicing(draw % search.Count()));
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
