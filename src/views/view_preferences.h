#pragma once

#include <atomic>

// How a note ends on its right. The numbers are kept in the settings.
enum class NoteShape { rectangle = 0, narrowing_end = 1, notched_end = 2, notched_top = 3 };

// What users prefer in all music views of the process. The editor sets it; views read it when they paint.
struct ViewPreferences {
    // A value from 0 to 255 for the velocities 0, 64 and 127. Those in between get a mix of two.
    struct ByVelocity {
        std::atomic<int> soft;
        std::atomic<int> medium;
        std::atomic<int> loud;
    };

    std::atomic<NoteShape> note_shape = NoteShape::notched_end;
    ByVelocity saturation = {50, 24, 255};
    ByVelocity brightness = {38, 255, 255};
    std::atomic<bool> inverts_scrolling = false; // of the piano roll's rows, by the wheel
};
inline ViewPreferences view_preferences;
