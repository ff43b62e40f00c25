#pragma once

#include "media/output/encoder_output.h"
#include "sound/sound_writer.h"
#include "video/sources/video_writer.h"

// Makes the two ends of a film file, as its settings say. The writers tell which pictures and which sound they want.
// The sound's is finished first, the pictures' closes the file.
//
// Without a sample rate the film has no sound. Where something fails both are writers that have failed, and the one of
// the pictures says why; it has nothing to say after a cancel or when the task has already told the person.
void OpenAudioVideoOutput(LTaskProgress& progress, const std::string& path, const LVideoDescription& film,
    int32_t sample_rate, uint8_t channels, const VideoOutputSettings& settings, const FilmExtras& extras,
    LVideoWriterPtr& video, LPtr<LSoundWriter>& sound);
