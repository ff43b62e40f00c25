#pragma once

#include "platform/optical/scsi.h"

#include <cstdint>

// An image file has no sessions: who reads one looks for the list of all files at its start. On the disc in the drive
// it stands in the last session; this puts it where the first session had its own. False with errno when the image
// can't be written.
bool ShowLastSession(platform::ScsiDevice& drive, int64_t session_start, int image);

// The last sector of some discs tells where all files are, because they can be used like a memory stick but are written
// only once. Other discs are written in larger units, and what fills the last of them would hide the files: the image
// gets that sector once more, at the end of such a unit.
bool KeepLastSectorLast(platform::ScsiDevice& drive, int64_t end, int image);
