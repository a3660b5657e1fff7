#pragma once

#include "framework/buffer.h"
#include "framework/string.h"

#include <optional>
#include <vector>

// A named copy of somebody's state. What the bytes mean is the owner's business.
struct GenericPreset {
    PString group; // empty: it belongs to every group
    PString name;
    PBuffer state;
};

// The presets of one kind: a folder with a file for each, which holds the state and nothing else. A group is
// a subfolder.
//
// The folder is all there is: every call looks into it, and so sees what other plug-ins have done meanwhile.
// Any thread may use it.
class GenericPresetManager {
public:
    GenericPresetManager(PString folder, const PString& extension); // without its dot

    // With those of the empty group, sorted by name; capitals come first. Their states are left out: no file
    // is opened.
    std::vector<GenericPreset> GetPresetsOfGroup(const PString& group) const;

    // The state is at its start. None when there is no such file, or it can't be read.
    std::optional<GenericPreset> FindPreset(const PString& group, const PString& name) const;

    // Takes the bytes before the buffer's position, in place of a preset of that group and name. 0, or -1
    // when the file could not be written: the old one is still there then.
    int SavePreset(const PString& group, const PString& name, const PBuffer& state) const;

    // The same under the local time, in no group. A preset of that second stays, and this one gets the next
    // free second; but the same state again at once, as from a double click, is still one preset. Gives the
    // name; empty when the file could not be written.
    PString SaveUnderTime(const PBuffer& state) const;

    void RemovePreset(const PString& group, const PString& name) const;

private:
    std::vector<PString> ListFiles(const PString& group) const;
    PString NameOf(const PString& file) const;
    PString FolderOf(const PString& group) const;
    PString PathOf(const PString& group, const PString& name) const;

    PString folder_;
    PString suffix_; // with the dot
};
