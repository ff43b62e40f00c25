#pragma once

#include "discrec/writejobs/audio_track.h"
#include "foundation/threads/task_progress.h"
#include "sound/sound_source.h"

// Opens the sound of a track as an audio CD wants it, from its start: 44,100 Hz, stereo, within full scale. After a
// failure the source tells the reason: see LDescribeAudioOpenError.
LTaskResult OpenTrackSource(LTaskProgress& progress, const LAudioCDTrack& track, LSoundSource& source);
