#pragma once

#include "media/output/encoded_packet.h"

// Codes the subtitles of a film for a DVD. While the film is written it is asked after each picture.
class SubPictureSource {
public:
    virtual ~SubPictureSource() = default;

    virtual int GetStreamCount() const = 0;

    // The next sub-picture that is due by this time of the film, in milliseconds; false when none is. The packet needs
    // no times: it is shown with the picture.
    virtual bool Produce(int stream, int64_t time, EncodedPacket& packet) = 0;
};
