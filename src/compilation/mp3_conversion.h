#pragma once

#include "discrec/drives/burn_error_code.h"
#include "discrec/writejobs/audio_track.h"
#include "foundation/threads/task_progress.h"

#include <functional>
#include <vector>

struct ConvertedSong {
    LAudioCDTrack track; // has its MP3 file when that is done
    LTaskResult result = LTaskResult::Failed;
    BurnErrorCode error = kAudioConversion; // of a failure
};

// Gives many songs their MP3 files (see MakeMp3File), on all processors side by side. The caller takes them on his own
// thread and in their order, each as soon as it and those before it are ready. Another answer than Done ends it all.
LTaskResult ConvertSongs(LTaskProgress& progress, const std::vector<LAudioCDTrack>& songs, int level,
    const std::function<LTaskResult(ConvertedSong& song)>& take);
