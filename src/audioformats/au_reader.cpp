/*
 * Opens AU sound, both ordinary big-endian files and the little-endian block files of Audacity.
 * LOpenAuSource reads the header once and tells the two apart by the mark behind it. That decides
 * how the header's numbers are read and which sample format SamplesOf picks. The file then goes to
 * LPcmFileSource, standing at the first sample.
 */
#include "audioformats/au_reader.h"

#include "foundation/big_endian.h"
#include "foundation/little_endian.h"
#include "sound/pcm_file_source.h"

#include <cstring>

// The same number differs by kind: 3 is Int16 in a block file and Int16BE in others. An encoding
// that isn't listed gives no format.
static std::optional<LPcmFormat> SamplesOf(uint32_t encoding, bool is_block)
{
    if (is_block) {
        switch (encoding) {
        case 3:
            return LPcmFormat::Int16;
        case 4:
            return LPcmFormat::Int24;
        case 6:
            return LPcmFormat::Float32;
        }
        return {};
    }
    switch (encoding) {
    case 1:
        return LPcmFormat::MuLaw;
    case 2:
        return LPcmFormat::Int8;
    case 3:
        return LPcmFormat::Int16BE;
    case 27:
        return LPcmFormat::ALaw;
    }
    return {};
}

static bool HasAuMark(const void* bytes)
{
    return memcmp(bytes, ".snd", 4) == 0 || memcmp(bytes, "dns.", 4) == 0;
}

bool LIsAuFile(const std::string& path)
{
    char mark[4];
    return LOpenToRead(path).Read(mark, sizeof mark) == sizeof mark && HasAuMark(mark);
}

LSoundSource LOpenAuSource(const std::string& path)
{
    constexpr std::string_view kBlockMark = "AudacityBlockFile112"; // these have the numbers of the computer
    constexpr size_t kHeader = 24;
    constexpr uint32_t kToTheEnd = 0xFFFFFFFF;

    LFile file = LOpenToRead(path);
    if (!file.IsOpen())
        return LSoundSource(kSoundUnreadable);
    // Zeroed, so that a file of less than 44 bytes can still be compared with the block mark and
    // just doesn't match.
    uint8_t header[kHeader + kBlockMark.size()] = {};
    if (file.Read(header, sizeof header) < kHeader || !HasAuMark(header))
        return LSoundSource(kSoundCorrupt);
    const bool is_block = memcmp(header + kHeader, kBlockMark.data(), kBlockMark.size()) == 0;
    // Counts in words of 4 bytes, with the file's mark as number 0.
    const auto number = [&](int index) {
        return is_block ? ReadLittle32(header + 4 * index) : ReadBig32(header + 4 * index);
    };
    const uint32_t start = number(1), size = number(2), encoding = number(3), rate = number(4), channels = number(5);
    // A start right at the end of the file is accepted and leaves no sound.
    if (start < kHeader || start > file.Size())
        return LSoundSource(kSoundCorrupt);
    const std::optional<LPcmFormat> samples = SamplesOf(encoding, is_block);
    if (!samples)
        return LSoundSource(kSoundNoCodec);
    file.Seek(start);
    return LSoundSource(std::make_shared<LPcmFileSource>(std::move(file), int32_t(rate), uint8_t(channels), *samples,
        size == kToTheEnd ? std::nullopt : std::optional<int64_t>(size)));
}
