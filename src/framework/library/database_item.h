#pragma once

#include "framework/library/tagged_record.h"

#include <memory>

// One entry of a library. Its name stays the same while it is in the library.
struct DatabaseItem {
    PString name;

    // What the library consists of: a MyChord, a Scale, a PhraseDef... Whoever keeps using it without the
    // library's lock holds a copy of the pointer.
    std::shared_ptr<void> payload;
    template <typename T> T* Payload() const { return static_cast<T*>(payload.get()); }

    TaggedRecord record; // the attributes that the payload doesn't hold

    bool modified = false; // its file must be written at the next save
    bool not_stored = false; // built in: never written to a file
    bool hidden = false; // not listed for the user

    // Indices into the library's groups and files; -1 = none.
    int group = -1;
    int file = -1;
};
