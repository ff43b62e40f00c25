#pragma once

#include "media/output/encoded_packet.h"

#include <string>

// Codes the subtitles of a film. While that is written it is asked after each picture.
class SubPictureSource {
public:
    virtual ~SubPictureSource() = default;

    virtual int GetStreamCount() const = 0;

    // The next one that is due by this time of the film, in milliseconds; false when none is. A packet without times is
    // shown with the picture.
    virtual bool Produce(int stream, int64_t time, EncodedPacket& packet) = 0;

    virtual std::string GetFailureReason() const { return {}; } // for the person; empty while all is well
};
