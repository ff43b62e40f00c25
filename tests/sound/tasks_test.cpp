/*
 * Runs the rendering and the normalizing of sounds against helpers that misbehave on purpose.
 * Sources misjudge their length, grow while they are read or break halfway; the writer keeps the
 * samples in memory and can run full or fail at the end; a progress can ask to cancel. The tests
 * compare the result of the task with what reached the writer or with what became of the job's
 * source.
 */
#include "sound/levels.h"
#include "sound/normalize.h"
#include "sound/render.h"
#include "support/memory_sound.h"
#include "support/recording_progress.h"

#include <gtest/gtest.h>

namespace {

// In frames; long enough that the thresholds of 20000 and 50000 below fall inside.
constexpr int64_t kLong = 100000;

float Half(int64_t, int)
{
    return 0.5f;
}

// Tells at first that it is much shorter, as an MP3 file without an index may.
class Guessing : public MemorySound {
public:
    Guessing() : MemorySound(44100, 1, kLong, Half) {}
    // The true length shows only from frame 20000 on, so a task that asks just once at the start
    // would stop at 30000.
    LSoundTime GetLength() const override { return GetPosition() < 20000 ? 30000 : kLong; }
};

// Grows while one waits for it.
class Growing : public MemorySound {
public:
    explicit Growing(Function sample = Half, float peak = 1) : MemorySound(44100, 1, 1000, std::move(sample), peak) {}
    bool IsPending() const override { return m_length < kLong; }
    // Each wait adds 37 frames, whatever time is allowed, and the last one is cut to end at kLong
    // exactly. There IsPending turns false, which lets a waiting task come to an end.
    void WaitForData(uint32_t) override { m_length = std::min(m_length + 37, kLong); }
};

// A stick that is pulled out.
class Breaking : public MemorySound {
public:
    Breaking() : MemorySound(44100, 1, kLong, Half) {}
    void Read(float* buffer, int64_t frames) override
    {
        // The samples still arrive; only the error tells of the break, and it is set after the
        // block that passes frame 50000.
        MemorySound::Read(buffer, frames);
        if (GetPosition() > 50000)
            m_error = kSoundUnreadable;
    }
};

class MemoryWriter : public LSoundWriter {
public:
    explicit MemoryWriter(int32_t sample_rate = 44100, uint8_t channels = 1) : LSoundWriter(sample_rate, channels) {}
    void Write(const float* interleaved, int64_t frames) override
    {
        m_samples.insert(m_samples.end(), interleaved, interleaved + frames * GetChannels());
        m_frames_written += frames;
        // The block that goes beyond the room is still kept and counted, and the error follows it.
        // The room is in frames, not in samples.
        if (m_frames_written > m_room)
            m_error = 1;
    }
    // Assigns and returns in one: the writer counts as finished only if no Write failed and the
    // end isn't told to fail.
    bool Finish() override { return m_is_finished = m_error == 0 && !m_fails_at_end; }

    std::vector<float> m_samples;
    int64_t m_room = INT64_MAX;
    bool m_fails_at_end = false;
    bool m_is_finished = false;
};

template<class Source>
LSoundSource Make()
{
    return LSoundSource(std::make_shared<Source>());
}

// Asks to cancel once the task itself has reported a fraction at or above the limit, so the moment
// depends on the task's progress and not on time.
class CancelledAt : public LNullTaskProgress {
public:
    explicit CancelledAt(double fraction) : m_limit(fraction) {}
    bool IsCancelled() override { return m_fraction >= m_limit; }
    void SetProgress(double fraction) override { m_fraction = fraction; }

private:
    double m_limit;
    double m_fraction = 0;
};

// The 50000 frames reach past frame 42000, where a test below puts its only peak.
float PeakOf(const LSoundSource& source)
{
    return LGetPeakLevel(ReadFrames(source, 50000).data(), 50000, source->GetChannels());
}

} // namespace

TEST(RenderSound, WritesAllThereIs)
{
    for (const LSoundSource& source : {Make<Guessing>(), Make<Growing>()}) {
        RecordingProgress progress;
        const LPtr<MemoryWriter> writer = new MemoryWriter;
        EXPECT_EQ(RenderSoundToWriter(progress, {"Encoding mp3", source, writer}), LTaskResult::Done);
        EXPECT_TRUE(writer->m_is_finished);
        // All 100000 samples must arrive, though the sources speak of 30000 and 1000 at first.
        EXPECT_EQ(writer->m_samples, std::vector<float>(kLong, 0.5f));
        EXPECT_EQ(progress.Fractions().back(), 1);
        EXPECT_EQ(progress.Texts().front(), "0 Encoding mp3");
    }
}

