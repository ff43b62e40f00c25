#pragma once

#include "foundation/threads/task_progress.h"
#include "sound/sound_source.h"

struct NormalizeJob {
    enum Mode { kPeak, kRms };

    Mode mode = kPeak;
    int peak_percent = 100; // what the measured level becomes, in percent of full scale
    int rms_percent = 30;
    LSoundSource source; // stands at its start afterwards, and has the wanted level when the task is done
};

// Measures a whole source and puts a gain behind it.
LTaskResult NormalizeSoundSource(LTaskProgress& progress, NormalizeJob& job);
