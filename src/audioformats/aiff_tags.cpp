/*
 * Collects tags from three places in an AIFF file: an ID3 chunk, the format's own text chunks and
 * its markers. LReadAiffTags opens the file once and runs the readers over it in that order, all
 * filling the same LAudioTags. The chunk texts and marker names pass through Text, which makes
 * them UTF-8 where it can and limits their length.
 */
#include "audioformats/aiff_tags.h"

#include "audioformats/aiff_chunks.h"
#include "audioformats/id3_tags.h"
#include "foundation/big_endian.h"
#include "foundation/texts/encodings.h"

#include <algorithm>
#include <optional>

namespace {

// The text ends at its first zero byte. What isn't valid UTF-8 is taken as Mac Roman, code page
// 10000; if the conversion fails, the bytes stay as they are.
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
        if (const std::optional<LAiffChunk> chunk = LFindAiffChunk(file, id)) {
            const std::string text = Text(LReadAiffBytes(file, chunk->start, std::min(chunk->size, kMost)));
            if (!text.empty())
                tags.Set(key, text);
            // An empty chunk counts as found, though it sets no tag.
            is_found = true;
        }
    }
    return is_found;
}

bool ReadMarkers(LAudioTags& tags, LFile& file)
{
    tags.SetMarkerPosType(1);
    const std::optional<LAiffFormat> format = LReadAiffFormat(file);
    if (!format)
        return false;
    tags.SetMarkerSampleRate(format->sample_rate);
    const std::optional<LAiffChunk> chunk = LFindAiffChunk(file, "MARK");
    if (!chunk)
        return false;

    const std::string bytes = LReadAiffBytes(file, chunk->start, chunk->size);
    std::string_view rest = bytes;
    if (rest.size() < 2)
        return true;
    uint32_t left = ReadBig16(rest.data());
    // A marker has an id of 2 bytes, a position of 4, a length byte and the name. The count is
    // only what the file claims: when the bytes run out first, the markers read so far are kept.
    for (rest.remove_prefix(2); left > 0 && rest.size() >= 7; left--) {
        const size_t name_size = uint8_t(rest[6]);
        if (7 + name_size > rest.size())
            break;
        const int64_t position = ReadBig32(rest.data() + 2);
        tags.AddMarker({.id = ReadBig16(rest.data()),
            .name = Text(std::string(rest.substr(7, name_size))),
            .position = position,
            .end = position,
            .position_type = 1,
            .sample_rate = format->sample_rate});
        // Length byte and name together fill an even number of bytes. A name of 4 is padded, 12
        // bytes in all; a name of 3 isn't, which makes 10. The last padding may be missing, hence
        // the limit below.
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
    const std::optional<LAiffChunk> id3 = LFindAiffChunk(file, "ID3 ");
    const bool has_id3 = id3 && LReadId3v2(tags, file, id3->start);
    const bool has_texts = ReadTexts(tags, file);
    // ReadMarkers stands first because || would skip it once something else was found.
    return ReadMarkers(tags, file) || has_texts || has_id3;
}
