#pragma once

#include "discrec/driver/burn_error_code.h"
#include "foundation/threads/task_progress.h"

struct AudioCdBurnJob {
    BurnErrorCode result;
};

// Music cannot be written before there are decoders for it: the answer is Failed, and the result says why.
LTaskResult WriteAudioCd(LTaskProgress& progress, AudioCdBurnJob& job);
