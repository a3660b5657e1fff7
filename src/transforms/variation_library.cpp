#include "transforms/variation_library.h"

#include "phrase/controllers/phrase_controller.h"
#include "transforms/variations/expression.h"
#include "transforms/variations/removing.h"

namespace {

// In the order in which they are filed. Users see them sorted by name.
constexpr VariationDB::Describe built_in_variations[] = {
    remove_note_variation_describe,
    double_note_variation_describe,
    expression_variation_describe,
    audio_gain_variation_describe,
    remove_short_notes_variation_describe,
};

}

VariationDB* variation_library = nullptr;

VariationDB::VariationDB()
{
    RegisterVariations();
    SortByName();
}

void VariationDB::RegisterVariations()
{
    for (Describe describe : built_in_variations)
        AddVariation(describe);
}

void VariationDB::AddVariation(Describe describe)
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
