#pragma once

#include "discrec/driver/burn_error_code.h"
#include "foundation/threads/task_progress.h"

#include <string>

struct EraseJob {
    std::string device;      // not its place in the list of drives, which changes when one is plugged in
    bool everything = false; // every block, instead of what makes the disc look empty
    BurnErrorCode result = {};
};

// Once it has begun it cannot be stopped, and says so.
LTaskResult EraseDiscDR(LTaskProgress& progress, EraseJob& job);
