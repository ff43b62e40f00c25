#pragma once

#include "sound/sound_source.h"
#include "sound/sound_time.h"

#include <cstdint>
#include <string>

// One track of an audio CD or MP3 disc.
struct LAudioCDTrack {
    LSoundTime GetDuration() const { return LSamplesToMs(source->GetLength(), source->GetSampleRate()); }

    std::string path;
    std::string title;
    std::string artist;
    std::string genre;
    LSoundSource source{kSoundHealthy}; // silence, until there are decoders
    uint64_t size = 0;                  // of the file
};
