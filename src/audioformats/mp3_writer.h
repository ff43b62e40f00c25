#pragma once

#include "audioformats/audio_tags.h"
#include "audioformats/mp3_encoder_settings.h"
#include "foundation/threads/task_progress.h"
#include "sound/sound_writer.h"

#include <string>

// Writes an MP3 file with the title, artist, album, genre and track number of these tags. It wants its samples at a
// rate and with channels of its own: those that it has then. The file takes its name once it is finished; what had this
// name before stays until then. Without LAME, which LEnsureComponent asks for as "lame", the writer has failed from the
// start.
LPtr<LSoundWriter> LCreateMP3Output(const std::string& path, const MP3EncoderSettings& settings, int32_t sample_rate,
    uint8_t channels, const LAudioTags& titles);

// The same sound under other titles. False when that fails; errno tells why, and is EILSEQ where no frames were found.
bool LCopyMP3File(
    LTaskProgress& progress, const std::string& source, const std::string& target, const LAudioTags& titles);
