#pragma once

#include "phrase/instance/phrase_instance.h"

#include <span>
#include <vector>

class Track;

// Renders the phrases on a track into notes: resolves them against the song's harmony and applies their
// variations. Make one for each pass; the song must not change while it lives.
class TrackRenderer {
public:
    explicit TrackRenderer(Track& track);

    // Fills `events` of these phrases: the notes that are played.
    void Render(const TList<PhraseInstance*>& instances);

    // Fills `editor_notes`: the notes that the phrase editor shows.
    void RenderEditorNotes(PhraseInstance& instance);

    // The harmony under a phrase, as it is played. It lasts until the next call.
    std::span<const HarmonySegment> PlayedHarmony(PhraseInstance& instance);

private:
    void RenderInstance(PhraseInstance& instance);
    void RenderAhead(PhraseInstance& instance);
    void RenderOnce(PhraseInstance& instance, const PhraseInstance* next);
    bool Vary(PhraseInstance& instance, const controller_parameters& context);
    void VaryTrack();
    void Finish(PhraseInstance& instance);
    void ShiftNoteRange(int semitones);
    void FindNoteRange();

    PhraseInstance* FindNext(PhraseInstance& instance) const;
    const controller_parameters& PrepareContext(PhraseInstance& instance, const PhraseInstance* next);

    void Transpose(PhraseInstance& instance, std::span<const HarmonySegment> harmony);
    PhraseInstance* FindPrevious(PhraseInstance& instance, std::span<const HarmonySegment> harmony) const;

    std::span<const HarmonySegment> HarmonyUnder(PhraseInstance& instance) const;
    const PhraseInstance::Voicing* FindVoicing(const PhraseInstance& instance) const;

    Track& track_;
    const std::vector<HarmonySegment>& song_harmony_;
    std::vector<HarmonySegment> own_harmony_; // of a phrase that differs from the song
    MyChord held_chord_; // without notes when the written ones are played
    bool has_ghosts_ = false;
    bool needs_note_range_ = false; // a variation of the whole track has changed it
};
