#pragma once

#include "discrec/drives/burn_error_code.h"
#include "discrec/drives/media_types.h"
#include "foundation/threads/task_progress.h"

#include <string>
#include <string_view>
#include <vector>

// The texts on an audio CD. Empty where the disc has none.
struct CdText {
    struct Track {
        std::string title;
        std::string artist;
        std::string genre;
        bool operator==(const Track&) const = default;
    };
    std::string album_title;
    std::string album_artist;
    std::vector<Track> tracks;
    bool operator==(const CdText&) const = default;
};

// packs: as a drive gives them, 18 bytes each.
CdText ParseCdText(std::span<const uint8_t> packs);

// What is on the disc in a drive.
struct DiscTrackInfo {
    int drive = 0;

    MediaType media = MediaType::NoDisc;
    bool is_blank = false;
    bool is_copy_protected = false;
    bool is_overwritable = false; // has a size, but doesn't tell how much was written on it
    std::vector<platform::DiscTrack> tracks = {};
    int64_t last_session = 0;     // where it begins
    bool has_more_tracks = false; // that no drive reads, because they were never closed
    int64_t data_end = 0;         // blocks that hold data; with FindDataEnd no more than those
    int64_t block_count = 0;      // that an image of the disc has
    int64_t missing = 0;          // with FindDataEnd: blocks of files behind them, as when the writing was broken off
    std::string mount_path = {};
    CdText text = {};
    std::vector<uint8_t> text_packs = {}; // as the drive gives them, 18 bytes each
    BurnErrorCode result = {};

    bool HasDataTrack() const;
    bool HasAudioTrack() const;
    bool HasWrongTracks() const; // as some music CDs have, so that only players read them
};

// Done also when there is no disc: media says so.
LTaskResult ReadDiscTrackInfo(LTaskProgress& progress, DiscTrackInfo& info);

// Looks at the file systems of a disc that isn't blank. Only Cancelled is no answer.
LTaskResult FindDataEnd(LTaskProgress& progress, DiscTrackInfo& info);

// After a failed read at this place. A drive that lost its cable says nothing against the disc.
BurnErrorCode ReasonNotRead(platform::ScsiDevice& drive, std::string_view place);

// For a DiscImageReader: whole blocks, up to the first that can't be read.
std::string ReadSectors(platform::ScsiDevice& drive, int64_t first, int64_t count);
