#include "audioformats/wave_reader.h"

#include "audioformats/adpcm_sources.h"
#include "audioformats/gsm_source.h"
#include "audioformats/mp3_source.h"
#include "audioformats/wave_format_names.h"
#include "audioformats/wave_header.h"
#include "sound/pcm_file_source.h"

#include <algorithm>
#include <cerrno>
#include <chrono>
#include <cstring>
#include <sys/file.h>
#include <sys/stat.h>
#include <unistd.h>

namespace {

// Somebody holds a lock on the file, or it has changed just now.
bool IsBeingWritten(const LFile& file)
{
    using namespace std::chrono;
    constexpr auto kJustNow = 2s;

    if (flock(file.Descriptor(), LOCK_EX | LOCK_NB) == 0)
        flock(file.Descriptor(), LOCK_UN);
    else if (errno == EWOULDBLOCK)
        return true;
    struct stat facts;
    if (fstat(file.Descriptor(), &facts) != 0)
        return false;
    const auto changed = seconds(facts.st_mtim.tv_sec) + nanoseconds(facts.st_mtim.tv_nsec);
    return abs(system_clock::now().time_since_epoch() - changed) < kJustNow;
}

// The samples of a WAV file. Above 4 GB they go on in further "data" chunks, one behind the other.
class LWaveFileSource : public LPcmFileSource {
public:
    LWaveFileSource(LFile file, const LWaveFormat& format, LPcmFormat samples)
        : LPcmFileSource(std::move(file), format.sample_rate, format.channels, samples)
    {
        FindPieces();
        IsPending();
    }

    // Once nobody writes to the file any more, its length is settled: whatever is missing later could not be read.
    bool IsPending() const override
    {
        if (m_is_open_ended && !IsBeingWritten(m_file)) {
            FindPieces();
            m_is_open_ended = false;
        }
        return m_is_open_ended;
    }

protected:
    size_t ReadData(int64_t offset, void* out, size_t byte_count) override
    {
        size_t done = 0;
        for (const Piece& piece : m_pieces) {
            if (offset >= piece.size) {
                offset -= piece.size;
                continue;
            }
            const size_t wanted = std::min<int64_t>(byte_count - done, piece.size - offset);
            const size_t count =
                m_file.Seek(piece.start + offset) ? m_file.Read(static_cast<char*>(out) + done, wanted) : 0;
            done += count;
            if (count < wanted || done == byte_count)
                break;
            offset = 0;
        }
        return done;
    }

    int64_t DataSize() const override
    {
        if (m_is_open_ended)
            FindPieces(); // its writer may have told the sizes by now
        int64_t size = 0;
        for (const Piece& piece : m_pieces)
            size += piece.size;
        return size;
    }

private:
    struct Piece {
        int64_t start;
        int64_t size;
    };

    std::optional<uint32_t> SizeOfDataChunk(int64_t offset) const
    {
        char header[8];
        uint32_t size;
        if (pread(m_file.Descriptor(), header, sizeof header, offset) != sizeof header || memcmp(header, "data", 4))
            return {};
        memcpy(&size, header + 4, sizeof size);
        return size;
    }

    void FindPieces() const
    {
        constexpr size_t kMostPieces = 1000; // of 4 GB each; more than that is damage
        const int64_t file_size = m_file.Size();

        std::vector<Piece> pieces;
        int64_t next = m_data_start - 8;
        std::optional<uint32_t> size;
        while (pieces.size() < kMostPieces && (size = SizeOfDataChunk(next))) {
            pieces.push_back({next + 8, *size});
            next += 8 + int64_t(*size);
        }
        if (pieces.empty()) // the file can't be read any more: Read will tell
            return;
        m_pieces = std::move(pieces);

        // The sound is what is there. A file that has been cut, or is still being copied, states more. So does a writer
        // that can't go back, or hasn't yet: it leaves one of the largest sizes behind, and 0 in further chunks.
        constexpr int64_t kUnknown = 0xFFFFFF01;
        Piece& last = m_pieces.back();
        const int64_t there = std::max<int64_t>(file_size - last.start, 0);
        last.size = LFindWholeSize(last.size, there);
        if (constexpr int64_t kTitles = 1 << 24;
            last.size > 0 && !LIsToldSize(last.size) && there - last.size > kTitles)
            last.size = there; // "sox" tells a pipe 2 GB, however much follows
        m_is_open_ended = last.size > there || (m_pieces.size() > 1 ? last.size == 0 : last.size >= kUnknown);
        if (m_is_open_ended)
            last.size = there;
    }

