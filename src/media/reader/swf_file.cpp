/*
 * Splits an uncompressed Flash film into a tree of tags, reads the bodies of placement and sound
 * tags, and writes tags back without the sounds inside sprites. Reading goes through Input, which
 * runs short at the end of its bytes and remembers it, so the functions read on and ask later
 * whether all was there. Tags own copies of their bytes, but the sound data and envelopes handed
 * out are views into a tag's body, which must outlive them unchanged.
 */
#include "media/reader/swf_file.h"

#include "foundation/files/file.h"

#include <algorithm>

namespace {

// A tag's header has its code in the upper ten bits and its length in the lower six. With all six
// set the length follows in four bytes, so 62 is the longest that fits.
constexpr int kLongLength = 0x3F;

// Takes little-endian numbers from the front. What isn't there any more is 0, and seen at the end.
class Input {
public:
    explicit Input(std::string_view bytes) : m_left(bytes) {}

    std::string_view Take(size_t count)
    {
        m_is_complete = m_is_complete && count <= m_left.size();
        const std::string_view taken = m_left.substr(0, count);
        m_left.remove_prefix(taken.size());
        return taken;
    }
    uint32_t Number(int size)
    {
        // The detour through uint8_t keeps bytes from 0x80 up from spreading their sign over the
        // higher bits. The bytes 34 12 give 0x1234.
        uint32_t value = 0;
        for (int shift = 0; const char byte : Take(size_t(size)))
            value |= uint32_t(uint8_t(byte)) << (8 * shift++);
        return value;
    }
    int Byte() { return int(Number(1)); }
    int Word() { return int(Number(2)); }

    std::string_view Left() const { return m_left; }
    bool IsComplete() const { return m_is_complete; }

private:
    std::string_view m_left;
    bool m_is_complete = true;
};

void AppendNumber(std::string& bytes, uint32_t value, int size)
{
    for (int i = 0; i < size; ++i)
        bytes += char(value >> (8 * i));
}

// Goes one level down for a sprite, whose tags must finish with an End; what follows that in its
// body is dropped. The film itself is read to its last byte, whether or not an End came. On
// failure the tags read so far stay in the list.
bool ReadTags(Input& input, std::vector<SwfTag>& tags, bool is_sprite)
{
    for (int frame = 0; !input.Left().empty();) {
        SwfTag tag;
        const int header = input.Word();
        tag.code = header >> 6;
        tag.frame = frame;
        tag.isLong = (header & kLongLength) == kLongLength;
        const size_t length = tag.isLong ? input.Number(4) : size_t(header & kLongLength);
        // An Input of its own keeps a sprite's tags from running into what follows the sprite.
        Input body(input.Take(length));
        if (!input.IsComplete())
            return false;
        if (tag.code == SwfTag::DefineSprite) {
            tag.body = body.Take(4);
            if (!body.IsComplete() || is_sprite || !ReadTags(body, tag.tags, true)) // sprites hold no others
                return false;
        } else {
            tag.body = body.Left();
        }
        // Counted after the tag has got its number: the first ShowFrame has 0, what follows it 1.
        // A sprite counts anew.
        frame += tag.code == SwfTag::ShowFrame;
        const bool is_over = is_sprite && tag.code == SwfTag::End;
        tags.push_back(std::move(tag));
        if (is_over)
            return true;
    }
    return !is_sprite;
}

SwfSoundType ToSoundType(int byte)
{
    // 0x2F is MP3 (2), rate 3, 16 bits, stereo.
    return {SwfSoundFormat(byte >> 4), byte >> 2 & 3, (byte & 2) != 0, (byte & 1) != 0};
}

} // namespace

bool SwfTag::IsSound() const
{
    constexpr int kSounds[] = {DefineSound, StartSound, SoundStreamHead, SoundStreamBlock, SoundStreamHead2};
    return std::ranges::find(kSounds, code) != std::end(kSounds);
}

std::string SwfTag::ToBytes() const
{
    std::string content = body;
    for (const SwfTag& tag : tags) {
        if (!tag.IsSound())
            content += tag.ToBytes();
    }
    // What was long and has become short takes the short form, but a short one that was written long stays so.
    size_t stored = body.size();
    // The size as it was read, sounds and their headers included. A sprite of 4 bytes with a long
    // sound of 100 and an End had 4 + 106 + 2 = 112 and now has 6, so it becomes short. A tag of
    // 10 bytes that was long stays long.
    for (const SwfTag& tag : tags)
        stored += tag.IsSound() ? tag.body.size() + (tag.isLong ? 6 : 2) : tag.ToBytes().size();
    const bool needs_long = content.size() >= kLongLength || (isLong && stored < kLongLength);
    std::string bytes;
    AppendNumber(bytes, uint32_t(code << 6 | (needs_long ? kLongLength : int(content.size()))), 2);
    if (needs_long)
        AppendNumber(bytes, uint32_t(content.size()), 4);
    return bytes + content;
}

