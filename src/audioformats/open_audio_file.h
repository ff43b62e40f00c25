#pragma once

#include "foundation/threads/task_progress.h"
#include "sound/sound_source.h"

#include <string>
#include <string_view>

// Opens the sound of any file: with our own reader where there is one for its extension, else with FFmpeg. What counts
// as opened has sound; after a failure the source holds the error. Unless `quiet`, the reason goes to
// progress.ShowError.
LTaskResult LOpenAudioFileSource(
    LSoundSource& source, const std::string& path, LTaskProgress& progress, bool quiet = false);

// Whether a sound can usually be read from such files, films included. With the point in front; case doesn't matter.
bool LIsAudioFileExtension(std::string_view extension);

// Why a file could not be opened, for a person: its name and the reason.
std::string LDescribeAudioOpenError(const LSoundSource& failed, const std::string& path);
