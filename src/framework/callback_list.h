#pragma once

#include <algorithm>
#include <functional>
#include <memory>
#include <vector>

// Callbacks, each under the address of whoever added it.
// While they are called, callbacks may come and go, and the list itself may be deleted: what is removed is
// not called any more, what is added waits for the next call. A copy of the list starts empty.
template <typename... Arguments> class CallbackList {
public:
    using Callback = std::function<void(Arguments...)>;

    CallbackList() = default;
    CallbackList(const CallbackList&) { }
    CallbackList& operator=(const CallbackList&) { return *this; }
    ~CallbackList()
    {
        RemoveIf([](const Entry&) { return true; });
    }

    void Add(const void* owner, Callback callback)
    {
        entries_.push_back(std::make_shared<Entry>(Entry{owner, std::move(callback)}));
    }

    // Removes all of this owner.
    void Remove(const void* owner)
    {
        RemoveIf([owner](const Entry& entry) { return entry.owner == owner; });
    }

    // In the order in which they were added.
    void Call(Arguments... arguments) const
    {
        for (const std::shared_ptr<Entry>& entry : std::vector(entries_)) {
            if (!entry->is_removed)
                entry->callback(arguments...);
        }
    }

private:
    struct Entry {
        const void* owner;
        Callback callback;
        bool is_removed = false;
    };

    template <typename Predicate> void RemoveIf(Predicate predicate)
    {
        std::erase_if(entries_, [predicate](const std::shared_ptr<Entry>& entry) {
            entry->is_removed = predicate(*entry);
            return entry->is_removed;
        });
    }

    std::vector<std::shared_ptr<Entry>> entries_;
};
