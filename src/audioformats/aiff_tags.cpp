#include "audioformats/aiff_tags.h"

#include "audioformats/id3_tags.h"
#include "foundation/texts/encodings.h"

#include <algorithm>
#include <cmath>
#include <optional>

namespace {

struct Chunk {
    int64_t start; // of what is in it
    uint32_t size;
};

uint32_t BigEndian(std::string_view bytes, size_t offset, size_t size)
{
    uint32_t number = 0;
    for (const char byte : bytes.substr(std::min(offset, bytes.size()), size))
        number = number << 8 | uint8_t(byte);
    return number;
}

std::string ReadBytes(LFile& file, int64_t offset, int64_t size)
{
    std::string bytes(std::clamp<int64_t>(size, 0, std::max<int64_t>(file.Size() - offset, 0)), '\0');
    bytes.resize(file.Seek(offset) ? file.Read(bytes.data(), bytes.size()) : 0);
    return bytes;
}

std::optional<Chunk> FindChunk(LFile& file, std::string_view id)
{
    constexpr uint32_t kLargest = 0x7FFFFFFF;
    for (int64_t offset = 12;;) {
        const std::string header = ReadBytes(file, offset, 8);
        if (header.size() < 8)
            return {};
        const uint32_t size = BigEndian(header, 4, 4);
        if (header.starts_with(id))
            return Chunk{offset + 8, size};
        if (size > kLargest)
            return {};
        offset += 8 + int64_t(size) + size % 2;
    }
}

// A number of 80 bits, as processors of that time had them.
uint32_t SampleRate(std::string_view common)
{
    constexpr int kBias = 16383 + 31;
    const double rate = std::ldexp(BigEndian(common, 10, 4), int(BigEndian(common, 8, 2) & 0x7FFF) - kBias);
    return rate < 1e9 ? uint32_t(std::lround(rate)) : 0;
}

std::string Text(std::string text)
{
    constexpr size_t kLongest = 259;
    constexpr int kMacintosh = 10000;
    text.resize(std::min(text.find('\0'), text.size()));
    if (std::string converted; !LIsValidUTF8(text) && LCodePageToUTF8(kMacintosh, text, converted))
        text = converted;
    return std::string(LCutUTF8(text, kLongest));
}

bool ReadTexts(LAudioTags& tags, LFile& file)
{
    constexpr std::pair<const char*, const char*> kKeys[] = {
        {"NAME", "TITLE"}, {"AUTH", "ARTIST"}, {"(c) ", "COPYRIGHT"}, {"ANNO", "COMMENT"}};
    constexpr uint32_t kMost = 1024;
    bool is_found = false;
    for (const auto& [id, key] : kKeys) {
        if (const std::optional<Chunk> chunk = FindChunk(file, id)) {
            tags.Set(key, Text(ReadBytes(file, chunk->start, std::min(chunk->size, kMost))));
            is_found = true;
        }
    }
    return is_found;
}

bool ReadMarkers(LAudioTags& tags, LFile& file)
{
    tags.SetMarkerPosType(1);
    const std::optional<Chunk> common = FindChunk(file, "COMM");
    if (!common)
        return false;
    const uint32_t rate = SampleRate(ReadBytes(file, common->start, 18));
    tags.SetMarkerSampleRate(rate);
    const std::optional<Chunk> chunk = FindChunk(file, "MARK");
    if (!chunk)
        return false;

    const std::string bytes = ReadBytes(file, chunk->start, chunk->size);
    std::string_view rest = bytes;
    rest.remove_prefix(std::min<size_t>(2, rest.size()));
    for (uint32_t left = BigEndian(bytes, 0, 2); left > 0 && rest.size() >= 7; left--) {
        const size_t name_size = uint8_t(rest[6]);
        if (7 + name_size > rest.size())
            break;
        const auto position = int64_t(BigEndian(rest, 2, 4));
        tags.AddMarker({.id = BigEndian(rest, 0, 2),
            .name = Text(std::string(rest.substr(7, name_size))),
            .position = position,
            .end = position,
            .position_type = 1,
            .sample_rate = rate});
        const size_t size = 7 + name_size + (name_size % 2 == 0 ? 1 : 0);
        rest.remove_prefix(std::min(size, rest.size()));
    }
    return true;
}

} // namespace

bool LReadAiffTags(LAudioTags& tags, const std::string& path)
{
    LFile file = LOpenToRead(path);
    if (!file.IsOpen())
        return false;
    const std::optional<Chunk> id3 = FindChunk(file, "ID3 ");
    const bool has_id3 = id3 && LReadId3v2(tags, file, id3->start);
    const bool has_texts = ReadTexts(tags, file);
    return ReadMarkers(tags, file) || has_texts || has_id3;
}
