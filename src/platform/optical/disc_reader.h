#pragma once

#include "platform/optical/scsi.h"

#include <cstdint>
#include <span>

namespace platform {

inline constexpr int kDataBlock = 2048;
inline constexpr int kAudioBlock = 2352;
inline constexpr int kMostBlocksAtOnce = 13; // also with audio: some USB adapters take 32 KB in one piece

// Fill the span, a whole number of blocks, at most 32 KB. False with the reason in drive.sense().
bool readDataBlocks(ScsiDevice& drive, int64_t block, std::span<uint8_t> out);
bool readAudioBlocks(ScsiDevice& drive, int64_t block, std::span<uint8_t> out);

} // namespace platform
