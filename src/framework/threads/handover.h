#pragma once

#include <atomic>
#include <memory>
#include <vector>

// Hands objects from editing threads to the audio thread, the newest in place of the one before. The audio
// thread neither waits nor frees anything: what it has done with goes back and is freed by the senders.
template <typename T> class Handover {
public:
    using Leftovers = std::vector<std::unique_ptr<T>>;

    Handover() = default;
    Handover(const Handover&) = delete;
    Handover& operator=(const Handover&) = delete;

    // Delete it only when no thread sends or receives any more.
    ~Handover()
    {
        TakeReturned();
        delete sent_.load();
        delete received_;
    }

    // Editing threads. What they get back is done with: it may go at once, or later, when its end would
    // disturb.

    Leftovers Send(std::unique_ptr<T> object)
    {
        Leftovers leftovers = TakeReturned();
        std::unique_ptr<Parcel> unseen(sent_.exchange(new Parcel{std::move(object)}));
        if (unseen)
            leftovers.push_back(std::move(unseen->object));
        return leftovers;
    }

    Leftovers TakeReturned()
    {
        Leftovers leftovers;
        for (Parcel* parcel = returned_.exchange(nullptr); parcel;) {
            std::unique_ptr<Parcel> done(parcel);
            leftovers.push_back(std::move(done->object));
            parcel = done->next;
        }
        return leftovers;
    }

    // The audio thread

    // The newest object, or null before the first one. It may be changed, and stays until the next call.
    T* Receive()
    {
        return Receive([](T*, T&) {});
    }

    // When there is a newer object this first calls `replace(T* old, T& newer)`: the old one, if there is
    // one, goes afterwards.
    template <typename Replace> T* Receive(Replace replace)
    {
        if (sent_.load(std::memory_order_relaxed)) {
            Parcel* parcel = sent_.exchange(nullptr);
            replace(received_ ? received_->object.get() : nullptr, *parcel->object);
            if (received_)
                Return(received_);
            received_ = parcel;
        }
        return received_ ? received_->object.get() : nullptr;
    }

private:
    struct Parcel {
        std::unique_ptr<T> object;
        Parcel* next = nullptr;
    };

    void Return(Parcel* parcel)
    {
        parcel->next = returned_.load();
        while (!returned_.compare_exchange_weak(parcel->next, parcel)) { }
    }

    std::atomic<Parcel*> sent_ = nullptr;
    std::atomic<Parcel*> returned_ = nullptr;
    Parcel* received_ = nullptr; // the audio thread's
};
