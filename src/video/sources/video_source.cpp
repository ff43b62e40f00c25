#include "video/sources/video_source.h"

#include <algorithm>
#include <cmath>

int64_t LVideoSourceBase::GetFrameLength() const
{
    return std::max(1l, std::lround(1000 / (m_description.frameRate > 0 ? m_description.frameRate : 30)));
}

int64_t LVideoSourceBase::FindEndAfter(int64_t last_time) const
{
    // A file that was cut off still claims its full length. But among slides the last one may stay for long.
    constexpr int64_t kLongestFrame = 10000;
    if (m_duration > last_time)
        return std::min(m_duration, last_time + std::max(kLongestFrame, GetFrameLength()));
    return last_time + GetFrameLength();
}

static const std::shared_ptr<LVideoSourceBase>& LGetEmptyVideoSource()
{
    // Never destroyed: handles may outlive everything else.
    static const auto& source = *new std::shared_ptr<LVideoSourceBase>(new LVideoSourceNull(kVideoNone));
    return source;
}

LVideoSource::LVideoSource() : m_source(LGetEmptyVideoSource()) {}

LVideoSource::LVideoSource(uint8_t error) : m_source(std::make_shared<LVideoSourceNull>(error)) {}

LVideoSource::LVideoSource(std::shared_ptr<LVideoSourceBase> source)
    : m_source(source ? std::move(source) : LGetEmptyVideoSource())
{
}
