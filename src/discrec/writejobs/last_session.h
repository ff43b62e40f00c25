#pragma once

#include "platform/optical/scsi.h"

#include <cstdint>

// An image file has no sessions: who reads one looks for the list of all files at its start. On the disc in the drive
// it stands in the last session; this puts it where the first session had its own. False with errno when the image
// can't be written.
bool ShowLastSession(platform::ScsiDevice& drive, int64_t session_start, int image);
