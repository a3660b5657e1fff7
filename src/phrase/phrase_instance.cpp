#include "phrase/phrase_instance.h"

#include "phrase/phrase_controller.h"

PhraseInstance::PhraseInstance() = default;
PhraseInstance::~PhraseInstance() = default;

PhraseInstance::PhraseInstance(const PhraseDef& definition)
{
    def = definition;
    length = definition.length;
    if (def.name == "Piano Chord Pattern Generator")
        voice_leading_mode = nearest_scale_tone;
    if (def.generator_controller && def.generator_controller->name == "Rhythm Mapper")
        mapping_notes = def.notes;
}

PhraseInstance::PhraseInstance(const PhraseInstance& source, bool with_history)
    : PhraseInstanceContent(source)
{
    if (!with_history)
        return;
    std::lock_guard guard(source.history_lock);
    history = source.history;
}

void PhraseInstance::ClearHistory()
{
    std::lock_guard guard(history_lock);
    history.MakeEmpty();
    history_index = 0;
}

int PhraseInstance::GetRootLength()
{
    if (parent)
        return parent->GetRootLength();
    if (length == 0)
        length = def.length;
    return length;
}
