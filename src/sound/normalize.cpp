/*
 * Brings a sound to a wanted peak or RMS level in two passes. LMeasureLevel reads the source to
 * its end, LGainFor turns the level into a factor, and NormalizeSoundSource puts an amplifying
 * filter behind the source, which applies the gain when the sound is read later.
 */
#include "sound/normalize.h"

#include "sound/amplify.h"
#include "sound/levels.h"
#include "sound/wait_for_frames.h"

#include <algorithm>
#include <cmath>
#include <vector>

std::optional<float> LMeasureLevel(LTaskProgress& progress, const LSoundSource& source, NormalizeJob::Mode mode)
{
    constexpr int64_t kBlock = 32768;
    const int channels = source->GetChannels();
    std::vector<float> buffer(kBlock * channels);
    float peak = 0;
    double sum_of_squares = 0;
    int64_t done = 0;
    while (const int64_t frames = LWaitForFrames(progress, source, kBlock)) {
        source->Read(buffer.data(), frames);
        if (mode == NormalizeJob::kPeak)
            peak = std::max(peak, LGetPeakLevel(buffer.data(), frames, channels));
        else
            sum_of_squares += double(LGetMeanSquare(buffer.data(), frames, channels)) * frames;
        done += frames;
        progress.SetProgress(double(done) / source->GetLength());
    }
    // Cancelling can end the loop too, and a level of half the sound would be wrong.
    if (progress.IsCancelled())
        return {};
    // An empty source gives 0 here instead of a division by zero, and LGainFor then leaves it
    // alone.
    return mode == NormalizeJob::kPeak ? peak : float(std::sqrt(sum_of_squares / std::max<int64_t>(done, 1)));
}

float LGainFor(float level, int percent)
{
    constexpr float kAsGoodAsSilent = 0x1p-23f;
    constexpr float kInaudible = 0.00115f; // 0.01 dB: not worth changing every sample

    if (level == 0)
        return 1;
    // A level of half the full scale and 100 percent give a gain of 2. What is hardly above zero
    // is silenced, as its gain would be enormous.
    const float gain = level <= kAsGoodAsSilent ? 0 : percent * kSoundFullScale / (level * 100);
    return std::abs(gain - 1) > kInaudible ? gain : 1;
}

LTaskResult NormalizeSoundSource(LTaskProgress& progress, NormalizeJob& job)
{
    if (job.source->GetError() != kSoundHealthy)
        return LTaskResult::Failed;
    progress.SetText("Normalizing, Please Wait...", 1);
    job.source->Seek(0);
    const std::optional<float> level = LMeasureLevel(progress, job.source, job.mode);
    if (!level)
        return LTaskResult::Cancelled;
    job.source->Seek(0);
    // Also catches a source that has failed while it was measured.
    if (job.source->GetError() != kSoundHealthy)
        return LTaskResult::Failed;
    const float gain = LGainFor(*level, job.mode == NormalizeJob::kPeak ? job.peak_percent : job.rms_percent);
    if (gain != 1)
        job.source = LAmplifyPlugin(gain).CreateFilter(job.source);
    return LTaskResult::Done;
}
