/*
 * Turns float samples into whole numbers and writes them as a WAV file, block by block. The
 * constructor leaves room for the header, Write appends sound, Truncate can take some back, and
 * Finish goes back to fill in the sizes before the new file gets its name. m_frames_written is
 * what all places and sizes are computed from, so it has to agree with the bytes in the file
 * between calls.
 */
#include "audioformats/wave_writer.h"

#include "foundation/files/file.h"
#include "platform/base/files.h"
#include "sound/pcm_samples.h"

#include <algorithm>
#include <cmath>
#include <cstring>
#include <unistd.h>
#include <vector>

namespace {

constexpr int64_t kBlock = 8192;
// The 36 bytes of the struct in WriteSizes, 2 for the size of the extension and 8 for the header
// of the first data chunk.
constexpr int64_t kHeaderSize = 46;

// Sizes have 32 bits, so long sounds go on in further chunks, each with a header of its own.
constexpr int64_t kFirstChunk = 0xFFFFFFD8;
constexpr int64_t kFurtherChunk = 0xFFFFFFF0;
constexpr int64_t kChunkHeaderSize = 8;

// The end of the file when it holds so many bytes of sound.
int64_t FileSizeFor(int64_t data_size)
{
    // A further chunk counts as soon as it has one byte, hence the rounding up. With exactly
    // kFirstChunk bytes the end is 46 + kFirstChunk; one byte more adds 9, of which 8 are the next
    // chunk header.
    const int64_t behind_first = std::max<int64_t>(data_size - kFirstChunk, 0);
    const int64_t further_chunks = (behind_first + kFurtherChunk - 1) / kFurtherChunk;
    return kHeaderSize + data_size + further_chunks * kChunkHeaderSize;
}

double Limited(double number, double lowest, double highest)
{
    // With the limit as first argument of max, a NaN fails the comparison and becomes the lowest
    // value. Numbers out of range have to be caught before the conversion to an integer, which is
    // undefined for them.
    return std::min(std::max(lowest, number), highest);
}

void ConvertTo8(const float* in, size_t count, uint8_t* out)
{
    // Samples of 8 bits have no sign and their silence is 128: -1 becomes 1, and 1 becomes 255.
    for (size_t i = 0; i < count; i++)
        out[i] = uint8_t(Limited(in[i] * 127 + 128, 0, 255));
}

void ConvertTo24(const float* in, size_t count, uint8_t* out)
{
    constexpr int kScale = 1 << 23;
    for (size_t i = 0; i < count; i++, out += 3) {
        // 1.0 would give 8388608, one more than 24 bits can hold, and is cut to 8388607. The copy
        // takes the lower three bytes, which come first on a little-endian machine.
        const int32_t number = std::lround(Limited(double(in[i]) * kScale, -kScale, kScale - 1));
        memcpy(out, &number, 3);
    }
}

void ConvertTo32(const float* in, size_t count, uint8_t* out)
{
    for (size_t i = 0; i < count; i++, out += 4) {
        // Computed as double, because a float can't hold INT32_MAX exactly and would round it up
        // beyond the range.
        const int32_t number = std::lround(Limited(double(in[i]) * INT32_MAX, INT32_MIN, INT32_MAX));
        memcpy(out, &number, 4);
    }
}

void Convert(const float* in, size_t count, int bytes_per_sample, uint8_t* out)
{
    switch (bytes_per_sample) {
    case 1:
        return ConvertTo8(in, count, out);
    case 2:
        return LConvertFloatToInt16(reinterpret_cast<int16_t*>(out), in, count);
    case 3:
        return ConvertTo24(in, count, out);
    default:
        return ConvertTo32(in, count, out);
    }
}

class LWaveFileWriter : public LSoundWriter {
public:
    LWaveFileWriter(const std::string& path, int32_t sample_rate, uint8_t channels, int bytes_per_sample)
        : LSoundWriter(sample_rate, channels)
        , m_bytes_per_sample(bytes_per_sample)
        , m_frame_size(GetChannels() * bytes_per_sample)
        , m_bytes(kBlock * m_frame_size)
        , m_place(platform::replacementOf(path))
    {
        Check(bool(m_place));
        // m_file closes a descriptor of its own, so m_place keeps the one it needs for finish().
        m_file.Attach(fcntl(m_place.descriptor(), F_DUPFD_CLOEXEC, 0));
        Check(m_file.IsOpen() && m_file.Seek(kHeaderSize));
    }

