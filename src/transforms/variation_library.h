#pragma once

#include "framework/library/database.h"

class PhraseController;

// The variations that the program knows, in order of their names. They are built in: no file holds any. Using
// one means to copy it.
class VariationDB : public Database2 {
public:
    VariationDB();

    // Makes the controller a copy of the variation. Names are exact; those of older versions are known, too.
    // 0, or -1 when there is none.
    int ResolvePreset(const PString& name, PhraseController& controller) const;

    // Fills in the name, parameters and functions of one variation.
    using Describe = void (*)(PhraseController& controller);
    void AddVariation(Describe describe);

private:
    void RegisterVariations();
};

// Null while no libraries are loaded.
extern VariationDB* variation_library;
