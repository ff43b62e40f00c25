#pragma once

#include "discrec/writejobs/audio_track.h"
#include "foundation/threads/task_progress.h"
#include "sound/sound_source.h"
#include "sound/sound_time.h"

// Opens the sound of a track from its start, with the rate and the channels of its file. After a failure the source
// tells the reason: see LDescribeAudioOpenError.
LTaskResult OpenTrackFile(LTaskProgress& progress, const LAudioCDTrack& track, LSoundSource& source);

// A song that differs by less is as long as before: formats without a table tell their length roughly.
inline constexpr LSoundTime kLengthTolerance = 100; // milliseconds

// What was there when the track was added.
bool HasLostItsEnd(const LSoundSource& source, const LAudioCDTrack& track);
bool HasAnotherLength(const LSoundSource& source, const LAudioCDTrack& track);

// A sound as an audio CD wants it: 44,100 Hz, stereo, within full scale.
LSoundSource MakeDiscSound(const LSoundSource& source);

// Both.
LTaskResult OpenTrackSource(LTaskProgress& progress, const LAudioCDTrack& track, LSoundSource& source);