bool SwfFile::Read(const std::string& path)
{
    LFile file;
    if (!file.Open(path) || file.Size() <= 0)
        return false;
    std::string bytes(size_t(file.Size()), '\0');
    bytes.resize(file.Read(bytes.data(), bytes.size()));
    return Parse(bytes);
}

bool SwfFile::Parse(std::string_view bytes)
{
    Input input(bytes);
    if (input.Take(3) != "FWS")
        return false;
    version = input.Byte();
    input.Number(4); // its length, which we know better
    const int bits = input.Byte() >> 3;
    // Four numbers of so many bits each, of which the byte just read holds the first three bits.
    // With 15 bits, 57 are left, which take 8 bytes.
    input.Take(size_t(std::max(0, 4 * bits - 3 + 7) / 8)); // the size of the picture
    const int rate = input.Word();
    frameRate = (rate >> 8) + (rate & 0xFF) / 255.;
    frameCount = input.Word();
    tags.clear();
    return input.IsComplete() && ReadTags(input, tags, false);
}

std::optional<SwfPlacement> GetSwfPlacement(const SwfTag& tag)
{
    constexpr int kMoves = 1, kHasCharacter = 2;
    Input body(tag.body);
    SwfPlacement placement;
    switch (tag.code) {
    case SwfTag::PlaceObject:
    case SwfTag::RemoveObject:
        placement.character = body.Word();
        placement.depth = body.Word();
        break;
    case SwfTag::RemoveObject2:
        placement.depth = body.Word();
        break;
    case SwfTag::PlaceObject2:
    case SwfTag::PlaceObject3: {
        const int flags = body.Byte();
        if (tag.code == SwfTag::PlaceObject3)
            body.Byte();
        placement.depth = body.Word();
        if (flags & kHasCharacter)
            placement.character = body.Word();
        placement.isEmpty = !(flags & (kMoves | kHasCharacter));
        break;
    }
    default:
        return {};
    }
    return body.IsComplete() ? std::optional(placement) : std::nullopt;
}

std::optional<SwfSound> GetSwfSound(const SwfTag& tag)
{
    Input body(tag.body);
    const int id = body.Word();
    SwfSound sound = {id, ToSoundType(body.Byte()), 0, 0, {}};
    sound.sampleCount = body.Number(4);
    if (sound.type.format == SwfSoundFormat::Mp3)
        sound.skippedSamples = int16_t(body.Word());
    sound.data = body.Left();
    // The kind is asked only now: the numbers read from a tag of another kind are dropped here.
    return tag.code == SwfTag::DefineSound && body.IsComplete() ? std::optional(sound) : std::nullopt;
}

std::optional<SwfSoundStart> GetSwfSoundStart(const SwfTag& tag)
{
    constexpr int kBegin = 1, kEnd = 2, kLoops = 4, kEnvelope = 8, kOnlyOnce = 16, kStops = 32;
    Input body(tag.body);
    const int id = body.Word();
    const int flags = body.Byte();
    SwfSoundStart start = {id, (flags & kStops) != 0, (flags & kOnlyOnce) != 0, {}, {}, {}, {}};
    // These fields are in the body only when their flag is set, so they must be taken in this
    // order for the next one to be found.
    if (flags & kBegin)
        start.begin = body.Number(4);
    if (flags & kEnd)
        start.end = body.Number(4);
    if (flags & kLoops)
        start.loops = body.Word();
    if (flags & kEnvelope)
        start.envelope = body.Take(8 * size_t(body.Byte()));
    return tag.code == SwfTag::StartSound && body.IsComplete() ? std::optional(start) : std::nullopt;
}

std::optional<SwfSoundStream> GetSwfSoundStream(const SwfTag& tag)
{
    const bool is_head = tag.code == SwfTag::SoundStreamHead || tag.code == SwfTag::SoundStreamHead2;
    Input body(tag.body);
    const int playback = body.Byte();
    SwfSoundStream stream = {ToSoundType(playback), ToSoundType(body.Byte()), 0, 0};
    stream.samplesInBlock = body.Word();
    // A head may end before this number; the latency is 0 then. A single byte left over makes it
    // incomplete.
    if (stream.type.format == SwfSoundFormat::Mp3 && !body.Left().empty())
        stream.latency = int16_t(body.Word());
    return is_head && body.IsComplete() ? std::optional(stream) : std::nullopt;
}
