#include "audioformats/shorten_file.h"

#include "audioformats/bit_reader.h"
#include "foundation/files/file.h"
#include "foundation/little_endian.h"
#include "sound/ext_audio_file_source.h"
#include "sound/pcm_file_source.h"

#include <algorithm>

namespace {

constexpr int kMostBytes = 1 << 12; // of the beginning, where all that is asked for stands

// The low bits of a number stand behind a row of zeros and a one, which tell the rest.
int64_t TakeNumber(LBitReader& bits, int low_bits)
{
    int64_t rest = 0;
    while (bits.Position() < 8 * kMostBytes && bits.Read(1) == 0)
        rest++;
    return rest << low_bits | bits.Read(low_bits);
}

// One that tells how many low bits it has.
int64_t TakeLongNumber(LBitReader& bits)
{
    constexpr int64_t kMost = 24;
    return TakeNumber(bits, int(std::min(TakeNumber(bits, 2), kMost)));
}

// The header of the WAV file that was packed.
std::string ReadWaveHeader(const std::string& path)
{
    constexpr int kMark = 5, kSettings = 6, kBytes = 9, kMostHeader = 256;
    uint8_t bytes[kMostBytes + LBitReader::kReadAhead] = {};
    LOpenToRead(path).Read(bytes, kMostBytes);
    LBitReader bits(bytes + kMark);
    for (int i = 0; i < kSettings; i++)
        TakeLongNumber(bits);
    if (TakeNumber(bits, 2) != kBytes)
        return {};
    const int64_t size = std::min<int64_t>(TakeNumber(bits, 5), kMostHeader);
    std::string header;
    while (int64_t(header.size()) < size && bits.Position() < 8 * kMostBytes)
        header += char(TakeNumber(bits, 8));
    return header;
}

// In frames; 0 when it isn't told.
LSoundTime FindToldLength(const std::string& path)
{
    constexpr size_t kFrameSize = 20, kSize = 4; // behind the marks
    const std::string header = ReadWaveHeader(path);
    const size_t format = header.find("fmt "), data = header.find("data");
    if (data == header.npos || data + 8 > header.size() || format > data || data - format < kFrameSize + 2)
        return 0;
    const auto* const in = reinterpret_cast<const uint8_t*>(header.data());
    const int64_t size = ReadLittle32(in + data + kSize), frame_size = ReadLittle16(in + format + kFrameSize);
    return LIsToldSize(size) && frame_size > 0 ? size / frame_size : 0;
}

} // namespace

LSoundSource LOpenShortenFile(const std::string& path, LTaskProgress& progress)
{
    const LSoundSource source = LOpenExtAudioFileSource(path, progress);
    if (source->GetError() == kSoundHealthy) // FFmpeg takes whatever is there for the whole
        source->SetMissing(std::max(source->GetMissing(), FindToldLength(path) - source->GetLength()));
    return source;
}
