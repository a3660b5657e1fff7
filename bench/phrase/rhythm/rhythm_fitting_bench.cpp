#include "phrase/rhythm/rhythm_fitting.h"

#include "phrase/controllers/phrase_controller.h"
#include "phrase/instance/phrase_def.h"
#include "phrase/instance/phrase_instance.h"

#include <benchmark/benchmark.h>

namespace {

// Plays notes of random lengths, as the generator does that is searched longest.
void play_randomly(
    PhraseController& controller, PhraseInstance& instance, const controller_parameters& context)
{
    rnd_context random = ensure_parameter_seed(controller, 0);
    PhraseNoteList& rhythm = instance.def.rhythm_notes;
    int length = controller.LengthToFill(instance, context, rhythm.length);
    rhythm.ClearEvents(length);
    for (int start = 0; start < length;) {
        int ticks = 64 << random_index(4, &random);
        rhythm.Insert(PhraseNoteEvent::MakeMiddleC(start, ticks, strong_accent));
        start += ticks;
    }
}

// The wanted number is out of reach, so that all 20,000 runs take place.
void FitRandomRhythm(benchmark::State& state)
{
    auto definition = std::make_unique<PhraseDef>();
    definition->name = "Smooth Rhythm";
    definition->generator_controller = std::make_unique<PhraseController>();
    definition->generator_controller->name = definition->name;
    definition->generator_controller->process = play_randomly;
    for (const char* key : {"smallestdur", "longestdur", "allow121"})
        definition->generator_controller->AddParameter({.key = key});
    phrase_definitions.Add(std::move(definition));

    auto controller = make_phrase_controller("Smooth Rhythm");
    for (auto _ : state)
        fit_rhythm_note_count(*controller, 4096, 1000);
    phrase_definitions.MakeEmpty();
}
BENCHMARK(FitRandomRhythm)->Unit(benchmark::kMillisecond);

}
