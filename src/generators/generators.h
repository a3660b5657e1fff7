#pragma once

#include "generators/phrase_library.h"
#include "phrase/services.h"

#include <optional>

// Gives phrases and the melody engine access to the generators, which lie on a floor above them. While this
// lives, `generator_services` leads to it, `phrase_library` to its library, and `phrase_definitions` holds
// the rhythm generators. There is one at a time, and the Transforms must outlive it.
class Generators : public GeneratorServices {
public:
    // The folder is that of the user's phrases; with an empty one there are only the built-in generators.
    explicit Generators(const PString& library_folder);
    ~Generators() override;
    Generators(const Generators&) = delete;
    Generators& operator=(const Generators&) = delete;

    int AssignGenerator(const PString& name, PhraseDef* definition) override;
    std::unique_ptr<AccentsState> MakeAccents() override;
    void FillMotifRhythm(const MotifRhythm& rhythm, NoteList& notes) override;

private:
    std::optional<PhraseDB> library_;
};
