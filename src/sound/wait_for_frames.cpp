/*
 * Polls a growing source until it has frames beyond its position, has ended or the task is
 * cancelled.
 */
#include "sound/wait_for_frames.h"

#include <algorithm>

int64_t LWaitForFrames(LTaskProgress& progress, const LSoundSource& source, int64_t most)
{
    constexpr uint32_t kInterval = 150;
    while (!progress.IsCancelled()) {
        const bool is_pending = source->IsPending(); // asked first: what comes after the answer counts, too
        const int64_t there = source->GetLength() - source->GetPosition();
        // A position past the end makes this negative, which clamps to 0.
        if (there > 0 || !is_pending)
            return std::clamp<int64_t>(there, 0, most);
        source->WaitForData(kInterval);
    }
    return 0;
}