    mutable std::vector<Piece> m_pieces;
    mutable bool m_is_open_ended = false;
};

LPcmFormat WholeNumbers(const LWaveFormat& format)
{
    constexpr LPcmFormat kFormats[] = {LPcmFormat::UInt8, LPcmFormat::Int16, LPcmFormat::Int24, LPcmFormat::Int32};
    const int bytes = std::clamp((format.bits_per_sample + 7) / 8, 1, 4);
    // 24 bits may stand in the upper bytes of 32.
    if (bytes == 3 && format.block_align == 4 * format.channels)
        return LPcmFormat::Int32;
    return kFormats[bytes - 1];
}

std::optional<LPcmFormat> FloatingPoint(const LWaveFormat& format)
{
    if (format.bits_per_sample == 32)
        return LPcmFormat::Float32;
    if (format.bits_per_sample == 64)
        return LPcmFormat::Float64;
    return {};
}

// Empty when the samples are packed.
std::optional<LPcmFormat> SamplesOf(const LWaveFormat& format)
{
    switch (format.tag) {
    case kWavePcm:
        return WholeNumbers(format);
    case kWaveFloat:
        return FloatingPoint(format);
    case kWaveALaw:
        return LPcmFormat::ALaw;
    case kWaveMuLaw:
        return LPcmFormat::MuLaw;
    default:
        return {};
    }
}

bool IsPossible(const LWaveFormat& format)
{
    constexpr uint32_t kHighestRate = 196000;
    return format.channels >= 1 && format.channels <= 255 && format.sample_rate >= 1 &&
           format.sample_rate <= kHighestRate;
}

LPcmFormat BigEndian(LPcmFormat format)
{
    switch (format) {
    case LPcmFormat::Int16:
        return LPcmFormat::Int16BE;
    case LPcmFormat::Int24:
        return LPcmFormat::Int24BE;
    case LPcmFormat::Int32:
        return LPcmFormat::Int32BE;
    case LPcmFormat::Float32:
        return LPcmFormat::Float32BE;
    case LPcmFormat::Float64:
        return LPcmFormat::Float64BE;
    default:
        return format; // a byte is the same from both sides
    }
}

// From where the file stands, with what its header tells of their size.
LSoundSource OpenSamples(LFile file, const LWaveFormat& format, int64_t told_size)
{
    if (format.tag == kWaveTrueSpeech || format.tag == kWaveG726)
        return LSoundSource(kSoundBadCompression);
    if (format.tag == kWaveMp3)
        return LSoundSource(std::make_shared<LMP3FileSource>(std::move(file), true));
    const auto rate = int32_t(format.sample_rate);
    const int64_t there = std::max<int64_t>(file.Size() - file.Tell(), 0);
    const int64_t size = LIsToldSize(told_size) ? std::min(told_size, there) : there;
    if (format.tag == kWaveGsm)
        return LMakeWavGsmSource(std::move(file), size, rate);
    if (format.tag == kWaveImaAdpcm) {
        return format.channels == 1 ? LOpenImaAdpcmWave(std::move(file), size, rate, format.block_align)
                                    : LSoundSource(kSoundBadCompression);
    }
    const std::optional<LPcmFormat> samples = SamplesOf(format);
    if (!samples)
        return LSoundSource(kSoundNoCodec);
    if (format.is_big_endian)
        return LSoundSource(std::make_shared<LPcmFileSource>(
            std::move(file), rate, uint8_t(format.channels), BigEndian(*samples), size));
    return LSoundSource(std::make_shared<LWaveFileSource>(std::move(file), format, *samples));
}

// The header is read in small pieces, the samples in large ones: both from the same file.
bool OpenToRead(const std::string& path, LFile& file, LBufferedFile& header)
{
    file = LOpenToRead(path);
    if (!file.IsOpen())
        return false;
    header.Attach(fcntl(file.Descriptor(), F_DUPFD_CLOEXEC, 0));
    return true;
}

} // namespace

LSoundSource LOpenWaveFile(const std::string& path)
{
    LFile file;
    LBufferedFile header;
    if (!OpenToRead(path, file, header))
        return LSoundSource(kSoundUnreadable);
    const std::optional<LWaveFormat> format = LFindWaveFormat(header);
    const std::optional<uint32_t> size = format ? LFindWaveData(header, *format) : std::nullopt;
    if (!size || !IsPossible(*format))
        return LSoundSource(kSoundCorrupt);
    file.Seek(header.Tell());
    const int64_t there = file.Size() - file.Tell();
    LSoundSource source = OpenSamples(std::move(file), *format, *size);
    if (source->GetError() == kSoundHealthy && LIsToldSize(*size) && there > 0)
        source->SetMissing(LSoundTime(double(source->GetLength()) * double(*size - there) / double(there)));
    return source;
}

std::string LWaveFormatName(const std::string& path)
{
    LFile file;
    LBufferedFile header;
    const std::optional<LWaveFormat> format = OpenToRead(path, file, header) ? LFindWaveFormat(header) : std::nullopt;
    const bool is_usable = format && format->tag != 0 && format->channels != 0 && format->sample_rate != 0;
    return LNameOfWaveTag(is_usable ? format->tag : 0);
}
