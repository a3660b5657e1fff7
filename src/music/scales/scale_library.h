#pragma once

#include "framework/library/database.h"
#include "music/pitch_class.h"
#include "music/scales/scale.h"

// The scales that the program knows. Any thread may look things up while scales come and go.
class ScaleDB : public Database2 {
public:
    ScaleDB() : Database2(flat) { }
    ~ScaleDB() override { Save(); }

    // With root C. Capitals don't matter. False leaves `found` as it was.
    bool GetScaleByName(std::string_view name, Scale& found) const;

    // Adds the user's scale and saves it. One of his own that has the same name is replaced.
    // After -1 the scale is in the library but not in its file yet.
    int AddScale(const Scale& scale);

    // "notecount", and "scalekind", the sum of the scales whose notes it has: 1 major, 2 minor, 4 harmonic
    // major, 8 harmonic minor, 16 melodic major, 32 melodic minor.
    bool ItemPropertyText(const DatabaseItem& item, std::string_view key, PString& text) const override;

protected:
    ItemResult ParseItem(DatabaseItem& item, const PropertyList& record) override;
    bool WriteItem(const DatabaseItem& item, PropertyList& record) override;
    void WriteHeader(PropertyList& file) override;
};

// Null while no libraries are loaded.
extern ScaleDB* scale_library;

// Finding the key of some music: the scale that fits best is the one outside which the least weight lies.

// All scales that fit equally well, on every root, in the library's order.
void find_best_fitting_scales(
    const PitchClassWeights& weights, ScaleFamilies families, TObjectList<Scale*>& found);

// The first of them, or the first on the root that `root_preferences` (may be null) rates highest.
// A scale without notes when there is none.
Scale find_best_fitting_scale(
    const PitchClassWeights& weights, ScaleFamilies families, const PitchClassWeights* root_preferences);
