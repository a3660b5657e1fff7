#include "song/track_renderer.h"

#include "framework/fourcc.h"
#include "song/song.h"
#include "song/track.h"
#include "transforms/expression.h"
#include "transforms/variation.h"

#include <algorithm>
#include <ranges>

namespace {

void voice_for_guitar(MyChord& chord)
{
    chord.ToGuitarVoicing();
    chord.SetVoicingText({});
}

void voice_chord(MyChord& chord, const PhraseInstance::Voicing& voicing)
{
    if (voicing.kind == PhraseInstance::Voicing::plain)
        chord.SetVoicingText({});
    else if (voicing.kind == PhraseInstance::Voicing::for_guitar)
        voice_for_guitar(chord);
    else if (voicing.compile_only)
        chord.SetVoicingTextCompileOnly(voicing.text);
    else
        chord.SetVoicingText(voicing.text);
}

// The parent has had the track's variations already.
bool plays_varied_notes(const PhraseInstance& instance)
{
    const PhraseInstance* parent = instance.parent;
    return parent && parent->track == instance.track && !instance.inherit_definition_notes
        && !parent->def.LendsGenerators();
}

bool needs_next_phrase(const PhraseInstance& instance)
{
    return (instance.def.IsGenerated() && instance.def.flags & PhraseDef::needs_next_phrase)
        || std::ranges::any_of(instance.controllers, [](const DeepPtr<PhraseController>& controller) {
               return controller->flags & PhraseController::needs_next_phrase;
           });
}

// Of what sounds; 0 when nothing does.
float average_note(const PhraseNoteList& notes)
{
    int sum = 0;
    int count = 0;
    for (const PhraseNoteEvent& event : notes.events) {
        if (event.HasValidNote()) {
            sum += event.note;
            count++;
        }
    }
    return count > 0 ? static_cast<float>(sum) / static_cast<float>(count) : 0;
}

}

TrackRenderer::TrackRenderer(Track& track) : track_(track)
{
    Song& song = *track.song;
    song.Root().ForEach([&](const SongFragment& fragment) {
        if (fragment.IsLeaf())
            sections_.push_back(&fragment);
    });
    if (song.live_chord)
        held_chord_ = song.GetHeldChord();
    has_ghosts_ = song.Tracks().FindIf([&](const Track* other) { return other->ghost_source == &track; });
}

void TrackRenderer::Render(const TList<PhraseInstance*>& instances)
{
    for (uint32_t when : {0u, PhraseDef::rendered_last}) {
        for (PhraseInstance* instance : instances) {
            if ((instance->def.flags & PhraseDef::rendered_last) == when)
                RenderInstance(*instance);
        }
    }
    VaryTrack();
    for (const auto& instance : track_.Instances()) {
        if (std::exchange(instance->needs_track_variations, false))
            Finish(*instance);
    }
}

// Ghosts that want it so show the phrase as it is by itself, without what leads to the next one.
void TrackRenderer::RenderInstance(PhraseInstance& instance)
{
    PhraseInstance* next = needs_next_phrase(instance) ? FindNext(instance) : nullptr;
    if (next)
        RenderBefore(*next, nullptr); // it comes again, but its first note is asked for now
    if (next && has_ghosts_) {
        RenderBefore(instance, nullptr);
        instance.baked_events = instance.events;
    }
    RenderBefore(instance, next);
    if (!next && has_ghosts_)
        instance.baked_events = instance.events;
}

// Variations get notes that are resolved, and may write others: so that is done twice.
void TrackRenderer::RenderBefore(PhraseInstance& instance, const PhraseInstance* next)
{
    const std::vector<HarmonySegment> harmony = PlayedHarmony(instance);
    const controller_parameters& context = PrepareContext(instance, next);
    instance.Generate(&context);
    if (track_.waiting_instances_.IndexOf(&instance) >= 0)
        return;
    Transpose(instance, harmony);
    instance.ResolveNotes(harmony);
    instance.AddVoicingAlternatives(harmony);
    if (Vary(instance, context))
        instance.ResolveNotes(harmony);
    instance.ApplyVoiceLeading(harmony);
    for (DeepPtr<PhraseController>& controller : instance.controllers) {
        if (controller->flags & PhraseController::runs_last)
            controller->Run(instance, context);
    }
}

