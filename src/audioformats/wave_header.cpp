#include "audioformats/wave_header.h"

#include <algorithm>
#include <array>
#include <cstring>

namespace {

using Id = std::array<char, 4>;

struct ChunkHeader {
    Id id;
    uint32_t size;
};

constexpr Id kRiff = {'R', 'I', 'F', 'F'}, kWave = {'W', 'A', 'V', 'E'}, kFormat = {'f', 'm', 't', ' '},
             kData = {'d', 'a', 't', 'a'};

// Chunks begin at even places.
int64_t Even(uint32_t size)
{
    return int64_t(size) + (size & 1);
}

bool EnterWave(LBufferedFile& file)
{
    ChunkHeader header;
    Id form;
    while (file.Read(&header, sizeof header) == sizeof header && file.Read(&form, sizeof form) == sizeof form) {
        if (header.id == kRiff && form == kWave)
            return true;
        // Something else may stand before it.
        if (Even(header.size) <= int64_t(sizeof form) || !file.Skip(Even(header.size) - sizeof form))
            return false;
    }
    return false;
}

// Leaves the file at the chunk's body.
std::optional<uint32_t> FindChunk(LBufferedFile& file, const Id& id)
{
    ChunkHeader header;
    while (file.Read(&header, sizeof header) == sizeof header) {
        if (header.id == id)
            return header.size;
        if (Even(header.size) > INT32_MAX || !file.Skip(Even(header.size)))
            break;
    }
    return {};
}

// The extensible format names the real one by a GUID; the usual ones differ in their first two bytes only.
uint16_t TagInside(const uint8_t* guid, uint16_t otherwise)
{
    static constexpr uint8_t kRest[] = {0, 0, 0, 0, 0x10, 0, 0x80, 0, 0, 0xAA, 0, 0x38, 0x9B, 0x71};
    static constexpr uint16_t kKnown[] = {kWavePcm, 2, kWaveFloat, kWaveALaw, kWaveMuLaw};
    const uint16_t tag = guid[0] | guid[1] << 8;
    return memcmp(guid + 2, kRest, sizeof kRest) == 0 && std::ranges::count(kKnown, tag) ? tag : otherwise;
}

} // namespace

std::optional<LWaveFormat> LFindWaveFormat(LBufferedFile& file)
{
    struct {
        uint16_t tag;
        uint16_t channels;
        uint32_t sample_rate;
        uint32_t bytes_per_second;
        uint16_t block_align;
        uint16_t bits_per_sample;
        uint16_t extension_size;
        uint16_t valid_bits;
        uint32_t channel_mask;
        uint8_t sub_format[16];
    } body{};
    static_assert(sizeof body == 40);
    constexpr uint32_t kSmallest = 16, kLargest = 8192, kExtension = 22;

    const std::optional<uint32_t> size = EnterWave(file) ? FindChunk(file, kFormat) : std::nullopt;
    if (!size || *size < kSmallest || *size > kLargest)
        return {};
    const uint32_t known = std::min<uint32_t>(*size, sizeof body);
    if (file.Read(&body, known) != known || !file.Skip(Even(*size) - known))
        return {};
    const bool is_extended = known == sizeof body && body.extension_size >= kExtension;
    if (body.tag == kWaveExtensible && is_extended)
        body.tag = TagInside(body.sub_format, body.tag);
    return LWaveFormat{body.tag, body.channels, body.sample_rate, body.block_align, body.bits_per_sample};
}

bool LFindWaveData(LBufferedFile& file)
{
    return FindChunk(file, kData).has_value();
}
