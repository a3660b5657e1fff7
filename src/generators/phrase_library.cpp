#include "generators/phrase_library.h"

#include "generators/registry.h"
#include "phrase/instance/phrase_def.h"

#include <algorithm>

PhraseDB* phrase_library = nullptr;

namespace {

constexpr const char* generator_group = "Generators";

// Stored phrases and code use these, but the user isn't offered them.
constexpr std::string_view hidden_generators[] = {
    "Freehand", "Line", "Rhythm Mapper", "Markov Melody Generator", "Random Note Generator"};

}

PhraseDB::PhraseDB(const PString& folder) : Database2(binary)
{
    if (!folder.IsEmpty())
        UseFolder(folder, "vzPHRS");
    RegisterGenerators();
}

void PhraseDB::RegisterGenerators()
{
    for (const GeneratorRow& row : generator_registry()) {
        if (!row.describe)
            continue;
        if (row.MakesRhythms())
            phrase_definitions.Add(std::make_unique<PhraseDef>(row.MakeDefinition()));
        else
            AddBuiltInPhrase(row.MakeDefinition());
    }
}

void PhraseDB::AddBuiltInPhrase(PhraseDef definition)
{
    auto item = std::make_unique<DatabaseItem>();
    item->name = definition.name;
    item->group = GroupIndexOf(definition.group);
    item->not_stored = true;
    item->hidden = std::ranges::count(hidden_generators, definition.name.View()) > 0;
    item->payload = std::make_shared<PhraseDef>(std::move(definition));
    AddItem(std::move(item));
}

// The built-in items were added first, so a user's phrase of the same name never hides one.
int PhraseDB::AssignGenerator(const PString& name, PhraseDef* definition) const
{
    LockGuard guard(*this);
    const DatabaseItem* item = FindItem(name == "LineGen" ? "Line" : name.View(), generator_group);
    if (!item)
        return -1;
    if (definition)
        *definition = *item->Payload<PhraseDef>();
    return 0;
}
