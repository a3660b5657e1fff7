#pragma once

#include "phrase/services.h"

// Opens WAV, AIFF and AIFC files for audio phrases. A file of another format opens with the encoding 0 and no
// frames.
class SongAudio : public AudioServices {
public:
    std::unique_ptr<AudioFile> OpenFile(const PString& path, AudioFile::Type type) override;
    int TransportSampleRate() override;
};
