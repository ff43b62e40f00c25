#pragma once

#include "foundation/files/kept_file.h"
#include "sound/sound_source.h"
#include "video/sources/video_source.h"

#include <string>
#include <vector>

// The pictures and the sound of one film; each stays empty where there is none.
struct LMediaSources {
    LVideoSource video;
    LSoundSource sound;
};

// One film of a title that plays several.
struct TitleClip {
    std::string path;
    LMediaSources sources = {};        // instead of a path: a still picture, or a film that is open already
    int64_t duration = 0;              // as measured when it was added; 0 when nobody did
    std::vector<LKeptFile> files = {}; // which must not change until they have been read
};

// Plays films one after the other. Each lasts as long as its pictures and its sound: the last picture stays, and
// silence fills what is missing. Pictures come as they are, so each is scaled only once, to where it goes; the format
// of the source is that of the largest. The first frame of each film is marked with kStartsClip.
//
// Two threads may read pictures and sound, side by side. Neither can go back. The sound stays empty when no film has
// any. A film that can't be opened is shown as an error, and fails them all.
LTaskResult MakeClipSequenceSources(LTaskProgress& progress, std::vector<TitleClip> clips, int32_t sample_rate,
    uint8_t channels, LMediaSources& joined);
