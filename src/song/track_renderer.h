#pragma once

#include "phrase/phrase_instance.h"

#include <vector>

class SongFragment;
class Track;

// Makes the notes of the phrases on a track. It serves one pass, in which the song stays as it is.
class TrackRenderer {
public:
    explicit TrackRenderer(Track& track);

    // What is played: `events` of these phrases, as they sound.
    void Render(const TList<PhraseInstance*>& instances);

    // What the phrase editor shows: `editor_notes`.
    void RenderEditorNotes(PhraseInstance& instance);

    // The chords and scales under a phrase, as they are played. What lies outside the song has those of its
    // end.
    std::vector<HarmonySegment> PlayedHarmony(PhraseInstance& instance) const;

private:
    void RenderInstance(PhraseInstance& instance);
    void RenderBefore(PhraseInstance& instance, const PhraseInstance* next);
    bool Vary(PhraseInstance& instance, const controller_parameters& context);
    void VaryTrack();
    void Finish(PhraseInstance& instance);

    PhraseInstance* FindNext(PhraseInstance& instance) const;
    const controller_parameters& PrepareContext(PhraseInstance& instance, const PhraseInstance* next);

    void Transpose(PhraseInstance& instance, const std::vector<HarmonySegment>& harmony);
    PhraseInstance* FindPrevious(PhraseInstance& instance, const std::vector<HarmonySegment>& harmony) const;

    template <typename MakeSegment>
    std::vector<HarmonySegment> HarmonyUnder(PhraseInstance& instance, MakeSegment make_segment) const;
    HarmonySegment PlayedSegment(const SongFragment& section, const PhraseInstance& instance) const;
    HarmonySegment WrittenSegment(const SongFragment& section) const;

    Track& track_;
    std::vector<const SongFragment*> sections_; // all that has no children, in order
    MyChord held_chord_; // without notes when the written ones are played
    bool has_ghosts_ = false;
};
