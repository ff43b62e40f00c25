#pragma once

#include "foundation/threads/task_progress.h"
#include "sound/sound_source.h"

#include <optional>

struct NormalizeJob {
    enum Mode { kPeak, kRms };

    Mode mode = kPeak;
    int peak_percent = 100; // what the measured level becomes, in percent of full scale
    int rms_percent = 30;
    LSoundSource source; // stands at its start afterwards, and has the wanted level when the task is done
};

// Measures a whole source and puts a gain behind it.
LTaskResult NormalizeSoundSource(LTaskProgress& progress, NormalizeJob& job);

// The two steps of it, for those who give several sources one gain. The level is that of the source from where it
// stands to its end; none when the task has been cancelled. The gain is 1 when the difference couldn't be heard.
std::optional<float> LMeasureLevel(LTaskProgress& progress, const LSoundSource& source, NormalizeJob::Mode mode);
float LGainFor(float level, int percent);