// False when there was nothing to run.
bool TrackRenderer::Vary(PhraseInstance& instance, const controller_parameters& context)
{
    bool has_run = !instance.controllers.IsEmpty();
    instance.ApplyControllers(context);
    if (plays_varied_notes(instance))
        return has_run;
    for (DeepPtr<PhraseController>& controller : track_.controllers) {
        if (controller->flags & PhraseController::track_wide)
            continue;
        has_run |= controller->IsActive();
        controller->Run(instance, context);
    }
    return has_run;
}

void TrackRenderer::VaryTrack()
{
    if (track_.Instances().empty())
        return;
    PhraseInstance& first = *track_.Instances().front();
    const controller_parameters& context = PrepareContext(first, nullptr);
    VariationRange range = {track_.Instances(), std::min(first.position, 0), longest_song};
    for (DeepPtr<PhraseController>& controller : track_.controllers) {
        if (controller->flags & PhraseController::track_wide)
            controller->RunOnRange(range, context);
    }
}

void TrackRenderer::Finish(PhraseInstance& instance)
{
    instance.UpdateExtent();
    instance.events.SilenceOverlaps();
    if (has_ghosts_)
        instance.baked_events_alt = instance.events;
}

// What generators and variations are told

PhraseInstance* TrackRenderer::FindNext(PhraseInstance& instance) const
{
    int end = instance.position + instance.GetRootLength();
    auto next = std::ranges::find_if(track_.Instances(),
        [&](const auto& other) { return other->position >= end && other.get() != &instance; });
    return next != track_.Instances().end() ? next->get() : nullptr;
}

const controller_parameters& TrackRenderer::PrepareContext(
    PhraseInstance& instance, const PhraseInstance* next)
{
    controller_parameters& context = *track_.PrepareRenderContext(&instance, instance.position);
    if (!next)
        return context;
    PhraseNoteEvent first;
    first.note = 60;
    if (!next->events.events.IsEmpty())
        first = next->events.events[0];
    if (first.note <= 0)
        return context;
    context.option_records.Add({fourcc("Xnot"), first.note});
    context.option_records.Add({fourcc("Xflg"), static_cast<int>(first.flags)});
    context.option_records.Add({fourcc("Xidx"), first.pitch_index});
    context.option_records.Add({fourcc("Xofs"), first.step_offset});
    return context;
}

// Automatic transposition

void TrackRenderer::Transpose(PhraseInstance& instance, const std::vector<HarmonySegment>& harmony)
{
    const MyChord* chord = &harmony[0].chord;
    const Scale* scale = &harmony[0].scale;
    const PhraseController& envelope =
        track_.phrase_envelope ? *track_.phrase_envelope : *track_.song->global_phrase_envelope;
    float pitch = envelope.GetParameterValue(0, instance.position);

    switch (instance.auto_transpose_mode) {
    case PhraseInstance::match_previous:
        if (PhraseInstance* previous = FindPrevious(instance, harmony))
            instance.MatchPitchesTo(*previous, chord, scale);
        break;
    case PhraseInstance::match_average_of_previous:
        if (PhraseInstance* previous = FindPrevious(instance, harmony)) {
            if (float average = average_note(previous->events); average > 0)
                instance.FitAveragePitch(average, chord, scale);
        }
        break;
    case PhraseInstance::highest_note_on_envelope:
        instance.FitHighestNote(pitch, instance.transposition_mode);
        break;
    case PhraseInstance::average_on_envelope:
        instance.FitAveragePitch(pitch, chord, scale);
        break;
    case PhraseInstance::follow_envelope:
        instance.FollowParameterCurve(envelope);
        break;
    }
}

