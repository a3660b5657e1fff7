#pragma once

#include "framework/list.h"
#include "music/pitch_class.h"
#include "music/scale.h"

#include <memory>
#include <mutex>
#include <vector>

// The scales that the program knows. Any thread may look things up while scales come and go.
class ScaleDB {
public:
    ScaleDB();
    ~ScaleDB();

    // Puts these scales in the place of all others.
    void ReplaceScales(std::vector<Scale> scales);

    // The scales at this moment, in the library's order, with root C. Keep the pointer while you walk over
    // them.
    std::shared_ptr<const std::vector<Scale>> Scales() const;

    // Capitals don't matter. False leaves `found` as it was.
    bool GetScaleByName(std::string_view name, Scale& found) const;

private:
    mutable std::mutex scales_lock_; // held only to copy or replace the pointer
    std::shared_ptr<const std::vector<Scale>> scales_;
};

// Null while no libraries are loaded.
extern ScaleDB* scale_library;

// Which scales leave the least weight outside. `families` is a mask of ScaleFamily.

// All that tie, on every root, in the library's order.
void find_best_fitting_scales(const PitchClassWeights& weights, int families, TObjectList<Scale*>& found);

// The first of them, or the first on the root that `root_preferences` (may be null) rates highest.
// A scale without notes when there is none.
Scale find_best_fitting_scale(
    const PitchClassWeights& weights, int families, const PitchClassWeights* root_preferences);
