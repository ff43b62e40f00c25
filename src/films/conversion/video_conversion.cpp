/*
 * Copies a film to its writers inside a threaded task, with the sound up to a picture's end
 * written before that picture. The loop reads one frame ahead, because the end of a frame is known
 * only from the time of the next one, and the last frame may have to be repeated. Failures in the
 * loop leave through GiveUp, which picks the reason. Sources and writers are let go in the thread,
 * whatever the result.
 */
#include "films/conversion/video_conversion.h"

#include "foundation/threads/threaded_task.h"
#include "sound/wait_for_frames.h"

#include <algorithm>
#include <chrono>
#include <vector>

namespace {

constexpr int64_t kSoundBlock = 8192; // frames

void FormatVideoPosition(LTaskProgress& progress, int64_t time, int64_t total)
{
    // 3723004 ms becomes 01:02:03.004.
    progress.SetTextF(
        1, "Video position:  %.2d:%.2d:%.2d.%.3d", time / 3600000, time / 60000 % 60, time / 1000 % 60, time % 1000);
    // A film can run longer than expected, so the share is capped at 1. A total of 0 means unknown
    // and would divide by zero.
    if (total > 0)
        progress.SetProgress(std::min(double(time) / total, 1.0));
}

class Conversion {
public:
    Conversion(LTaskProgress& progress, VideoConversionJob& job, int64_t total)
        : m_progress(progress), m_job(job), m_total(total), m_video(job.film.video), m_sound(job.film.sound)
    {
    }

    LTaskResult Run()
    {
        LVideoFrame frame;
        if (!ReadFrame(frame))
            return GiveUp();
        while (true) {
            LVideoFrame next;
            const bool is_last = !ReadFrame(next);
            // A read also fails on an error or when cancelled. Without this check that would pass
            // for the end of the film, and half a file would be finished as a whole one.
            if (m_progress.IsCancelled() || m_video->HasError())
                return GiveUp();
            // Sound and picture go side by side, so that they also do in the file.
            const int64_t end = is_last ? m_video->FindEndAfter(frame.GetTime()) : next.GetTime();
            if (!WriteSoundUntil(end) || !(is_last ? WriteLastFrame(frame) : WriteFrame(frame)))
                return GiveUp();
            // Set only after both writes, so that after a failed one it still tells where the last
            // complete step ended.
            m_job.duration = end;
            if (is_last)
                return Finish() ? LTaskResult::Done : GiveUp();
            frame.MoveFrom(next);
        }
    }

private:
    // Times that go back can't be encoded.
    bool ReadFrame(LVideoFrame& frame)
    {
        // Skips frames that aren't later than the one before: after 80, both 40 and another 80 are
        // dropped. The first frame may have a negative time, as m_last_time starts at INT64_MIN.
        do {
            if (!m_video->ReadFrame(m_progress, frame, kNoTimeLimit))
                return false;
        } while (frame.GetTime() <= m_last_time);
        m_last_time = frame.GetTime();
        return true;
    }

    bool WriteFrame(LVideoFrame& frame)
    {
        const int64_t time = frame.GetTime();
        if (!m_job.output.video->Write(frame))
            return false;
        const auto now = std::chrono::steady_clock::now();
        if (now - m_last_report >= std::chrono::milliseconds(100)) {
            FormatVideoPosition(m_progress, time, m_total);
            m_last_report = now;
        }
        return true;
    }

    bool WriteLastFrame(LVideoFrame& frame)
    {
        if (!m_job.repeat_last_frame)
            return WriteFrame(frame);
        LVideoFrame again;
        // Copied before the first write, so that the repeat doesn't depend on what the writer
        // leaves in the frame.
        if (!again.CopyFrom(frame) || !WriteFrame(frame))
            return false;
        // The repeat comes 45 ms after its original. Neither the sound nor the job's duration
        // counts it.
        again.SetTime(again.GetTime() + 45);
        again.SetFlags(LVideoFrame::kRepeatedAtEnd);
        return m_job.output.video->Write(again);
    }

