#pragma once

#include "framework/callback_list.h"
#include "framework/string.h"

#include <concepts>
#include <variant>

class Context;
class PBuffer;

template <typename T, typename... Types>
concept OneOf = (std::same_as<T, Types> || ...);

// What a data item can hold. The bytes are a record that only its user understands.
template <typename T>
concept DataValue = OneOf<T, int8_t, int16_t, int32_t, uint32_t, int64_t, uint64_t, float, PString, void*,
    std::vector<uint8_t>>;

// A typed value, or a reference to a variable elsewhere, with subscribers who hear of changes.
// A copy takes the value and the callback, but not the subscribers.
class ObjectDataItem {
public:
    // Travels with the item, for whoever receives it to call. The item itself never does.
    std::function<void(ObjectDataItem*)> callback;

    ObjectDataItem() = default; // the number 0
    explicit ObjectDataItem(void* pointer) : value_(pointer) { }
    template <DataValue T> ObjectDataItem(T value) : value_(std::move(value)) { }

    // The variable must outlive the item and its copies.
    template <DataValue T> static ObjectDataItem ReferringTo(T& variable)
    {
        return ObjectDataItem(Value(&variable));
    }
    static ObjectDataItem ReferringTo(const char* text) { return ObjectDataItem(Value(text)); }

    // The value itself or that of the variable; 0 or empty when it has another type.
    template <DataValue T> T Get() const
    {
        if (auto* value = std::get_if<T>(&value_))
            return *value;
        if (auto* variable = std::get_if<T*>(&value_))
            return **variable;
        return T();
    }
    void* GetPointer() const { return Get<void*>(); }
    PString GetAsString() const;

    // Changes the value or the variable. False when it was the same or has another type. After true it is
    // up to the caller to call NotifySubscribers.
    template <DataValue T> bool Set(const T& new_value)
    {
        auto* value = std::get_if<T>(&value_);
        if (auto* variable = std::get_if<T*>(&value_))
            value = *variable;
        if (!value || *value == new_value)
            return false;
        *value = new_value;
        return true;
    }

    // Subscribers. They are told in their order, the one that made the change too.

    void Subscribe(const void* owner, std::function<void(ObjectDataItem*)> on_change);

    // Posts this code with the item's address as "dataitem", for as long as the context lives.
    void Subscribe(Context* context, uint32_t what);

    void Unsubscribe(const void* owner) { subscribers_.Remove(owner); }
    void NotifySubscribers() { subscribers_.Call(this); }

    // Stored form, with the name under which an object keeps the item. Of pointers only the type is stored.

    void Archive(PBuffer& target, const PString& name) const;

    // -1 when the type can't be read back; the item and the name are then without use.
    int Unarchive(PBuffer& source, PString& name);

private:
    template <typename... T> using ValueOrReference = std::variant<T..., T*..., const char*>;
    using Value = ValueOrReference<int32_t, int8_t, int16_t, uint32_t, int64_t, uint64_t, float, PString,
        void*, std::vector<uint8_t>>;

    explicit ObjectDataItem(Value value) : value_(std::move(value)) { }

    int ReadValue(PBuffer& source, uint32_t type);

    Value value_;
    CallbackList<ObjectDataItem*> subscribers_;
};
