#include "framework/library/generic_presets.h"

#include "framework/file.h"

#include <algorithm>

static auto is_called(const PString& group, const PString& name)
{
    return [&](const GenericPreset& preset) { return preset.group == group && preset.name == name; };
}

GenericPresetManager::GenericPresetManager(PString folder, PString extension)
    : folder_(std::move(folder)), suffix_(PString(".") + extension)
{
    PFile listing(folder_);
    PString file_name;
    int result = listing.FindFirst(file_name, (PString("*") + suffix_).CStr());
    for (; result == 0; result = listing.FindNext(file_name)) {
        PBuffer state;
        if (state.ReadFile(folder_ + "/" + file_name) != 0)
            continue;
        state.SetPosition(state.Size());
        PString name(file_name.CStr(), file_name.Length() - suffix_.Length());
        SetPresetState({}, name.DecodeFileName(), state);
    }
}

std::vector<GenericPreset> GenericPresetManager::GetPresetsOfGroup(const PString& group) const
{
    std::vector<GenericPreset> found;
    std::lock_guard guard(mutex_);
    for (const GenericPreset& preset : presets_) {
        if (preset.group == group || preset.group.IsEmpty())
            found.push_back({preset.group, preset.name, {}});
    }
    std::ranges::stable_sort(found, {}, &GenericPreset::name);
    return found;
}

std::optional<GenericPreset> GenericPresetManager::FindPreset(const PString& group, const PString& name) const
{
    std::lock_guard guard(mutex_);
    auto found = std::ranges::find_if(presets_, is_called(group, name));
    return found == presets_.end() ? std::nullopt : std::optional(*found);
}

void GenericPresetManager::SetPresetState(const PString& group, const PString& name, const PBuffer& state)
{
    GenericPreset preset = {group, name, {}};
    preset.state.WriteBytes(state.Content());
    preset.state.SetPosition(0);

    std::lock_guard guard(mutex_);
    auto found = std::ranges::find_if(presets_, is_called(group, name));
    if (found == presets_.end())
        presets_.push_back(std::move(preset));
    else
        *found = std::move(preset);
}

int GenericPresetManager::SavePreset(const PString& group, const PString& name, const PBuffer& state)
{
    if (make_directories(FolderOf(group)) != 0 || state.WriteFile(PathOf(group, name)) != 0)
        return -1;
    SetPresetState(group, name, state);
    return 0;
}

void GenericPresetManager::RemovePreset(const PString& group, const PString& name)
{
    PFile(PathOf(group, name)).Delete();
    std::lock_guard guard(mutex_);
    std::erase_if(presets_, is_called(group, name));
}

PString GenericPresetManager::FolderOf(const PString& group) const
{
    if (group == "..") // it must not lead out of the folder
        return folder_ + "/\u2024\u2024";
    return group.IsEmpty() ? folder_ : folder_ + "/" + group.EncodeFileName();
}

PString GenericPresetManager::PathOf(const PString& group, const PString& name) const
{
    return FolderOf(group) + "/" + name.EncodeFileName() + suffix_;
}
