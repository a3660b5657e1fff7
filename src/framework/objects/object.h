#pragma once

#include "framework/string.h"

#include <functional>
#include <memory>
#include <span>

class Context;
class ObjectDataItem;
class PBuffer;
class PMessage;
class Setting;

// The base of what lives long: contexts, the elements of the interface, the editor.
// It binds its variables to names in a settings message, and others may attach named values to it.
class Object {
public:
    Object();
    Object(const Object&) = delete;
    Object& operator=(const Object&) = delete;
    virtual ~Object();

    // Attached values

    // Attaches a copy of the item. It replaces an earlier one of that name, and takes over its subscribers.
    void SetDataItem(const ObjectDataItem& item, std::string_view name);

    // Null when there is none. An item stays at its address as long as this object lives.
    ObjectDataItem* FindDataItem(std::string_view name) const;

    // Settings
    // A constructor registers its variables, then loads them: each gets the stored value or else its default.
    // The destructor of the same class begins with saving them, since later the variables are gone.

    void RegisterSetting(Setting setting);

    // `loaded` gets the new value after each load.
    void RegisterSettingInt32(int32_t& variable, std::string_view name, int32_t default_value,
        std::function<void(int32_t)> loaded = nullptr);

    // Loads from and saves to the settings of `holder`; a context passes itself. Loading puts missing
    // defaults into them.
    void LoadRegisteredSettings(Context* holder);
    void SaveRegisteredSettings(Context* holder) const;

    // The same with a plain message, which loading doesn't change. Of an array only the first value is saved.
    void LoadSettingsFromMessage(const PMessage& message);
    void SaveSettingsToMessage(PMessage& message) const;

    // Archives of the attached values and the settings

    // An object that never had any writes nothing.
    virtual void Serialize(PBuffer& target) const;

    // 0, or -1 when the archive can't be understood: what was read until then stays applied.
    virtual int Unserialize(PBuffer& source);

private:
    struct Properties;

    Properties& MakeProperties();
    std::span<const Setting> RegisteredSettings() const;
    int UnserializeSettings(PBuffer& source);

    std::unique_ptr<Properties> properties_; // most objects have none
};