// The phrase that ends where this one starts. Of several it is the one whose highest note is nearer. The
// transposition is only to be found, so it doesn't count.
PhraseInstance* TrackRenderer::FindPrevious(
    PhraseInstance& instance, const std::vector<HarmonySegment>& harmony) const
{
    int transposition = std::exchange(instance.transposition, 0);
    instance.ResolveNotes(harmony);
    instance.transposition = transposition;
    auto distance_to = [&](const PhraseInstance& other) {
        return std::abs(other.events_range.highest - instance.events_range.highest);
    };
    PhraseInstance* previous = nullptr;
    for (const auto& other : track_.Instances() | std::views::reverse) {
        bool ends_here = other->position + other->GetRootLength() == instance.position;
        if (!ends_here || other.get() == &instance)
            continue;
        if (!previous || distance_to(*other) < distance_to(*previous))
            previous = other.get();
    }
    return previous;
}

// Harmony

template <typename MakeSegment>
std::vector<HarmonySegment> TrackRenderer::HarmonyUnder(
    PhraseInstance& instance, MakeSegment make_segment) const
{
    int end = instance.position + instance.GetRootLength();
    auto next = std::ranges::upper_bound(sections_, std::max(instance.position, 0), {}, &SongFragment::start);
    auto section = next - 1; // the first one starts at 0
    std::vector<HarmonySegment> harmony;
    do {
        harmony.push_back(make_segment(**section));
        harmony.back().start = (*section)->start - instance.position;
    } while (++section != sections_.end() && (*section)->start < end);
    return harmony;
}

std::vector<HarmonySegment> TrackRenderer::PlayedHarmony(PhraseInstance& instance) const
{
    return HarmonyUnder(
        instance, [&](const SongFragment& section) { return PlayedSegment(section, instance); });
}

HarmonySegment TrackRenderer::PlayedSegment(const SongFragment& section, const PhraseInstance& instance) const
{
    HarmonySegment segment;
    segment.chord = instance.use_own_chord ? instance.chord
        : held_chord_.HasNotes()           ? held_chord_
                                           : section.GetChord();
    segment.scale = instance.use_own_scale ? instance.scale : section.GetScale();
    if (instance.def.flags & PhraseDef::scales_from_chords)
        segment.scale.DeriveFromChord(segment.chord);

    MyChord& chord = segment.chord;
    if (instance.voicing.source == PhraseInstance::own_voicing)
        voice_chord(chord, instance.voicing);
    else if (instance.voicing.source == PhraseInstance::track_voicing
        && track_.voicing.source == PhraseInstance::own_voicing)
        voice_chord(chord, track_.voicing);
    else if (track_.type == Track::guitar)
        voice_for_guitar(chord);
    else if (track_.voicing.compile_only || instance.voicing.compile_only)
        chord.SetVoicingTextCompileOnly(chord.GetVoicingText());
    chord.BuildNotes(&segment.scale);
    return segment;
}

// The editor shows chords as they are written, without their voicing.
HarmonySegment TrackRenderer::WrittenSegment(const SongFragment& section) const
{
    HarmonySegment segment = {.chord = section.GetChord(), .scale = section.GetScale()};
    if (track_.HasGuitarVoicing())
        voice_for_guitar(segment.chord);
    else
        segment.chord.SetVoicingText({});
    segment.chord.BuildNotes(&segment.scale);
    return segment;
}

void TrackRenderer::RenderEditorNotes(PhraseInstance& instance)
{
    const std::vector<HarmonySegment> harmony =
        HarmonyUnder(instance, [&](const SongFragment& section) { return WrittenSegment(section); });
    bool needs_next = instance.def.IsGenerated() && instance.def.flags & PhraseDef::needs_next_phrase;
    instance.GenerateWithParents(&PrepareContext(instance, needs_next ? FindNext(instance) : nullptr));
    instance.ResolveNotes(harmony, true);
    apply_default_expression(instance.editor_notes);
}
