#pragma once

#include "discrec/driver/burn_error_code.h"
#include "discrec/driver/media_types.h"
#include "foundation/threads/task_progress.h"

#include <string>
#include <vector>

// The texts on an audio CD. Empty where the disc has none.
struct CdText {
    struct Track {
        std::string title;
        std::string artist;
        std::string genre;
    };
    std::string album_title;
    std::string album_artist;
    std::vector<Track> tracks;
};

// packs: as a drive gives them, 18 bytes each.
CdText ParseCdText(std::span<const uint8_t> packs);

// What is on the disc in a drive.
struct DiscTrackInfo {
    int drive = 0;

    MediaType media = MediaType::NoDisc;
    bool is_blank = false;
    bool is_copy_protected = false;
    std::vector<platform::DiscTrack> tracks = {};
    std::string mount_path = {};
    CdText text = {};
    BurnErrorCode result = {};

    bool HasDataTrack() const;
    bool HasAudioTrack() const;
};

// Done also when there is no disc: media says so.
LTaskResult ReadDiscTrackInfo(LTaskProgress& progress, DiscTrackInfo& info);
