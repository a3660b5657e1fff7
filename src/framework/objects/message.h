#pragma once

#include "framework/fourcc.h"
#include "framework/geometry.h"

#include <cstring>
#include <functional>
#include <map>
#include <memory>
#include <optional>
#include <span>
#include <string_view>
#include <vector>

class PBuffer;
class PMessage;

// Receives messages that are addressed to it: a context, an element of the interface.
// A message on its way holds its target weakly. Delete a target under the lock of the looper that serves it:
// then the looper finds it either whole or gone.
class MessageTarget {
public:
    MessageTarget() = default;
    MessageTarget(const MessageTarget&) = delete;
    MessageTarget& operator=(const MessageTarget&) = delete;
    virtual ~MessageTarget() = default;

    virtual void HandleMessage(PMessage* message) = 0;

    // Expires with the target, for callbacks that may come too late.
    std::weak_ptr<const void> LifeToken() const { return life_; }

protected:
    // For a target that counts as gone before it is freed.
    void ExpireLifeToken() { life_.reset(); }

private:
    std::shared_ptr<const char> life_ = std::make_shared<char>();
};

// Named, typed values under a four-character code: what loopers post, what controls report, what settings are
// kept in. Names may repeat; they are cut to 31 characters when stored, not when searched.
// Copies are cheap: they share long values and nested messages, which never change once they are inside.
class PMessage {
public:
    uint32_t what = 0;

    // Gets the message before its target and the looper's own handlers. True = the message is done.
    std::function<bool(PMessage*)> handler;

    PMessage();
    explicit PMessage(uint32_t code);
    PMessage(const PMessage& other);
    PMessage(PMessage&& other) noexcept;
    PMessage& operator=(const PMessage& other);
    PMessage& operator=(PMessage&& other) noexcept;
    ~PMessage();

    // Removes the values. The code, the handler and the target stay.
    void MakeEmpty();

    // Delivery

    // Only this target gets the message. Null = whoever wants it.
    void SetTarget(MessageTarget* target);
    bool HasTarget() const { return target_ != nullptr; }
    MessageTarget* Target() const { return target_life_.expired() ? nullptr : target_; } // while it lives

    // Gives the message to its handler, then to its target. False when the looper's own handlers are to be
    // asked. True also when the target is gone: then nobody is called.
    bool Deliver();

    // Adding a value behind the others

    void AddBool(std::string_view name, bool value) { Add(name, fourcc("BOOL"), value); }
    void AddByte(std::string_view name, int8_t value) { Add(name, fourcc("BYTE"), value); }
    void AddShort(std::string_view name, int16_t value) { Add(name, fourcc("SHRT"), value); }
    void AddInt32(std::string_view name, int32_t value) { Add(name, fourcc("LONG"), value); }
    void AddInt64(std::string_view name, int64_t value) { Add(name, fourcc("LLNG"), value); }
    void AddFloat(std::string_view name, float value) { Add(name, fourcc("FLOT"), value); }
    void AddPoint(std::string_view name, PPoint value) { Add(name, fourcc("BPNT"), value); }
    void AddRect(std::string_view name, const PRect& value) { Add(name, fourcc("RECT"), value); }
    void AddPointer(std::string_view name, const void* value) { Add(name, fourcc("PNTR"), value); }
    void AddCString(std::string_view name, std::string_view text);
    void AddMessage(std::string_view name, std::unique_ptr<PMessage> message);

    // Bytes of any other type, such as 'PBUF' for a stored chunk.
    void AddData(std::string_view name, uint32_t type, int length, const void* data);

    // Replacing the first value of this name and type, or adding one. Other types of that name stay.

    void SetInt32(std::string_view name, int32_t value) { Set(name, fourcc("LONG"), value); }
    void SetFloat(std::string_view name, float value) { Set(name, fourcc("FLOT"), value); }
    void SetPointer(std::string_view name, const void* value) { Set(name, fourcc("PNTR"), value); }
    void SetMessage(std::string_view name, std::unique_ptr<PMessage> message);
    void ReplaceData(std::string_view name, uint32_t type, int length, const void* data);

    // Removing

    // Every value of this name, whatever its type.
    void RemoveData(std::string_view name);

    // Every pointer, in nested messages too: for all that comes from outside this process.
    void RemovePointers();

