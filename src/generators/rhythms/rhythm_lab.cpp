// "Rhythm Lab": notes picked from patterns of accents. Its settings and its seed are in RhythmLabAccents.

#include "generators/generator.h"
#include "generators/rhythms/rhythm_lab_accents.h"

namespace {

constexpr ParameterDescription editor_parameter =
    control_parameter("SRUI", "UI", ControlKind::accents_editor, 0, 0, 1)
        .Display(DisplayCode::density)
        .Format("%0F")
        .Help("Rhythm Lab UI");

void rhythm_lab_generator_function(
    PhraseController& controller, PhraseInstance& instance, const controller_parameters& context)
{
    PhraseNoteList& rhythm = begin_rhythm(controller, instance, context);
    if (RhythmLabAccents* accents = lab_accents(controller)) {
        accents->SetLength(rhythm.length);
        accents->Generate(rhythm);
    }
}

}

void rhythm_lab_generator_describe(PhraseController& controller)
{
    controller.flags = PhraseController::uses_seeds;
    controller.AddParameter(editor_parameter);
    controller.accents = DeepPtr<AccentsState>(std::make_unique<RhythmLabAccents>());
    controller.accents->SetLength(ticks_per_whole);
    controller.process = rhythm_lab_generator_function;
}