    // False when it was cancelled or couldn't be written. Sound that ends before is no error.
    bool WriteSoundUntil(int64_t time)
    {
        if (!m_job.output.sound)
            return true;
        LSoundWriter& writer = *m_job.output.sound;
        // Counted from the start of the film and not from the last call, so rounding errors don't
        // add up.
        const int64_t wanted = LMsToSamples(time, writer.GetSampleRate());
        while (writer.GetError() == 0 && m_sound_written < wanted) {
            // A picture that stands for ten seconds at 48000 needs 480000 frames. Blocks of 8192
            // at most let a cancellation be noticed in between.
            const int64_t frames = LWaitForFrames(m_progress, m_sound, std::min(wanted - m_sound_written, kSoundBlock));
            if (m_progress.IsCancelled())
                return false;
            if (frames == 0)
                return m_sound->GetError() == kSoundHealthy;
            // The room is measured by the writer's channels, so the source must deliver the same
            // count.
            m_samples.resize(frames * writer.GetChannels());
            m_sound->Read(m_samples.data(), frames);
            writer.Write(m_samples.data(), frames);
            m_sound_written += frames;
        }
        return writer.GetError() == 0;
    }

    bool Finish()
    {
        // The result is kept for later, so that the video is finished even when the sound fails.
        const bool is_sound_good = !m_job.output.sound || m_job.output.sound->Finish();
        return m_job.output.video->Finish() && is_sound_good;
    }

    LTaskResult GiveUp()
    {
        // Comes first, so that errors which follow from stopping aren't told as failures.
        if (m_progress.IsCancelled())
            return LTaskResult::Cancelled;
        if (m_video->HasError())
            m_job.failure_reason = m_video->GetFailureReason();
        else if (m_job.output.video->HasError())
            m_job.failure_reason = m_job.output.video->GetFailureReason();
        else if (m_last_time == INT64_MIN)
            m_job.failure_reason = "This film has no pictures.";
        else if (m_sound->GetError() != kSoundHealthy)
            m_job.failure_reason = "The sound of this film can't be read to its end.";
        else
            m_job.failure_reason = "The sound of this film can't be encoded.";
        // A source or writer can have an error without a text for it.
        if (m_job.failure_reason.empty())
            m_job.failure_reason = "The pictures of this film can't be read.";
        return LTaskResult::Failed;
    }

    LTaskProgress& m_progress;
    VideoConversionJob& m_job;
    const int64_t m_total;
    const LVideoSource m_video;
    const LSoundSource m_sound;

    int64_t m_last_time = INT64_MIN; // of the frame that was read last
    int64_t m_sound_written = 0;     // frames
    std::vector<float> m_samples;
    std::chrono::steady_clock::time_point m_last_report;
};

} // namespace

LTaskResult RunVideoConversion(LTaskProgress& progress, VideoConversionJob& job)
{
    const int64_t length = job.film.video->GetDuration();
    const bool knows_length = length > 0 && length != LVideoSourceBase::kUnknownDuration;
    const int64_t total = knows_length ? length : job.expected_duration;
    progress.SetText(job.text, 0);
    if (total > 0)
        progress.SetDeterminate();
    else
        progress.SetIndeterminate();
    FormatVideoPosition(progress, 0, total);

    const LTaskResult result = LRunThreaded(progress, [&](LTaskProgress& thread_progress) {
        // The Conversion is a temporary and ends with this statement, so its own hold on the
        // sources is gone before the job gives up the others.
        const LTaskResult conversion = Conversion(thread_progress, job, total).Run();
        job.film = {}; // here, because threads end and unfinished files go with them
        job.output = {};
        return conversion;
    });
    progress.SetText("", 1);
    progress.SetDeterminate();
    if (result == LTaskResult::Done)
        progress.SetProgress(1);
    return result;
}
