#pragma once

#include "video/sources/video_source.h"

#include <cmath>
#include <cstdlib>
#include <vector>

// A film in which each second has a grey of its own, so that every picture tells when it was to be seen.
class GreyFilm : public LVideoSourceBase {
public:
    GreyFilm(const LImageFormat& format, std::vector<int64_t> times, int64_t duration) : m_times(std::move(times))
    {
        m_description.format = format;
        m_duration = duration;
    }
    GreyFilm(const LImageFormat& format, double rate, int64_t duration)
        : GreyFilm(format, std::vector<int64_t>(), duration)
    {
        m_description.frameRate = m_description.averageFrameRate = rate;
        for (int i = 0; std::lround(i * 1000 / rate) < duration; i++)
            m_times.push_back(std::lround(i * 1000 / rate));
    }

    static int SecondOf(const LImageBuffer& picture) // of at most 20
    {
        return (picture.GetRow(picture.GetHeight() / 2)[picture.GetWidth() / 2 / 4 * 4] - 20) / 10;
    }

    void StartWithSecond(int second) { m_first_second = second; }

    // After so many frames the rest can't be read.
    void FailAfter(size_t frames) { m_fails_after = frames; }

    bool ReadFrame(LTaskProgress& progress, LVideoFrame& frame, uint32_t) override
    {
        if (m_next == m_fails_after) {
            m_error = kVideoReadFailed;
            m_failure_reason = "The stick is gone.";
        }
        if (progress.IsCancelled() || m_error != kVideoHealthy || m_next >= m_times.size())
            return false;
        const int64_t time = m_times[m_next];
        frame.GetImage().Create(m_description.format);
        frame.GetImage().FillColor(0xFF000000 | GreyAt(time) * 0x10101);
        frame.SetTime(time);
        frame.SetFlags(m_next == 0 ? LVideoFrame::kWantsKeyFrame : 0);
        m_next++;
        return true;
    }

    bool Seek(int64_t time) override
    {
        m_next = 0;
        while (m_next + 1 < m_times.size() && m_times[m_next + 1] <= time)
            m_next++;
        return true;
    }

private:
    // The grey whose luma, or whose channels, are in the middle of the second's ten.
    uint32_t GreyAt(int64_t time) const
    {
        const int value = 25 + 10 * ((m_first_second + int(time / 1000)) % 20);
        return m_description.format.pixelFormat == LPixelFormat::YUV420 ? std::lround((value - 16) * 255 / 219.0)
                                                                        : value;
    }

    std::vector<int64_t> m_times;
    int m_first_second = 0;
    size_t m_next = 0;
    size_t m_fails_after = SIZE_MAX;
};
