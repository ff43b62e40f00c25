#pragma once

#include "sound/sound_source.h"
#include "video/sources/video_source.h"

#include <string>

// Open a film as it is to be seen: upright, in one format and size from its beginning to its end. What is no film gives
// empty sources. The task tells the person what is protected and which package is missing.
//
// A film without sound has an empty one, sound that can't be played says why; sound without a film gives neither.
void OpenMediaSources(LTaskProgress& progress, const std::string& path, LVideoSource& video, LSoundSource& sound);
LVideoSource OpenVideoSource(LTaskProgress& progress, const std::string& path);

// Of any file that has sound. The selector is a stream's number, or its place among the sounds; -1 is the best.
LSoundSource OpenSoundSource(LTaskProgress& progress, const std::string& path, int selector = -1);

// The same for a task under a progress window.
struct MediaImportTask {
    std::string path;
    bool wantVideo = true;
    bool withSound = true;

    LVideoSource video = {};
    LSoundSource sound = {};

    LTaskResult Run(LTaskProgress& progress);
};
