#pragma once

#include "foundation/threads/task_progress.h"
#include "sound/sound_source.h"

#include <string>

// The sound of a MIDI file: 44,100 Hz, stereo. Without a synthesizer the source is kSoundNoCodec.
LSoundSource LOpenMidiFileSource(const std::string& path, LTaskProgress& progress);
