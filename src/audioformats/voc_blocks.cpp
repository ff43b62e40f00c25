/*
 * Turns the chain of typed blocks in a VOC file into a flat list of sounds and silences with one
 * rate, codec and channel count. After the mark is checked, the walk goes from header to header;
 * blocks that tell a format or a repeat leave state behind for those that follow. The result has
 * to come in with its defaults, since a rate of 0 means that none was told yet, and one channel is
 * assumed until a block says otherwise. After an error it may be partly filled.
 */
#include "audioformats/voc_blocks.h"

#include "foundation/little_endian.h"
#include "sound/sound_source.h"

#include <algorithm>
#include <cstring>
#include <utility>

namespace {

class Walk {
public:
    explicit Walk(LFile& file, LVocBlocks& out) : m_file(file), m_size(file.Size()), m_out(out) {}

    int Run(int64_t offset);

private:
    // Types 4 and 5 have no name here; like other unknown ones, they are stepped over by their
    // size.
    enum Type { kEnd, kSound, kContinuation, kSilence, kRepeat = 6, kRepeatEnd, kExtended, kNewSound };

    bool Enter(int type, int64_t offset, int64_t size);
    bool ReadHeader(uint8_t* out, int64_t offset, int64_t size, size_t header_size);
    void SetRate(int64_t rate);
    bool SetFormat(int codec, int channels);
    void AddSound(int64_t offset, int64_t size, bool is_continued);
    int64_t FramesIn(int64_t byte_count, bool is_continued) const;

