/*
 * Walks the chunks of a WAV file up to its format and then its sound data, moving only forward.
 * The id of the outer chunk tells the byte order, with which the numbers inside are read. The
 * format has to be looked for first, as the search for the data goes on from there and needs that
 * order.
 */
#include "audioformats/wave_header.h"

#include "foundation/big_endian.h"
#include "foundation/little_endian.h"

#include <algorithm>
#include <array>
#include <cstring>

namespace {

using Id = std::array<char, 4>;

struct ChunkHeader {
    Id id;
    uint32_t size;
};

constexpr Id kRiff = {'R', 'I', 'F', 'F'}, kBigEndianRiff = {'R', 'I', 'F', 'X'}, kWave = {'W', 'A', 'V', 'E'},
             kFormat = {'f', 'm', 't', ' '}, kData = {'d', 'a', 't', 'a'};

// Chunks begin at even places.
int64_t Even(uint32_t size)
{
    // The sum is made in 64 bits, since the largest size would wrap round to 0 in 32.
    return int64_t(size) + (size & 1);
}

uint32_t Number(const void* bytes, int size, bool is_big_endian)
{
    const auto* const in = static_cast<const uint8_t*>(bytes);
    if (size == 2)
        return is_big_endian ? ReadBig16(in) : ReadLittle16(in);
    return is_big_endian ? ReadBig32(in) : ReadLittle32(in);
}

bool ReadChunkHeader(LBufferedFile& file, bool is_big_endian, ChunkHeader& header)
{
    if (file.Read(&header, sizeof header) != sizeof header)
        return false;
    header.size = Number(&header.size, sizeof header.size, is_big_endian);
    return true;
}

// Whether the numbers that follow are big-endian; empty when it is no WAV file.
std::optional<bool> EnterWave(LBufferedFile& file)
{
    ChunkHeader header;
    Id form;
    // The byte order isn't known yet, so the size of a chunk in front is taken as little-endian.
    // That of the WAV chunk itself isn't used.
    while (ReadChunkHeader(file, false, header) && file.Read(&form, sizeof form) == sizeof form) {
        if ((header.id == kRiff || header.id == kBigEndianRiff) && form == kWave)
            return header.id == kBigEndianRiff;
        // Something else may stand before it.
        if (Even(header.size) <= int64_t(sizeof form) || !file.Skip(Even(header.size) - sizeof form))
            return {};
    }
    return {};
}

// Leaves the file at the chunk's body.
std::optional<uint32_t> FindChunk(LBufferedFile& file, const Id& id, bool is_big_endian)
{
    ChunkHeader header;
    while (ReadChunkHeader(file, is_big_endian, header)) {
        // The size is returned as told, without the padding byte. It may be 0, and the limit below
        // doesn't apply to it.
        if (header.id == id)
            return header.size;
        if (Even(header.size) > INT32_MAX || !file.Skip(Even(header.size)))
            break;
    }
    return {};
}

// The extensible format names the real one by a GUID; the usual ones differ in their first two bytes only.
uint16_t TagInside(uint16_t tag, const uint8_t* rest, uint16_t otherwise)
{
    static constexpr uint8_t kRest[] = {0, 0, 0, 0, 0x10, 0, 0x80, 0, 0, 0xAA, 0, 0x38, 0x9B, 0x71};
    static constexpr uint16_t kKnown[] = {kWavePcm, 2, kWaveFloat, kWaveALaw, kWaveMuLaw};
    // Otherwise the tag from the header stays, so an unknown GUID remains kWaveExtensible, for
    // which the WAV reader has no codec.
    return memcmp(rest, kRest, sizeof kRest) == 0 && std::ranges::count(kKnown, tag) ? tag : otherwise;
}

} // namespace

std::optional<LWaveFormat> LFindWaveFormat(LBufferedFile& file)
{
    constexpr uint32_t kSmallest = 16, kLargest = 8192;
    constexpr int kExtensionSize = 16, kSubFormat = 24; // where they stand
    constexpr uint32_t kExtension = 22;

    const std::optional<bool> is_big_endian = EnterWave(file);
    const std::optional<uint32_t> size = is_big_endian ? FindChunk(file, kFormat, *is_big_endian) : std::nullopt;
    // With 16 bytes or more, the plain fields up to the bits per sample are all there.
    if (!size || *size < kSmallest || *size > kLargest)
        return {};
    uint8_t body[40] = {};
    // At most 40 bytes are kept, and the rest is skipped with the padding: 1 byte for a size of
    // 17, 10 for one of 50. The file then stands at the next chunk header.
    const uint32_t known = std::min<uint32_t>(*size, sizeof body);
    if (file.Read(body, known) != known || !file.Skip(Even(*size) - known))
        return {};
    const auto number = [&](int offset, int bytes) { return Number(body + offset, bytes, *is_big_endian); };
    auto tag = uint16_t(number(0, 2));
    // The GUID fills bytes 24 to 39, so a shorter chunk can't hold it, whatever its tag says.
    const bool is_extended = known == sizeof body && number(kExtensionSize, 2) >= kExtension;
    if (tag == kWaveExtensible && is_extended)
        tag = TagInside(uint16_t(number(kSubFormat, 2)), body + kSubFormat + 2, tag);
    return LWaveFormat{.tag = tag,
        .channels = uint16_t(number(2, 2)),
        .sample_rate = number(4, 4),
        .block_align = uint16_t(number(12, 2)),
        .bits_per_sample = uint16_t(number(14, 2)),
        .is_big_endian = *is_big_endian};
}

std::optional<uint32_t> LFindWaveData(LBufferedFile& file, const LWaveFormat& format)
{
    // The search starts where the file stands, so a data chunk in front of the format isn't found.
    return FindChunk(file, kData, format.is_big_endian);
}
