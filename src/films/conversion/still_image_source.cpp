/*
 * Turns one picture into a film by counting frames: reading derives each time from the counter,
 * and seeking only sets the counter. Both constructors fill the picture before they call Describe,
 * which takes the format and the error state from it.
 */
#include "films/conversion/still_image_source.h"

#include "image/files/image_files.h"

LStillImageVideoSource::LStillImageVideoSource(const LImageBuffer& image, int64_t duration, double frame_rate)
{
    m_image.CopyFrom(image);
    Describe(duration, frame_rate);
}

LStillImageVideoSource::LStillImageVideoSource(const std::string& path, int64_t duration, double frame_rate)
{
    LoadFromFile(m_image, path);
    Describe(duration, frame_rate);
}

void LStillImageVideoSource::Describe(int64_t duration, double frame_rate)
{
    m_description.frameRate = m_description.averageFrameRate = frame_rate > 0 ? frame_rate : 30;
    m_duration = duration;
    m_description.format = m_image.GetFormat();
    m_error = m_image.IsValid() ? kVideoHealthy : kVideoFilterFailed;
}

bool LStillImageVideoSource::ReadFrame(LTaskProgress&, LVideoFrame& frame, uint32_t)
{
    // At 30 frames a second, frame 1 gets 33 and frame 2 gets 67. A duration of 1000 ends before
    // frame 30.
    const int64_t time = m_next * 1000 / m_description.frameRate + 0.5;
    if (m_error != kVideoHealthy || time >= m_duration || !frame.GetImage().CopyFrom(m_image))
        return false;
    frame.SetTime(time);
    frame.SetFlags(0);
    m_next++;
    return true;
}

bool LStillImageVideoSource::Seek(int64_t time)
{
    m_next = time * m_description.frameRate / 1000;
    return true;
}
