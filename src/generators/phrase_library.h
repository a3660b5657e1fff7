#pragma once

#include "framework/library/database.h"

class PhraseDef;

// The library of phrases; each item's payload is a PhraseDef. The built-in note generators are its group
// "Generators". The user's phrases are files in a folder for each group: binary ones are read and written,
// text ones are read. Using a phrase or generator means to copy it.
//
// Making it also puts the rhythm generators into `phrase_definitions`, which must be empty.
class PhraseDB : public Database2 {
public:
    // With an empty folder there are only the built-in generators.
    explicit PhraseDB(const PString& folder);
    ~PhraseDB() override { Save(); }

    // Reads the files of its folder. Stored phrases find their generators through `generator_services`, so
    // that must lead here by now.
    void LoadPhrases();

    // Files and saves a phrase of the user's, in place of their own one of that name and group. A generator
    // is never replaced. 0, or -1 when it couldn't be saved.
    int AddPhrase(PhraseDef definition, const PString& group);

    // Gives the definition a copy of the generator of that name, in any letter case, or only looks without a
    // definition. 0, or -1 when there is none.
    int AssignGenerator(const PString& name, PhraseDef* definition) const;

    // "phrasekind" is 1 for a generated phrase, 2 for one from "Phrases.vzPHRS" and 4 for any other.
    // "namewithlength" is rich text, "lengthbeats" a phrase_length_text, and "length" counts quarter notes.
    bool ItemPropertyText(const DatabaseItem& item, std::string_view key, PString& text) const override;

    // Phrases as text, a record for each. It holds notes, but no generator and no curves.

    ItemResult ParseItem(DatabaseItem& item, const PropertyList& record) override;
    bool WriteItem(const DatabaseItem& item, PropertyList& record) override;
    void WriteHeader(PropertyList& file) override;

private:
    ItemResult ReadBinaryItem(DatabaseItem& item, PBuffer& data) override;
    void WriteBinaryItem(const DatabaseItem& item, PBuffer& data) override;

    void RegisterGenerators();
    void AddBuiltInPhrase(PhraseDef definition);

    PString folder_;
};

// A length in the largest of quarters, eighths and sixteenths that fits it: "6/4", "13/8".
PString phrase_length_text(int ticks);

// Null while no libraries are loaded.
extern PhraseDB* phrase_library;
