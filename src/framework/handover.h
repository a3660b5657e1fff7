#pragma once

#include <atomic>
#include <memory>

// Hands objects from editing threads to the audio thread, the newest in place of the one before. The audio
// thread neither waits nor frees anything: what it has done with goes back and is freed by the senders.
template <typename T> class Handover {
public:
    Handover() = default;
    Handover(const Handover&) = delete;
    Handover& operator=(const Handover&) = delete;

    // Nobody sends or receives any more.
    ~Handover()
    {
        FreeReturned();
        delete sent_.load();
        delete received_;
    }

    // Editing threads, one at a time

    void Send(std::unique_ptr<T> object)
    {
        delete sent_.exchange(new Parcel{std::move(object)});
        FreeReturned();
    }

    void FreeReturned()
    {
        for (Parcel* parcel = returned_.exchange(nullptr); parcel;) {
            std::unique_ptr<Parcel> done(parcel);
            parcel = parcel->next;
        }
    }

    // The audio thread

    // The newest object, or null before the first one. It may be changed, and stays until the next call. When
    // there is a newer one, that has another address.
    T* Receive()
    {
        if (sent_.load(std::memory_order_relaxed)) {
            Parcel* parcel = sent_.exchange(nullptr);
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
