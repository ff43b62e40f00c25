#pragma once

#include "audioformats/audio_tags.h"

#include <string>

// The tags of any sound file. A new track takes its "TITLE", "ARTIST" and "GENRE" from them.
class LAudioFileTags : public LAudioTags {
public:
    // False when the file has none. Without FFmpeg only WAV, MPEG and AIFF files are understood.
    bool ReadByExtension(const std::string& path);

protected:
    int64_t ConvertMarkerPosition(int64_t position, uint32_t type) const override; // to milliseconds
};
