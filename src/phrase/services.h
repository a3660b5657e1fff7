#pragma once

#include "framework/string.h"

#include <cstdint>
#include <memory>

class MyChord;
class PBuffer;
class PhraseController;
class PhraseDef;
class PhraseInstance;
class PhraseNoteList;
class Scale;
struct controller_parameters;

// What phrases ask of the folders above them. Those fill these interfaces in; without them a phrase is still
// edited, rendered, played and stored, alone.

// Takes the MIDI messages of a phrase that is played, in ticks.
class MidiEventSink {
public:
    virtual ~MidiEventSink() = default;

    // Mind the order: `value` is the second data byte (velocity, controller value, high bits of a pitch
    // bend), `key` the first (note, controller, low bits).
    virtual void AddEvent(int tick, int length, uint8_t status, uint8_t value, uint8_t key) = 0;

    // From tick `from` to tick `to`, both included. `kind` is that of a MIDICCCurve.
    virtual void RemoveControllerEvents(int8_t kind, int from, int to) = 0;
};

// The track of a song that an instance lies on. An instance without one stands alone.
class PhraseTrack {
public:
    virtual ~PhraseTrack() = default;

    virtual bool IsReady() const = 0; // has been rendered in the pass that is under way
    virtual bool IsPercussion() const = 0;
    virtual bool HasGuitarVoicing() const = 0;
    virtual bool TakesSecondBakedList() const = 0;

    // The track's controller that turns accents into velocities, or null.
    virtual const PhraseController* ExpressionController() const = 0;

    // Renders the instance again as soon as the tracks that it depends on are ready.
    virtual void AddWaitingInstance(PhraseInstance* instance) = 0;

    // The harmony, metre and tempo around the instance. They stay the track's, until the next call.
    virtual controller_parameters* PrepareRenderContext(PhraseInstance* instance, int song_tick) = 0;

    // The nearest tick that belongs to the song; null when it has none.
    virtual int ClampToSong(int song_tick) const = 0;
    virtual const MyChord* GetChordAt(int song_tick) const = 0;
    virtual const Scale* GetScaleAt(int song_tick) const = 0;

    // Something changed: the track and the others of its song render again.
    virtual void InvalidateAll() = 0;
};

// What a controller owns of a generator's own kind. Phrases copy, store and reseed it without knowing it.
class GeneratorState {
public:
    virtual ~GeneratorState() = default;

    virtual std::unique_ptr<GeneratorState> Clone() const = 0;
    virtual void Write(PBuffer& target) const = 0;
    virtual int Read(PBuffer& source) = 0; // 0 or -1
    virtual void Reseed() = 0;
};

// The settings of the melody engine
class MelodySettingsState : public GeneratorState {
public:
    // New melody segments for a phrase of that length in ticks.
    virtual void GenerateRandomSegments(int length) = 0;
};

// The accents of "Rhythm Lab"
class AccentsState : public GeneratorState {
public:
    virtual void SetLength(int length) = 0; // in ticks
    virtual void SetNoteCount(int count) = 0;
};

// A WAV or AIFF file that is being read
class AudioFile {
public:
    struct Format {
        int encoding; // 1 = whole-number PCM; others can't be played
        int channels;
        int bits_per_sample;
        int sample_rate;
    };

    virtual ~AudioFile() = default;

    virtual Format GetFormat() const = 0;

    // Gives the number of frames read, in the file's own format, or -1.
    virtual int ReadFrames(void* target, int count) = 0;
};

// Functions that the higher folders put here while the program loads. Until then each answers as if there
// were nothing to find.
struct PhraseServices {
    // Gives the definition a copy of the built-in generator of that name. Without a definition it only looks.
    // -1 when there is no such generator.
    int (*assign_generator)(
        const PString& name, PhraseDef* definition) = [](const PString&, PhraseDef*) { return -1; };

    // Makes the controller a copy of the variation preset of that name. -1 when there is none.
    int (*resolve_variation)(const PString& name,
        PhraseController& controller) = [](const PString&, PhraseController&) { return -1; };

    // Null: a stored controller that has such a state can't be read.
    std::unique_ptr<GeneratorState> (*make_markov)() = [] { return std::unique_ptr<GeneratorState>(); };
    std::unique_ptr<MelodySettingsState> (
        *make_melody_settings)() = [] { return std::unique_ptr<MelodySettingsState>(); };
    std::unique_ptr<AccentsState> (*make_accents)() = [] { return std::unique_ptr<AccentsState>(); };

    // Null when the file is missing or not understood.
    std::unique_ptr<AudioFile> (*open_audio_file)(const PString& path,
        bool is_aiff) = [](const PString&, bool) { return std::unique_ptr<AudioFile>(); };

    // Frames per second of the audio output, or 0 when there is none.
    int (*transport_sample_rate)() = [] { return 0; };
};

inline PhraseServices phrase_services;
