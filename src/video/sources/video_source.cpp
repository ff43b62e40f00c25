#include "video/sources/video_source.h"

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
