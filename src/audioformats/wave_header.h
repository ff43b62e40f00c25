#pragma once

#include "foundation/files/file.h"

#include <cstdint>
#include <optional>

// What the "fmt " chunk of a WAV file tells.
struct LWaveFormat {
    uint16_t tag = 0;
    uint16_t channels = 0;
    uint32_t sample_rate = 0;
    uint16_t block_align = 0;
    uint16_t bits_per_sample = 0;
    bool is_big_endian = false; // all numbers of the file, as the machines of Sun and Silicon Graphics wrote them
};

constexpr uint16_t kWavePcm = 1, kWaveFloat = 3, kWaveALaw = 6, kWaveMuLaw = 7, kWaveImaAdpcm = 0x11,
                   kWaveTrueSpeech = 0x22, kWaveGsm = 0x31, kWaveG726 = 0x45, kWaveMp3 = 0x55, kWaveExtensible = 0xFFFE;

// Both leave the file behind what they have found: the format, and the header of the first "data" chunk that follows,
// which tells its size.
std::optional<LWaveFormat> LFindWaveFormat(LBufferedFile& file);
std::optional<uint32_t> LFindWaveData(LBufferedFile& file, const LWaveFormat& format);
