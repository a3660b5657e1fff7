#pragma once

#include "phrase/services.h"

// Gives phrases the sound of WAV, AIFF and AIFC files. One that is something else has the encoding 0 and no
// frames.
class SongAudio : public AudioServices {
public:
    std::unique_ptr<AudioFile> OpenFile(const PString& path, bool is_aiff) override;
    int TransportSampleRate() override;
};
