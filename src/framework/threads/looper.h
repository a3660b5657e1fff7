#pragma once

#include "framework/threads/event.h"
#include "framework/threads/lock.h"
#include "framework/threads/message_handlers.h"
#include "framework/threads/ring_queue.h"
#include "framework/threads/thread.h"

#include <deque>

// A 'LONG' value of a message from the audio thread. The name is a literal: it is read later.
struct AudioValue {
    const char* name = nullptr;
    int32_t value = 0;

    bool operator==(const AudioValue&) const = default;
};

// A thread that handles posted messages, one at a time and in their order. It is locked meanwhile, and
// whoever touches its data from another thread locks it too: `LockGuard guard(looper); if (!guard) return;`
// Loopers are made with `new`; Quit() deletes them, except the one named "APP".
class PLooper {
public:
    // At most 63 characters of the name are kept.
    explicit PLooper(const char* name = nullptr);
    virtual ~PLooper();
    PLooper(const PLooper&) = delete;
    PLooper& operator=(const PLooper&) = delete;

    const PString& Name() const { return name_; }

    // Posting, from any thread. Messages wait for Run(). 0, or -1 when the looper is ending.

    int PostMessage(PMessage message);
    int PostCommand(uint32_t what);
    int PostCommandTo(uint32_t what, MessageTarget* target); // null = whoever handles it

    // Neither allocates nor takes a lock, and calls the system at most once in 16 ms for all loopers of the
    // process. For one thread at a time: the audio thread of this looper's plug-in. These messages come
    // before the posted ones, within a frame of the screen. One without values that still waits isn't
    // repeated. -1 when too many wait.
    int PostFromAudio(uint32_t what, AudioValue first = {}, AudioValue second = {});

    // Handling. A message goes to its own handler, then to its target, then to the handlers registered here
    // for its code, the newest first, until one answers true. The code '_QRQ' asks the looper to quit: a
    // 'BOOL' value "quit" decides, or without one the newest handler of '_QRQ', if there is one.

    using HandlerFunction = MessageHandlers::Function;
    static constexpr uint32_t any_message = MessageHandlers::any_message;
    static constexpr uint32_t quit_request = fourcc("_QRQ");

    // The same three together are registered once.
    void AddMessageHandler(uint32_t what, HandlerFunction function, void* argument);

    // All with this argument: for whoever goes away before the looper.
    void RemoveMessageHandlers(void* argument);

    // Locking. False when the looper is ending.

    bool Lock();
    void Unlock() { lock_.Unlock(); }
    virtual void SetLockOwner(std::thread::id owner) { lock_.SetOwner(owner); }

    // Life

    // Starts the thread. 0, also when it runs already; -1 when the system refuses one.
    virtual int Run();

    // Ends the looper after the message in hand; those that still wait are never handled. From another thread
    // this waits for the looper's own one, so hold neither this looper's lock nor one that its handlers want.
    // Called by a handler it returns at once, and the looper ends behind that handler.
    int Quit();

protected:
    // Handles one message on the looper's thread.
    virtual void DispatchMessage(PMessage* message);

private:
    struct AudioMessage {
        uint32_t what = 0;
        AudioValue first;
        AudioValue second;

        bool operator==(const AudioMessage&) const = default;
        PMessage Unpack() const;
    };

    bool IsApplication() const { return name_ == "APP"; }
    void BeginListening(); // to the audio thread
    void EndListening();
    void RunThread();
    void EndThread();
    void JoinThread();
    std::optional<PMessage> TakeMessage();

    PString name_;
    PLock lock_;
    PEvent posted_;
    RingQueue<AudioMessage, 64> audio_messages_;

    std::mutex messages_mutex_; // never held while anything else is locked
    std::deque<PMessage> messages_;
    MessageHandlers handlers_;

    std::atomic<bool> is_quit_claimed_ = false;
    std::atomic<bool> is_quitting_ = false;
    bool deletes_itself_ = false;
    std::mutex join_mutex_;
    PThread thread_;
};
