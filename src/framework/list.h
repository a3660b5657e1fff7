#pragma once

#include "framework/string.h"

#include <algorithm>
#include <memory>
#include <utility>

// A list of pointers that it doesn't own. Up to eight of them need no heap; null items are allowed.
// TList and TObjectList give it a type: use those.
class PList {
public:
    PList() = default;
    PList(const PList& other);
    PList(PList&& other) noexcept;
    PList& operator=(const PList& other);
    PList& operator=(PList&& other) noexcept;
    ~PList() { ReleaseHeap(); }

    int Count() const { return count_; }
    bool IsEmpty() const { return count_ == 0; }

    void Add(void* item);

    // An index outside the list appends.
    void Insert(void* item, int index);

    // Removes the first occurrence. False when there is none, and for a null item.
    bool Remove(void* item);

    // Null when there is no such index.
    void* ItemAt(int index) const { return index >= 0 && index < count_ ? items_[index] : nullptr; }
    void* RemoveItemAt(int index);

    // -1 when the item isn't in the list.
    int IndexOf(const void* item) const;

    void MakeEmpty() { count_ = 0; }
    void Reserve(int capacity);
    void Swap(PList& other) noexcept;

    // For lists of zero-terminated texts.
    bool ContainsStringNoCase(const char* text) const;

protected:
    void** Slots() { return items_; }
    void* const* Slots() const { return items_; }

private:
    static constexpr int inline_capacity = 8;

    void ReleaseHeap();
    void TakeFrom(PList& other) noexcept;

    void* inline_items_[inline_capacity] = {};
    void** items_ = inline_items_;
    int capacity_ = inline_capacity;
    int count_ = 0;
};

// TList<MyChord*>: pointers of one type, owned by somebody else.
template <typename T> class TList : public PList {
    static_assert(std::is_pointer_v<T>, "a list holds pointers: TList<MyChord*>");

public:
    void Add(T item) { PList::Add(Untyped(item)); }
    void Insert(T item, int index) { PList::Insert(Untyped(item), index); }
    bool Remove(T item) { return PList::Remove(Untyped(item)); }
    T ItemAt(int index) const { return static_cast<T>(PList::ItemAt(index)); }
    T operator[](int index) const { return static_cast<T>(Slots()[index]); }
    T RemoveItemAt(int index) { return static_cast<T>(PList::RemoveItemAt(index)); }
    T LastItem() const { return ItemAt(Count() - 1); }

    // The callback may append items; it is called for those too.
    template <typename Callback> void ForEach(Callback callback) const
    {
        for (int i = 0; i < Count(); i++)
            callback((*this)[i]);
    }

    template <typename Callback> void ForEachIndexed(Callback callback) const
    {
        for (int i = 0; i < Count(); i++)
            callback((*this)[i], i);
    }

    // The first item that matches, or null.
    template <typename Predicate> T FindIf(Predicate predicate) const
    {
        return ItemAt(IndexWhere(predicate));
    }

    // The index of the first item that matches, or -1.
    template <typename Predicate> int IndexWhere(Predicate predicate) const
    {
        for (int i = 0; i < Count(); i++) {
            if (predicate((*this)[i]))
                return i;
        }
        return -1;
    }

    template <typename Before> void StableSort(Before before)
    {
        std::stable_sort(Slots(), Slots() + Count(),
            [&](void* a, void* b) { return before(static_cast<T>(a), static_cast<T>(b)); });
    }

    // For range-based loops. The list must not change meanwhile.
    class Iterator {
    public:
        explicit Iterator(void* const* slot) : slot_(slot) { }
        T operator*() const { return static_cast<T>(*slot_); }
        Iterator& operator++()
        {
            ++slot_;
            return *this;
        }
        bool operator==(const Iterator&) const = default;

    private:
        void* const* slot_;
    };
    Iterator begin() const { return Iterator(Slots()); }
    Iterator end() const { return Iterator(Slots() + Count()); }

private:
    static void* Untyped(T item) { return const_cast<void*>(static_cast<const void*>(item)); }
};

// TObjectList<PString*>: a list that owns its items and deletes them.
template <typename T> class TObjectList : public TList<T> {
public:
    using Item = std::remove_pointer_t<T>;

    TObjectList() = default;
    TObjectList(TObjectList&& other) noexcept = default;
    TObjectList& operator=(TObjectList&& other) noexcept
    {
        if (this != &other) {
            MakeEmpty();
            this->Swap(other);
        }
        return *this;
    }
    TObjectList(const TObjectList&) = delete;
    TObjectList& operator=(const TObjectList&) = delete;
    ~TObjectList() { MakeEmpty(); }

    // A list with a copy of each item.
    TObjectList DeepCopy() const
    {
        TObjectList copy;
        for (T item : *this)
            copy.Add(item ? std::make_unique<Item>(*item) : nullptr);
        return copy;
    }

    using TList<T>::Add;
    Item* Add(std::unique_ptr<Item> item)
    {
        TList<T>::Add(item.get());
        return item.release();
    }

    using TList<T>::Insert;
    Item* Insert(std::unique_ptr<Item> item, int index)
    {
        TList<T>::Insert(item.get(), index);
        return item.release();
    }

    // Deletes the item. False when there was none.
    bool RemoveItemAt(int index) { return Detach(index) != nullptr; }
    bool Remove(T item) { return RemoveItemAt(this->IndexOf(item)); }

    // Deletes every item that matches.
    template <typename Predicate> void RemoveIf(Predicate predicate)
    {
        TObjectList kept;
        TObjectList removed;
        for (T item : *this)
            (predicate(item) ? removed : kept).Add(item);
        TList<T>::MakeEmpty();
        this->Swap(kept);
    }

    // Hands the item to the caller. Null when there is no such index.
    std::unique_ptr<Item> Detach(int index) { return std::unique_ptr<Item>(TList<T>::RemoveItemAt(index)); }

    // Items leave the list before they are deleted, so an item's destructor may remove others from it.
    void MakeEmpty()
    {
        TList<T> items;
        items.Swap(*this);
        for (T item : items)
            delete item;
    }
};
