#pragma once

#include "song/song.h"
#include "song/tracks/track.h"

#include <algorithm>
#include <climits>

// The first track of a dropped file that has notes; null when none of those that are looked at has any. Many
// files begin with tracks that only choose instruments.
inline const Track* find_first_track(const Song& file, int most_tracks = INT_MAX)
{
    for (int i = 0; i < std::min(file.Tracks().Count(), most_tracks); i++) {
        const Track* track = file.GetTrack(i);
        if (!track->Instances().empty() && !track->Instances()[0]->def.notes.events.IsEmpty())
            return track;
    }
    return nullptr;
}
