#pragma once

#include "audioformats/mp3_encoder_settings.h"
#include "discrec/drives/burn_error_code.h"
#include "discrec/writejobs/audio_track.h"
#include "foundation/files/file_state.h"
#include "foundation/files/work_folder.h"
#include "foundation/threads/task_progress.h"

#include <optional>

// What an MP3 disc holds for a song: the song's own file, when that is right as it is, or one that was made of it. That
// one lies in a folder of its own, and is deleted with the last who knows of it.
struct Mp3File {
    Mp3File() = default;
    Mp3File(const Mp3File&) = delete;
    Mp3File& operator=(const Mp3File&) = delete;

    LWorkFolder folder;
    std::string path; // in the folder; empty: the song's own
    uint64_t size = 0;

    // What it was made of, and for what.
    std::optional<FileState> song = {};
    std::string title, artist, genre;
    int level = 0;
    MP3EncoderSettings settings;
};

// Gives the track such a file, at a level in percent of full scale, or 0 for the song's own; always from the song
// itself. Nothing happens when it has the right one.
LTaskResult MakeMp3File(LTaskProgress& progress, LAudioCDTrack& track, int level, BurnErrorCode& error);
bool HasMp3File(const LAudioCDTrack& track, int level);

// Whether the file that was made for the track is still there, and the song and its title still those of which it was
// made. Asks the disk.
bool IsMp3FileUpToDate(const LAudioCDTrack& track);

// Players show what the file tells. Where other titles were typed, the track gets a copy that has them: of its MP3
// song, or of what was made of one whose disc is no longer in the drive. A file that has no frames stays as it is.
LTaskResult GiveMp3FileItsTitles(LTaskProgress& progress, LAudioCDTrack& track, BurnErrorCode& error);

const std::string& PathOfMp3(const LAudioCDTrack& track);
uint64_t SizeOfMp3(const LAudioCDTrack& track);
