#pragma once

#include "foundation/threads/task_progress.h"
#include "sound/sound_source.h"

#include <memory>

class FFmpegReader;

// The sound of an open film, or one of its sounds (see FFmpegReader::FindAudioStream). Sample 0 belongs to the first
// picture. Its length is what has been read ahead so far; more is pending until the film ends. Any thread may ask.
LSoundSource OpenFilmSound(LTaskProgress& progress, std::unique_ptr<FFmpegReader> film, int selector = -1);
