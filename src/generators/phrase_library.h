#pragma once

#include "framework/library/database.h"

class PhraseDef;

// The library of phrases; each item's payload is a PhraseDef. The built-in note generators are its group
// "Generators". Making it also puts the rhythm generators into `phrase_definitions`, which must be empty.
// Using a phrase or generator means to copy it.
class PhraseDB : public Database2 {
public:
    explicit PhraseDB(const PString& folder);
    ~PhraseDB() override { Save(); }

    // Gives the definition a copy of the generator of that name, in any letter case, or only looks without a
    // definition. 0, or -1 when there is none.
    int AssignGenerator(const PString& name, PhraseDef* definition) const;

private:
    void RegisterGenerators();
    void AddBuiltInPhrase(PhraseDef definition);
};

// Null while no libraries are loaded.
extern PhraseDB* phrase_library;
