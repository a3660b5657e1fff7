#pragma once

#include "phrase/services.h"
#include "transforms/melody/melody_form.h"
#include "transforms/melody/melody_segment.h"
#include "transforms/melody/motif.h"
#include "transforms/melody/segment_chances.h"

// The melody engine. It builds a melody as composers do: a few short motifs that come again, varied.
// GenerateRandomSegments makes the motifs and a plan of segments that play them; Render turns that plan into
// notes, the same ones each time. A plain value, for one thread at a time.
class MelodyEditorSettings : public MelodySettingsState {
public:
    using MelodySegment = ::MelodySegment;
    using MelodyVariation = ::MelodyVariation;

    static constexpr int most_motifs = 8; // that a plan keeps; segments that name a later one are silent

    // Each motif draws a value of its own from such a range.
    struct Range {
        float low;
        float high;
    };

    MelodyEditorSettings();

    // The plan

    TArray<NoteListWithOptions> motifs;
    TArray<MelodySegment> segments; // in playing order

    // What new plans are drawn from

    rnd_context random_state;
    TimeSignature time_signature; // none counts as 4/4
    int melody_motif_count = 2; // how many different melodies and rhythms there are, up to 15
    int rhythm_motif_count = 2;
    SegmentChances segment_chances;

    RhythmFeel rhythm_feel = RhythmFeel::straight;
    Range density{0.4f, 0.7f}; // this and the next three: see MotifRhythmOptions
    int rhythm_generator = 0;
    float probability = 0.5f;
    int modern_parameter = 1;

    Range step_probability{0.4f, 0.6f}; // this and the next five: see MelodyOptions
    Range repeat_probability{0, 0.2f};
    Range return_probability{0, 0.2f};
    AfterLeap after_leap = AfterLeap::step_back;
    int start_degrees = 0b10101; // I, III and V
    ContourWeights weights;

    int note_range_low = 48; // MIDI notes, of which ApplyScale makes the next three
    int note_range_high = 72;
    int low_step = 0; // both 0: an octave to either side of the tonic
    int high_step = 0;
    int steps_per_octave = 7;

    // How the plan is played

    int octave_shift = 0;
    int length_mode = MelodySegment::keep_lengths; // ApplyScale hands these two to the segments
    float velocity = 1;

    int stored_words[3] = {256, 0, 0}; // mean nothing to us, but are stored

    // What belongs to the work on one object: it is neither stored nor cloned.
    struct Session {
        int selected_segment = -1; // its selected notes are rendered as selected; -1 = none
        MelodyForm::Repetition repetition = MelodyForm::Repetition::in_turn; // each plan takes the next

        bool is_chord_aware = false; // new plans follow `chords`, as the flags of MelodyOptions say
        TArray<chord_note_degrees> chords;
        int chord_flags = MelodyOptions::start_on_root | MelodyOptions::chord_notes_at_bar_start
            | MelodyOptions::chord_notes_in_mid_bar;
    };
    Session session;

    // Takes the steps of the note range and of an octave from the scale, unless it is null or has no notes.
    // Then gives all segments the steps per octave, the length mode and the velocity.
    void ApplyScale(const Scale* scale);

    // Replaces the plan by a new one of that many ticks, in whole beats. A count below 1 keeps the one that
    // is set. The rhythms come from `generator_services`.
    void GenerateRandomSegments(int length, int melody_count, int rhythm_count, const Scale* scale);
    void GenerateRandomSegments(int length) override { GenerateRandomSegments(length, 0, 0, nullptr); }

    // Replaces the events by the melody, in degrees of the scale.
    void Render(TArray<PhraseNoteEvent>& events);

    // As the state of a generator. Reading gives 0, or -1 and no change.

    std::unique_ptr<GeneratorState> Clone() const override;
    void Write(PBuffer& target) const override;
    int Read(PBuffer& source) override;
    void Reseed() override; // the variations change otherwise, and so will the next plan

private:
    const NoteListWithOptions* FindMotif(int number) const; // null when there is none

    // Planning
    MelodyForm DrawForm(int beats);
    void AddSegment(int melody_motif, int rhythm_motif, int length);
    int FirstStartOf(int motif) const;
    NoteListWithOptions DrawMotif(int length, int start);
    MotifRhythmOptions DrawRhythmOptions();
    MelodyOptions DrawMelodyOptions();
    NoteList GenerateRhythm(int length, MotifRhythmOptions& options);
    void GenerateMelody(MelodyOptions& options, NoteList& notes, int start);
    void RandomizeSegments();
    void FollowChordRoots();

    // Rendering
    NoteList RenderSegment(MelodySegment& segment, NoteList* previous) const;
    PhraseNoteEvent MakeEvent(BasicNote note, bool is_in_selected_segment) const;
};