TEST(RenderSound, ConvertsWhileTheSourceGrowsAsWellAsLater)
{
    const MemorySound::Function tone = Tone(1000, 44100, 0.4f);
    for (int32_t rate : {8000, 48000}) {
        for (float peak : {0.4f, 16.f}) { // without a limiter, and with one
            LNullTaskProgress progress;
            const LPtr<MemoryWriter> meanwhile = new MemoryWriter(rate, 2), later = new MemoryWriter(rate, 2);
            const LSoundSource growing(std::make_shared<Growing>(tone, peak));
            EXPECT_EQ(RenderSoundToWriter(progress, {"", growing, meanwhile}), LTaskResult::Done);
            // The same tone, complete from the start. How the data came in must leave no trace, so
            // the two results are compared for exact equality.
            const LSoundSource complete = MakeSound(44100, 1, kLong, tone, peak);
            EXPECT_EQ(RenderSoundToWriter(progress, {"", complete, later}), LTaskResult::Done);
            // The division drops the broken frame: 18140 remain at 8000 and 108843 at 48000.
            EXPECT_EQ(later->GetFramesWritten(), kLong * rate / 44100);
            EXPECT_TRUE(meanwhile->m_samples == later->m_samples) << rate << ", " << peak;
        }
    }
}

TEST(RenderSound, TellsWhatWentWrong)
{
    LNullTaskProgress progress;
    // Shared by the failing tasks here and the cancelled one at the end. It has no error of its
    // own, so a single call of Finish would set m_is_finished.
    const LPtr<MemoryWriter> writer = new MemoryWriter;
    EXPECT_EQ(RenderSoundToWriter(progress, {"", Make<Breaking>(), writer}), LTaskResult::Failed);
    EXPECT_EQ(RenderSoundToWriter(progress, {"", LSoundSource(), writer}), LTaskResult::Failed);
    EXPECT_FALSE(writer->m_is_finished);

    const LSoundSource source = MakeSound(44100, 1, kLong, Half);
    const LPtr<MemoryWriter> full = new MemoryWriter, failing_at_end = new MemoryWriter;
    full->m_room = 50000;
    failing_at_end->m_fails_at_end = true;
    EXPECT_EQ(RenderSoundToWriter(progress, {"", source, full}), LTaskResult::Failed);
    // The render before has moved the source, so it must go back to the start.
    source->Seek(0);
    EXPECT_EQ(RenderSoundToWriter(progress, {"", source, failing_at_end}), LTaskResult::Failed);
    EXPECT_EQ(RenderSoundToWriter(progress, {"", source, new LSoundWriterNull}), LTaskResult::Failed);

    CancelledAt half(0.5);
    source->Seek(0);
    EXPECT_EQ(RenderSoundToWriter(half, {"", source, writer}), LTaskResult::Cancelled);
    EXPECT_FALSE(writer->m_is_finished);
}

TEST(NormalizeSound, BringsTheLoudestPlaceToTheLevel)
{
    struct Case {
        float peak;
        int percent;
        float becomes;
    };
    // A peak of 3 is brought down to full scale, while 1e-8 isn't lifted but ends as 0, like
    // silence.
    for (const Case& c : {Case{0.5f, 100, kSoundFullScale}, {0.8f, 50, kSoundFullScale / 2}, {3, 100, kSoundFullScale},
             {1e-8f, 100, 0}, {0, 100, 0}, {1, 100, 1}, {0.5f, 50, 0.5f}}) { // what is right already stays as it is
        LNullTaskProgress progress;
        NormalizeJob job;
        job.peak_percent = c.percent;
        // Silent except for frame 42000, and negative there, so the search must go by magnitude.
        job.source = MakeSound(
            44100, 2, 200000, [&](int64_t frame, int) { return frame == 42000 ? -c.peak : 0; }, 16);
        EXPECT_EQ(NormalizeSoundSource(progress, job), LTaskResult::Done);
        EXPECT_EQ(job.source->GetPosition(), 0);
        EXPECT_FLOAT_EQ(PeakOf(job.source), c.becomes) << c.peak << " to " << c.percent;
    }
}

TEST(NormalizeSound, MeasuresTheAverageLevel)
{
    LNullTaskProgress progress;
    // A constant 0.5 has the same average level as peak, so the peak can show what became of the
    // average.
    NormalizeJob job{.mode = NormalizeJob::kRms, .rms_percent = 30, .source = MakeSound(44100, 1, 50000, Half)};
    EXPECT_EQ(NormalizeSoundSource(progress, job), LTaskResult::Done);
    EXPECT_FLOAT_EQ(PeakOf(job.source), 0.3f * kSoundFullScale);
}

TEST(NormalizeSound, MeasuresAllThereIsOrFails)
{
    LNullTaskProgress progress;
    NormalizeJob job{.source = Make<Growing>()};
    EXPECT_EQ(NormalizeSoundSource(progress, job), LTaskResult::Done);
    // The source began with 1000 frames, so the full length proves that the job waited for the
    // rest.
    EXPECT_EQ(job.source->GetLength(), kLong);

    job.source = Make<Breaking>();
    EXPECT_EQ(NormalizeSoundSource(progress, job), LTaskResult::Failed);

    CancelledAt half(0.5);
    const LSoundSource source = job.source = MakeSound(44100, 1, kLong, Half);
    EXPECT_EQ(NormalizeSoundSource(half, job), LTaskResult::Cancelled);
    // A cancelled job still holds the source it was given, not a normalized one.
    EXPECT_EQ(job.source, source);
}
