#pragma once

#include "foundation/files/file.h"

#include <cstdint>
#include <vector>

enum class LVocCodec : uint16_t {
    UInt8 = 0,
    Adpcm4 = 1,
    Adpcm26 = 2, // three codes to a byte
    Adpcm2 = 3,
    Int16 = 4,
    ALaw = 6,
    MuLaw = 7,
    Adpcm16 = 0x200, // the only one whose results have 16 bits
};

struct LVocBlock {
    int64_t offset = 0; // of the sound, in the file
    int64_t byte_count = 0;
    int64_t frames = 0; // of one playing
    int64_t plays = 1;
    bool is_silent = false;
    bool is_continued = false; // goes on where the codes of the sound before it have ended

    int64_t Length() const { return frames * plays; }
};

struct LVocBlocks {
    int32_t sample_rate = 0;
    int channels = 1;
    LVocCodec codec = LVocCodec::UInt8;
    std::vector<LVocBlock> blocks;
    int64_t missing_frames = 0; // of the last block
};

// Returns a LSoundError.
int LReadVocBlocks(LFile& file, LVocBlocks& out);
