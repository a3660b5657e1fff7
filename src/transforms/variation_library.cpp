#include "transforms/variation_library.h"

#include "phrase/controllers/phrase_controller.h"
#include "transforms/variations/expression.h"

VariationDB* variation_library = nullptr;

VariationDB::VariationDB()
{
    RegisterVariations();
    SortByName();
}

void VariationDB::RegisterVariations()
{
    AddVariation(expression_variation_describe);
    AddVariation(audio_gain_variation_describe);
}

void VariationDB::AddVariation(void (*describe)(PhraseController& controller))
{
    auto variation = std::make_shared<PhraseController>();
    describe(*variation);
    auto item = std::make_unique<DatabaseItem>();
    item->name = variation->name;
    item->payload = std::move(variation);
    item->not_stored = true;
    AddItem(std::move(item));
}

int VariationDB::ResolvePreset(const PString& name, PhraseController& controller) const
{
    const PString current = name == "Drum Accents 8ths&16ths" ? "Accents 4ths/8ths/16ths" : name;
    LockGuard guard(*this);
    const DatabaseItem* item = FindItem(current);
    if (!item || item->name != current)
        return -1;
    controller = *item->Payload<PhraseController>();
    return 0;
}
