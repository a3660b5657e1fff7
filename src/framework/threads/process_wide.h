#pragma once

#include <atomic>
#include <memory>
#include <mutex>

// An object that everybody in the process shares, such as the fonts: many plug-ins live in one process.
// It is made when somebody first asks for it, and goes with its last user.
template <typename T> class ProcessWide {
public:
    static T& Instance()
    {
        T* object = object_.load(std::memory_order_acquire);
        return object ? *object : Create();
    }

    // Keeps the object alive. Every plug-in has one from start to end.
    class User {
    public:
        User()
        {
            std::lock_guard guard(mutex_);
            users_++;
        }
        ~User()
        {
            std::lock_guard guard(mutex_);
            if (--users_ > 0)
                return;
            object_ = nullptr;
            Owner().reset();
        }
        User(const User&) = delete;
        User& operator=(const User&) = delete;
    };

private:
    static T& Create()
    {
        std::lock_guard guard(mutex_);
        if (!Owner()) {
            Owner() = std::make_unique<T>();
            object_.store(Owner().get(), std::memory_order_release);
        }
        return *Owner();
    }

    // The end of the process leaves it alone: a user that is static itself may end after it.
    static std::unique_ptr<T>& Owner()
    {
        static auto& owner = *new std::unique_ptr<T>();
        return owner;
    }

    inline static std::mutex mutex_;
    inline static std::atomic<T*> object_ = nullptr;
    inline static int users_ = 0;
};
