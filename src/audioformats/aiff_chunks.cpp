/*
 * Walks through the chunks of an AIFF or AIFC file and reads the sound's format from them.
 * LReadAiffBytes does the reading and returns less where the file ends early, which its callers
 * detect by the length. LFindAiffChunk goes from header to header with it, and LReadAiffFormat
 * uses both to take the "COMM" chunk apart.
 */
#include "audioformats/aiff_chunks.h"

#include "foundation/big_endian.h"

#include <algorithm>
#include <cmath>

std::string LReadAiffBytes(LFile& file, int64_t offset, int64_t size)
{
    // Limited to what the file holds, so a huge size in a damaged chunk doesn't allocate as much.
    std::string bytes(std::clamp<int64_t>(size, 0, std::max<int64_t>(file.Size() - offset, 0)), '\0');
    bytes.resize(file.Seek(offset) ? file.Read(bytes.data(), bytes.size()) : 0);
    return bytes;
}

// The size of a matching chunk isn't checked: it may be zero or reach past the end of the file.
// Each turn goes on by at least 8 bytes, so the search ends with the file.
std::optional<LAiffChunk> LFindAiffChunk(LFile& file, std::string_view id, int64_t offset)
{
    constexpr uint32_t kLargest = 0x7FFFFFFF;
    for (;;) {
        const std::string header = LReadAiffBytes(file, offset, 8);
        if (header.size() < 8)
            return {};
        const LAiffChunk chunk{offset + 8, ReadBig32(header.data() + 4)};
        if (header.starts_with(id))
            return chunk;
        if (chunk.size > kLargest || header[0] == '\0') // the zeros of a file that was never copied whole
            return {};
        offset = chunk.End();
    }
}

// A number of 80 bits, as processors of that time had them.
static uint32_t SampleRate(const char* bytes)
{
    // 44100 has the exponent 16398 and the upper mantissa 0xAC440000; 16398 - 16414 = -16, and
    // 0xAC440000 divided by 65536 is 44100.
    constexpr int kBias = 16383 + 31;
    const double rate = std::ldexp(ReadBig32(bytes + 2), int(ReadBig16(bytes) & 0x7FFF) - kBias);
    return rate < 1e9 ? uint32_t(std::lround(rate)) : 0;
}

std::optional<LAiffFormat> LReadAiffFormat(LFile& file)
{
    constexpr uint32_t kSmallest = 18, kLargestCompressed = 282;
    const std::string form = LReadAiffBytes(file, 0, LAiffChunk::kFirst);
    const bool is_compressed = form.ends_with("AIFC");
    if (!form.starts_with("FORM") || !(is_compressed || form.ends_with("AIFF")))
        return {};
    const std::optional<LAiffChunk> chunk = LFindAiffChunk(file, "COMM");
    if (!chunk || (is_compressed && chunk->size > kLargestCompressed))
        return {};
    const std::string common = LReadAiffBytes(file, chunk->start, std::min(chunk->size, kLargestCompressed));
    if (common.size() < kSmallest)
        return {};
    LAiffFormat format{.channels = uint16_t(ReadBig16(common.data())),
        .bits_per_sample = uint16_t(ReadBig16(common.data() + 6)),
        .sample_rate = SampleRate(common.data() + 8),
        .end = chunk->End()};
    if (is_compressed)
        format.compression = common.substr(kSmallest, 4);
    return format;
}
