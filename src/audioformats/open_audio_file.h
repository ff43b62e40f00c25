#pragma once

#include "audioformats/raw_audio.h"
#include "foundation/threads/task_progress.h"

#include <optional>
#include <string>
#include <string_view>

// Opens the sound of any file: with our own reader where there is one for its extension, else with FFmpeg. What counts
// as opened has sound; after a failure the source holds the error. Unless `quiet`, the reason goes to
// progress.ShowError, and also what is missing in a file that can be opened. The format is that of a raw file that is
// opened again; without it, what was told last counts.
LTaskResult LOpenAudioFileSource(LSoundSource& source, const std::string& path, LTaskProgress& progress,
    bool quiet = false, const std::optional<LRawAudioFormat>& raw_format = {});

// Why a file could not be opened, for a person: its name and the reason.
std::string LDescribeAudioOpenError(const LSoundSource& failed, const std::string& path);
