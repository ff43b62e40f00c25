#pragma once

#include "foundation/big_endian_table.h"
#include "foundation/rational.h"

#include <string>

// What the file beside a clip says of it. Without it no player can use the clip.
struct ClipInformation {
    // Where a player can begin to decode.
    struct KeyFrame {
        int64_t time;    // 90,000ths of a second
        uint32_t packet; // its first one
    };

    uint8_t video_format = 0;
    uint32_t packet_count = 0;
    uint32_t bytes_per_second = 0;
    uint32_t begin = 0; // 45,000ths of a second
    uint32_t end = 0;
    std::vector<KeyFrame> key_frames;

    BigEndianTable MakeFile() const;
};

// High definition, progressive or interlaced, and the frame rate, given as the time of one picture. Playlists have the
// same number.
uint8_t EncodeBlurayVideoFormat(LRational time_base);

// "STREAM/00001.m2ts" when less of it is there than "CLIPINF/00001.clpi" beside it, whose path is given, tells of:
// somebody copied the folders in part. Else empty.
std::string FindCutBlurayClip(const std::string& information);

// The same for "STREAM/00001.m2ts" itself.
bool IsBlurayClipCut(const std::string& clip);
