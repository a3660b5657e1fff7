#pragma once

#include <atomic>
#include <bit>
#include <cstdint>
#include <optional>

// A queue of fixed size between one thread that writes and one that reads. It never allocates or waits,
// so either of them may be the audio thread.
template <typename T, uint32_t capacity> class RingQueue {
    static_assert(std::has_single_bit(capacity));

public:
    // False when the queue is full.
    bool Push(const T& item)
    {
        uint32_t written = written_.load(std::memory_order_relaxed);
        if (written - read_.load(std::memory_order_acquire) == capacity)
            return false;
        items_[written % capacity] = item;
        written_.store(written + 1, std::memory_order_release);
        return true;
    }

    // For the writer: whether an equal item is still in the queue, so that it needn't be sent again. If so,
    // the reader who takes that item sees all that the writer did before this call.
    bool Contains(const T& item)
    {
        uint32_t written = written_.load(std::memory_order_relaxed);
        for (uint32_t i = read_.fetch_add(0); i != written; i++) { // a plain load could come too early
            if (items_[i % capacity] == item)
                return true;
        }
        return false;
    }

    // From any thread.
    bool IsEmpty() const { return read_ == written_; }

    std::optional<T> Pop()
    {
        uint32_t read = read_.load(std::memory_order_relaxed);
        if (read == written_.load(std::memory_order_acquire))
            return std::nullopt;
        T item = items_[read % capacity];
        read_.exchange(read + 1);
        return item;
    }

private:
    T items_[capacity] = {};
    std::atomic<uint32_t> written_ = 0;
    std::atomic<uint32_t> read_ = 0;
};
