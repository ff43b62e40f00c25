#pragma once

#include "discrec/filesystems/disc_image_reader.h"
#include "platform/optical/scsi.h"

#include <cstdint>
#include <optional>
#include <string>

// An image file has no sessions: who reads one looks for the list of all files at its start. On the disc in the drive
// it stands in the last session; this puts it where the first session had its own. False with errno when the image
// can't be written.
bool ShowLastSession(platform::ScsiDevice& drive, int64_t session_start, int image);

struct MovedSector {
    int64_t number = 0;
    std::string content;
};

// The last sector of some discs tells where all files are, because they can be used like a memory stick but are written
// only once. Other discs are written in larger units, and what fills the last of them would hide the files: this is
// that sector once more, at the end of such a unit. None when it isn't needed.
std::optional<MovedSector> FindLastSectorAgain(const DiscImageReader::ReadSectors& read, int64_t end);

// Adds it to the image of the disc in the drive. False with errno when that can't be written.
bool KeepLastSectorLast(platform::ScsiDevice& drive, int64_t end, int image);
