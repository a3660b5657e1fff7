#pragma once

#include "framework/buffer.h"
#include "framework/string.h"

#include <mutex>
#include <optional>
#include <vector>

// A named copy of somebody's state. What the bytes mean is the owner's business.
struct GenericPreset {
    PString group; // empty: it belongs to every group
    PString name;
    PBuffer state;
};

// The presets of one kind: a folder with a file for each, which holds the state and nothing else. A group is
// a subfolder, which is written but not read at the start.
//
// Any thread may use it: it locks itself, never while the disk works, and answers with copies.
class GenericPresetManager {
public:
    // Reads the folder's files of that extension, which comes without its dot.
    GenericPresetManager(PString folder, PString extension);

    // With those of the empty group, sorted by name; capitals come first. Their states are left out.
    std::vector<GenericPreset> GetPresetsOfGroup(const PString& group) const;

    // The state is at its start.
    std::optional<GenericPreset> FindPreset(const PString& group, const PString& name) const;

    // These take the bytes before the buffer's position, in place of a preset of that group and name.
    // SetPresetState keeps them in memory only. SavePreset gives 0, or -1 when the file could not be written:
    // the presets are then as before.
    void SetPresetState(const PString& group, const PString& name, const PBuffer& state);
    int SavePreset(const PString& group, const PString& name, const PBuffer& state);

    void RemovePreset(const PString& group, const PString& name); // with its file

private:
    PString FolderOf(const PString& group) const;
    PString PathOf(const PString& group, const PString& name) const;

    const PString folder_;
    const PString suffix_; // with the dot

    mutable std::mutex mutex_;
    std::vector<GenericPreset> presets_;
};
