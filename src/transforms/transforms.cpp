#include "transforms/transforms.h"

#include "transforms/markov/markov_state.h"
#include "transforms/melody/melody_settings.h"

Transforms::Transforms()
{
    variation_library = &variations_;
    transform_services = this;
}

Transforms::~Transforms()
{
    transform_services = &no_transforms;
    variation_library = nullptr;
}

std::unique_ptr<GeneratorState> Transforms::MakeMarkov()
{
    return std::make_unique<MarkovState>();
}

std::unique_ptr<MelodySettingsState> Transforms::MakeMelodySettings()
{
    return std::make_unique<MelodyEditorSettings>();
}
