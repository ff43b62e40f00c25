#pragma once

#include "discrec/drives/burn_error_code.h"
#include "foundation/threads/task_progress.h"

#include <string>

// What a job reads from the disc in a drive, and the file that it makes of it.
struct DiscToFileJob {
    int drive = 0;
    std::string path;
    BurnErrorCode result = {};
};

// The whole disc as an image file. Refused where an image would not be the disc: protected discs, discs with music.
LTaskResult SaveDiscImage(LTaskProgress& progress, DiscToFileJob& job);

// The program by which a computer starts from the disc, for making another disc bootable.
LTaskResult ExtractBootSectors(LTaskProgress& progress, DiscToFileJob& job);
