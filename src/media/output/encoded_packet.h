#pragma once

#include "foundation/rational.h"

#include <cstdint>
#include <vector>

// What an encoder makes of one picture, or of a piece of sound, and a writer puts into its file.
struct EncodedPacket {
    static constexpr int64_t kNoTime = INT64_MIN;

    static constexpr uint32_t kKeyFrame = 1; // decoding can begin here: an I picture, any piece of sound
    static constexpr uint32_t kPPicture = 2;
    static constexpr uint32_t kBPicture = 4;       // no other picture needs it
    static constexpr uint32_t kWantedKeyFrame = 8; // its picture has asked for it, as at a chapter

    int64_t pts = kNoTime; // when it is shown or heard, in steps of the time base
    int64_t dts = kNoTime; // when it is decoded
    int64_t duration = 0;  // 0 where the next packet tells it
    LRational timeBase = {1, 1};
    uint32_t flags = 0;
    std::vector<uint8_t> data; // an encoder that is given the packet again uses its memory again
};