    LFile& m_file;
    const int64_t m_size;
    LVocBlocks& m_out;
    int64_t m_plays = 1;
    bool m_is_extended = false; // the next sound has its format from the block before
    bool m_has_format = false;
};

int Walk::Run(int64_t offset)
{
    constexpr size_t kMostBlocks = 49;
    for (;;) {
        uint8_t header[4] = {};
        // An end block needs no size, so a short read is accepted: what wasn't read of the header
        // stays 0.
        if (!m_file.Seek(offset) || m_file.Read(header, sizeof header) == 0 || header[0] == kEnd)
            break;
        const int64_t size = ReadLittle24(header + 1);
        if (size == 0 && header[0] != kRepeatEnd)
            break;
        offset += sizeof header;
        if (!Enter(header[0], offset, size))
            return kSoundCorrupt;
        // Only sounds and silences count, and 49 of them still pass.
        if (m_out.blocks.size() > kMostBlocks)
            return kSoundTooManyBlocks;
        offset += size;
    }
    if (m_out.blocks.empty())
        return kSoundCorrupt;
    constexpr LVocCodec kKnown[] = {LVocCodec::UInt8, LVocCodec::Adpcm4, LVocCodec::Adpcm26, LVocCodec::Adpcm2,
        LVocCodec::Int16, LVocCodec::ALaw, LVocCodec::MuLaw, LVocCodec::Adpcm16};
    // The walk lets every codec number through, so that an unknown one is reported as such and not
    // as damage.
    return std::ranges::count(kKnown, m_out.codec) ? kSoundHealthy : kSoundNoCodec;
}

// False when the block can't be.
bool Walk::Enter(int type, int64_t offset, int64_t size)
{
    constexpr uint32_t kEndless = 0xFFFF; // one playing has to do
    uint8_t header[12];
    switch (type) {
    case kSound:
        if (!ReadHeader(header, offset, size, 2))
            return false;
        // The byte is at most 255, so the divisor is at least 1. A value of 165 gives 1000000 / 91
        // = 10989.
        SetRate(1000000 / (256 - header[0]));
        // An extended block has already set the format, so the codec byte of the one sound after
        // it is ignored.
        if (!std::exchange(m_is_extended, false) && !SetFormat(header[1], m_out.channels))
            return false;
        AddSound(offset + 2, size - 2, false);
        return true;
    case kContinuation:
        AddSound(offset, size, true);
        return true;
    case kSilence:
        if (!ReadHeader(header, offset, size, 3))
            return false;
        SetRate(1000000 / (256 - header[2]));
        m_out.blocks.push_back({.frames = ReadLittle16(header) + 1, .plays = m_plays, .is_silent = true});
        return true;
    case kRepeat:
        if (!ReadHeader(header, offset, size, 2))
            return false;
        // The file stores how often to play again: 2 makes 3 plays, for the blocks up to the end
        // of the repeat.
        m_plays = ReadLittle16(header) == kEndless ? 1 : ReadLittle16(header) + 1;
        return true;
    case kRepeatEnd:
        m_plays = 1;
        return true;
    case kExtended:
        if (!ReadHeader(header, offset, size, 4) || !SetFormat(header[2], header[3] + 1))
            return false;
        // SetFormat has to come first, as the channel count is part of the divisor. Two channels
        // and a value of 59731 give 256000000 / (2 * 5805) = 22049.
        SetRate(256000000 / (int64_t(m_out.channels) * (65536 - ReadLittle16(header))));
        m_is_extended = true;
        return true;
    case kNewSound:
        if (!ReadHeader(header, offset, size, 12) || !SetFormat(int(ReadLittle16(header + 6)), header[5]))
            return false;
        SetRate(std::min<uint32_t>(ReadLittle32(header), INT32_MAX));
        AddSound(offset + 12, size - 12, false);
        return true;
    default:
        return true;
    }
}

bool Walk::ReadHeader(uint8_t* out, int64_t offset, int64_t size, size_t header_size)
{
    // The size check also keeps the sizes from which callers subtract their header from falling
    // below 0.
    return size >= int64_t(header_size) && m_file.Seek(offset) && m_file.Read(out, header_size) == header_size;
}

// The first block that tells it counts for all.
void Walk::SetRate(int64_t rate)
{
    if (m_out.sample_rate == 0)
        m_out.sample_rate = int32_t(rate);
}

// All sound has to be of one kind.
bool Walk::SetFormat(int codec, int channels)
{
    const bool is_other = codec != int(m_out.codec) || channels != m_out.channels;
    if (channels < 1 || channels > 255 || (m_has_format && is_other))
        return false;
    m_out.codec = LVocCodec(codec);
    m_out.channels = channels;
    m_has_format = true;
    return true;
}

void Walk::AddSound(int64_t offset, int64_t size, bool is_continued)
{
    const int64_t there = std::clamp<int64_t>(m_size - offset, 0, size); // less in a file that has been cut
    const int64_t frames = FramesIn(there, is_continued);
    // If a block of plain mono bytes states 1000 and the file has 400 left, 400 frames are listed
    // and 600 are missing. A block with nothing left isn't listed, but still counts here.
    m_out.missing_frames += FramesIn(size, is_continued) - frames;
    if (frames > 0)
        m_out.blocks.push_back({offset, there, frames, m_plays, false, is_continued});
}

int64_t Walk::FramesIn(int64_t byte_count, bool is_continued) const
{
    const int64_t bytes = byte_count / m_out.channels;
    const int codes = m_out.codec == LVocCodec::Adpcm4 ? 2 : m_out.codec == LVocCodec::Adpcm26 ? 3 : 4;
    switch (m_out.codec) {
    case LVocCodec::Adpcm4:
    case LVocCodec::Adpcm26:
    case LVocCodec::Adpcm2: // the first byte is a plain sample
        // For Adpcm4 in mono, 100 bytes make 2 * 99 + 1 = 199 frames, or 200 when continued, as no
        // plain sample stands in front then.
        return is_continued || bytes == 0 ? codes * bytes : codes * (bytes - 1) + 1;
    case LVocCodec::Int16:
        return byte_count / 2 / m_out.channels;
    case LVocCodec::Adpcm16:
        return byte_count * 2 / m_out.channels;
    default:
        return bytes;
    }
}

} // namespace

int LReadVocBlocks(LFile& file, LVocBlocks& out)
{
    constexpr char kMark[] = "Creative Voice File", kOtherMark[] = "_VOC_File";
    constexpr size_t kHeader = 26;
    char header[kHeader];
    if (file.Read(header, kHeader) < kHeader)
        return kSoundCorrupt;
    if (memcmp(header + 6, kOtherMark, sizeof kOtherMark - 1) == 0) // of a dictation machine
        return kSoundNoCodec;
    if (memcmp(header, kMark, sizeof kMark - 1) != 0)
        return kSoundCorrupt;
    return Walk(file, out).Run(kHeader);
}