    void Write(const float* interleaved, int64_t frames) override
    {
        while (frames > 0) {
            const int64_t block = std::min(frames, kBlock);
            const int64_t samples = block * GetChannels();
            Convert(interleaved, samples, m_bytes_per_sample, m_bytes.data());
            // WriteData takes DataSize() as the place where the block begins, so the frames may be
            // counted only afterwards.
            WriteData(m_bytes.data(), block * m_frame_size);
            m_frames_written += block;
            interleaved += samples;
            frames -= block;
        }
    }

    void Truncate(int64_t frames) override
    {
        if (frames >= m_frames_written)
            return;
        m_frames_written = std::max<int64_t>(frames, 0);
        const int64_t end = FileSizeFor(DataSize());
        // Seeking back matters as much as cutting: a later Write would otherwise leave a gap
        // behind the new end.
        Check(ftruncate(m_file.Descriptor(), end) == 0 && m_file.Seek(end));
    }

    bool Finish() override
    {
        // The pad byte for an odd data size has to come first, while the file position is still at
        // the end; WriteSizes moves it. finish() is reached only if no error was noted since the
        // start.
        Check((DataSize() % 2 == 0 || m_file.Write("", 1)) && WriteSizes() && m_file.Close());
        Check(m_error == 0 && m_place.finish());
        return m_error == 0;
    }

private:
    int64_t DataSize() const { return m_frames_written * m_frame_size; }

    void WriteData(const uint8_t* bytes, int64_t count)
    {
        for (int64_t size = DataSize(); count > 0;) {
            const int64_t behind_first = size - kFirstChunk;
            // The header is written when the first byte behind a full chunk arrives, so sound that
            // ends exactly there leaves no empty chunk, just as FileSizeFor counts. Its size stays
            // 0 until WriteSizes.
            if (behind_first >= 0 && behind_first % kFurtherChunk == 0)
                Check(WriteChunkHeader(0));
            const int64_t room = behind_first < 0 ? -behind_first : kFurtherChunk - behind_first % kFurtherChunk;
            const int64_t piece = std::min(room, count);
            Check(m_file.Write(bytes, piece));
            bytes += piece;
            count -= piece;
            size += piece;
        }
    }

    bool WriteChunkHeader(uint32_t size) { return m_file.WriteString("data") && m_file.Write(&size, sizeof size); }

    bool WriteSizes()
    {
        const int64_t data_size = DataSize();
        const uint32_t first_size = std::min(data_size, kFirstChunk);
        // The fields lie without gaps and make 36 bytes. The extension size is written separately,
        // since as a last member it would make the struct 40 bytes with padding. The RIFF size
        // leaves out its own first 8 bytes: 46 - 8 = 38 plus the sound.
        const struct {
            char riff[4] = {'R', 'I', 'F', 'F'};
            uint32_t riff_size;
            char wave[8] = {'W', 'A', 'V', 'E', 'f', 'm', 't', ' '};
            uint32_t format_size = 18;
            uint16_t tag = 1;
            uint16_t channels;
            uint32_t sample_rate;
            uint32_t bytes_per_second;
            uint16_t frame_size;
            uint16_t bits_per_sample;
        } header{.riff_size = first_size + 38,
            .channels = GetChannels(),
            .sample_rate = uint32_t(GetSampleRate()),
            .bytes_per_second = uint32_t(GetSampleRate()) * m_frame_size,
            .frame_size = uint16_t(m_frame_size),
            .bits_per_sample = uint16_t(m_bytes_per_sample * 8)};
        constexpr uint16_t kNoExtension = 0;
        bool is_good = m_file.Seek(0) && m_file.Write(&header, sizeof header) &&
                       m_file.Write(&kNoExtension, sizeof kNoExtension) && WriteChunkHeader(first_size);
        // At a full chunk, FileSizeFor gives the place just before the next header, which is where
        // that header was put by WriteData.
        for (int64_t done = kFirstChunk; done < data_size; done += kFurtherChunk)
            is_good = is_good && m_file.Seek(FileSizeFor(done)) &&
                      WriteChunkHeader(std::min(data_size - done, kFurtherChunk));
        return is_good;
    }

    int m_bytes_per_sample;
    // Has to be declared before m_bytes, whose size is computed from it in the constructor.
    int m_frame_size;
    std::vector<uint8_t> m_bytes;
    platform::NewFile m_place;
    LFile m_file;
};

} // namespace

LPtr<LSoundWriter> LCreateWavWriter(const std::string& path, int32_t sample_rate, uint8_t channels, int bits)
{
    // Rounds up to whole bytes: 20 bits give 27 / 8 = 3 bytes, 0 bits still give 1, and more than
    // 32 are held at 4.
    return new LWaveFileWriter(path, sample_rate, channels, std::clamp((bits + 7) / 8, 1, 4));
}
