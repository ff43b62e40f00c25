#pragma once

#include "media/output/encoded_packet.h"

#include <string>

// Puts encoded pictures and sound together in a file: an OutputFileSink, which also knows why a write has failed.
//
// A writer that goes without Finish was given up. It has nothing to clean up, the sink does that.
class ContainerWriter {
public:
    enum Stream { kVideo = 1, kAudio = 2, kFirstSubPicture = 3 };

    virtual ~ContainerWriter() = default;

    virtual bool WriteHeader() { return true; } // before the first packet

    // Packets come in the order in which they are decoded, sound somewhat ahead. False when it can't be written.
    virtual bool WritePacket(const EncodedPacket& packet, int stream) = 0;

    // What is still missing: the last packs, an index, the clip information. It finishes the sink, too.
    virtual bool Finish() = 0;

    // When the sink has none: what else stands against the file.
    virtual std::string GetFailureReason() const { return {}; }
};
