/*
 * Pulls a sound through format conversion and a limiter, block by block, into a writer. Errors of
 * the source and of the writer are looked at after each block, and the writer is finished only
 * when the loop has ended without an error or a cancel.
 */
#include "sound/render.h"

#include "sound/convert_format.h"
#include "sound/limiter.h"
#include "sound/wait_for_frames.h"

#include <vector>

LTaskResult RenderSoundToWriter(LTaskProgress& progress, const RenderJob& job)
{
    constexpr int64_t kBlock = 32768;

    progress.SetText(job.title, 0);
    progress.SetText("Please wait...", 1);
    progress.SetProgress(0);
    if (progress.IsCancelled())
        return LTaskResult::Cancelled;
    LSoundWriter& writer = *job.writer;
    if (job.source->GetError() != kSoundHealthy || writer.GetError() != 0)
        return LTaskResult::Failed;

    // The limiter comes last, since a change of sample rate can raise the peaks.
    const LSoundSource source =
        LLimiterPlugin().CreateFilter(LConvertSoundFormat(job.source, writer.GetSampleRate(), writer.GetChannels()));
    std::vector<float> buffer(kBlock * writer.GetChannels());
    while (const int64_t frames = LWaitForFrames(progress, source, kBlock)) {
        source->Read(buffer.data(), frames);
        if (source->GetError() != kSoundHealthy)
            return LTaskResult::Failed;
        writer.Write(buffer.data(), frames);
        if (writer.GetError() != 0)
            return LTaskResult::Failed;
        progress.SetProgress(double(source->GetPosition()) / source->GetLength());
    }
    // The loop also ends when waiting was cancelled, so this must be asked before finishing.
    if (progress.IsCancelled())
        return LTaskResult::Cancelled;
    return writer.Finish() ? LTaskResult::Done : LTaskResult::Failed;
}
