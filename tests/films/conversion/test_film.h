/*
 * Provides both ends of a video conversion: a sound whose tones tell the time, and writers that
 * note in Written what reaches them. OpenInto prepares the film, puts the writers into the job and
 * then fits the film to them, while Faults decides where they fail. Both writers hold a reference
 * to the same Written, so it must outlive the job. The picture counts as finished only if the
 * sound was finished before it or there is none.
 */
#pragma once

#include "films/conversion/encoding_pipeline.h"
#include "support/grey_film.h"

#include <gtest/gtest.h>

#include <cmath>
#include <numbers>

// Sound in which each second has a tone of its own, so that every moment tells when it was to be heard.
class ToneSound : public LSoundSourceBase {
public:
    ToneSound(int first_second, int64_t milliseconds, int32_t sample_rate = 48000, uint8_t channels = 2)
        : LSoundSourceBase(sample_rate, channels, 0.5f)
        , m_first_second(first_second)
        , m_length(LMsToSamples(milliseconds, sample_rate))
    {
    }

    // From there on the rest can't be read.
    void FailAfter(int64_t milliseconds) { m_length = LMsToSamples(milliseconds, GetSampleRate()), m_fails = true; }

    void Read(float* buffer, int64_t frames) override
    {
        // The error is raised by the read that reaches the end, and the samples before that end
        // are still written.
        if (m_fails && m_position + frames >= m_length)
            m_error = kSoundUnreadable;
        for (int64_t i = 0; i < frames; i++, m_position++) {
            const int second = m_first_second + int(m_position / GetSampleRate());
            // Second 0 sounds at 250 Hz, second 1 at 500 Hz and so on. The phase is summed up
            // instead of being computed from the position, so the wave doesn't jump where the tone
            // changes.
            m_phase += 2 * std::numbers::pi * 250 * (second + 1) / GetSampleRate();
            std::fill_n(buffer + i * GetChannels(), GetChannels(), m_position < m_length ? std::sin(m_phase) / 2 : 0);
        }
    }
    LSoundTime GetPosition() const override { return m_position; }
    LSoundTime GetLength() const override { return m_length; }

    // The second that is heard in 20 ms of one channel; -1 in silence.
    static int SecondOf(const float* samples, int32_t sample_rate, uint8_t channels)
    {
        int crossings = 0;
        float loudest = 0;
        for (int i = 1; i < sample_rate / 50; i++) {
            const float before = samples[(i - 1) * channels];
            const float now = samples[i * channels];
            crossings += (before < 0) != (now < 0);
            loudest = std::max(loudest, std::abs(now));
        }
        // A tone crosses zero twice in each period: 500 Hz gives 20 crossings in 20 ms, and 20 /
        // 10 - 1 is second 1. Rounding absorbs a crossing more or less at the edges.
        return loudest < 0.05f ? -1 : int(std::lround(crossings / 10.0)) - 1;
    }

private:
    const int m_first_second;
    int64_t m_length;
    bool m_fails = false;
    int64_t m_position = 0;
    double m_phase = 0;
};

// What arrived at the end of all.
struct Written {
    struct Frame {
        int64_t time;
        uint32_t flags;
        int second; // that it shows in its middle
        LImageFormat format;
    };
    std::vector<Frame> frames;
    std::vector<float> samples;
    int32_t sample_rate = 0;
    uint8_t channels = 0;
    bool is_picture_finished = false;
    bool is_sound_finished = false;

    int SecondHeardAt(int64_t time) const // from then on, for 20 ms
    {
        const size_t first = size_t(LMsToSamples(time, sample_rate)) * channels;
        // -2 means that fewer than 20 ms are left, unlike -1 for silence. At 48000 Hz and two
        // channels, time 1000 starts at value 96000 and needs 97920 of them.
        return first + sample_rate / 50 * channels > samples.size()
                   ? -2
                   : ToneSound::SecondOf(&samples[first], sample_rate, channels);
    }
};

// Where the stages are made to fail.
struct Faults {
    // With 50, fifty frames are taken and the next one fails.
    size_t full_after = SIZE_MAX; // frames
    bool no_sound = false;
    bool sound_breaks = false;
    bool finish_fails = false;
};

class TestVideoWriter : public LVideoWriter {
public:
    TestVideoWriter(Written& written, const LVideoDescription& description, const Faults& faults)
        : m_written(written), m_faults(faults)
    {
        m_description = description;
    }

    bool Write(LVideoFrame& frame) override
    {
        if (m_written.frames.size() == m_faults.full_after)
            return Fail(kVideoFilterFailed, "film.vob: The disk is full.");
        m_last_time = frame.GetTime();
        m_written.frames.push_back(
            {frame.GetTime(), frame.GetFlags(), GreyFilm::SecondOf(frame.GetImage()), frame.GetImage().GetFormat()});
        return true;
    }
    bool Finish() override
    {
        if (m_faults.finish_fails)
            return Fail(kVideoFilterFailed, "film.vob: The disk is full.");
        // The rate is still 0 if no sound writer was made, since its constructor sets it.
        m_written.is_picture_finished = m_written.is_sound_finished || m_written.sample_rate == 0;
        return !HasError();
    }

private:
    Written& m_written;
    const Faults m_faults;
};

class TestSoundWriter : public LSoundWriter {
public:
    TestSoundWriter(Written& written, const Faults& faults) : LSoundWriter(48000, 2), m_written(written)
    {
        m_written.sample_rate = 48000;
        m_written.channels = 2;
        // Set here, the error exists before anything is written, so that opening can already fail;
        // m_breaks raises it with the first Write instead.
        m_error = faults.no_sound;
        m_breaks = faults.sound_breaks;
    }
    void Write(const float* samples, int64_t frames) override
    {
        m_written.samples.insert(m_written.samples.end(), samples, samples + frames * GetChannels());
        m_error |= m_breaks;
    }
    bool Finish() override { return m_written.is_sound_finished = m_error == 0; }

private:
    Written& m_written;
    bool m_breaks = false;
};

// In place of OpenEncodingPipeline.
inline LTaskResult OpenInto(Written& written, LTaskProgress& progress, VideoConversionJob& job,
    const VideoOutputSettings& settings, const Faults& faults = {})
{
    LVideoDescription pictures;
    const LTaskResult prepared = PrepareFilm(progress, job, settings, pictures);
    if (prepared != LTaskResult::Done)
        return prepared;
    // PrepareFilm has to come first, as it fills the description from which this writer is made.
    job.output.video = new TestVideoWriter(written, pictures, faults);
    if (job.film.sound != LSoundSource())
        job.output.sound = new TestSoundWriter(written, faults);
    return FitFilmToWriters(progress, job, settings);
}