    // Joining what several writers keep in one place: takes over all names whose values are others in `now`
    // than `before`, and adds those that are missing here. Nested messages are joined in the same way.
    void TakeChanges(const PMessage& before, const PMessage& now);

    // Finding the first value of this name and type, or the one with an index among them.
    // Results are 0, or -1 when there is none; the variable then keeps its value.

    int FindByte(std::string_view name, int8_t& value) const { return Find(name, fourcc("BYTE"), value); }
    int FindShort(std::string_view name, int16_t& value) const { return Find(name, fourcc("SHRT"), value); }
    int FindInt32(std::string_view name, int32_t& value, int index = 0) const
    {
        return Find(name, fourcc("LONG"), value, index);
    }
    int FindInt64(std::string_view name, int64_t& value) const { return Find(name, fourcc("LLNG"), value); }
    int FindFloat(std::string_view name, float& value) const { return Find(name, fourcc("FLOT"), value); }
    int FindPoint(std::string_view name, PPoint& value) const { return Find(name, fourcc("BPNT"), value); }
    int FindRect(std::string_view name, PRect& value) const { return Find(name, fourcc("RECT"), value); }
    template <typename T> int FindPointer(std::string_view name, T*& value, int index = 0) const
    {
        return Find(name, fourcc("PNTR"), value, index);
    }

    // These give null when there is none. What they point to stays until that value is removed.

    const char* FindCString(std::string_view name, int index = 0) const;
    const PMessage* FindMessage(std::string_view name, int index = 0) const;

    // The type 'ANYT' finds every type.

    std::optional<std::span<const uint8_t>> FindData(
        std::string_view name, uint32_t type, int index = 0) const;
    int IndexOfData(std::string_view name, uint32_t type, int index = 0) const; // among all values, or -1
    int CountData(std::string_view name) const;

    // All values of this name and type, in one walk: asking by index begins at the first value each time.
    std::vector<std::span<const uint8_t>> FindAllData(std::string_view name, uint32_t type) const;
    std::vector<const void*> FindPointers(std::string_view name) const;

    // Reading a value that may be missing

    bool FindBool(std::string_view name) const { return Get<uint8_t>(name, fourcc("BOOL")) != 0; }
    int32_t GetInt32(std::string_view name) const { return Get<int32_t>(name, fourcc("LONG")); }

    // A missing value is added with the default, in place of other types of that name.
    int32_t GetInt32Default(std::string_view name, int32_t default_value);

    // The value "val", in which controls report what they show

    void SetValueByte(int8_t value) { Set("val", fourcc("BYTE"), value); }
    void SetValueShort(int16_t value) { Set("val", fourcc("SHRT"), value); }
    void SetValueInt64(int64_t value) { Set("val", fourcc("LLNG"), value); }
    int8_t GetValueByte() const { return Get<int8_t>("val", fourcc("BYTE")); }
    int16_t GetValueShort() const { return Get<int16_t>("val", fourcc("SHRT")); }
    float GetValueFloat() const { return Get<float>("val", fourcc("FLOT")); }

    // Stored form

    // Writes the message at the buffer's position. Values without a byte are left out.
    void Flatten(PBuffer& target) const;
    int FlattenedSize() const; // the number of bytes that Flatten writes

    // Takes over code and values from stored bytes of either byte order. -1 when they are damaged or end
    // early: the message is then empty. Pointers are kept: see RemovePointers.
    int Unflatten(const void* bytes, size_t size);

private:
    struct Field;
    using FieldsByName = std::map<std::string_view, std::vector<const Field*>>;
    FieldsByName GroupByName() const;

    template <typename T> void Add(std::string_view name, uint32_t type, const T& value)
    {
        AddData(name, type, sizeof(T), &value);
    }

    template <typename T> void Set(std::string_view name, uint32_t type, const T& value)
    {
        ReplaceData(name, type, sizeof(T), &value);
    }

    template <typename T> int Find(std::string_view name, uint32_t type, T& value, int index = 0) const
    {
        auto data = FindData(name, type, index);
        if (!data || data->size() != sizeof(T))
            return -1;
        std::memcpy(&value, data->data(), sizeof(T));
        return 0;
    }

    template <typename T> T Get(std::string_view name, uint32_t type) const
    {
        T value{};
        Find(name, type, value);
        return value;
    }

    void Replace(Field field);

    std::vector<Field> fields_;
    MessageTarget* target_ = nullptr;
    std::weak_ptr<const void> target_life_;
};
