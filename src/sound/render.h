#pragma once

#include "foundation/threads/task_progress.h"
#include "sound/sound_source.h"
#include "sound/sound_writer.h"

#include <string>

struct RenderJob {
    std::string title; // shown while the task runs
    LSoundSource source;
    LPtr<LSoundWriter> writer;
};

// Writes a source, from where it stands to its end, in the writer's format, and finishes the writer. Failed when the
// source couldn't be read, or when not everything has been written.
LTaskResult RenderSoundToWriter(LTaskProgress& progress, const RenderJob& job);
