#pragma once

class Track;

// How high a track's row is, in pixels. It grows with the interface's text size.
int track_row_height(const Track& track);
