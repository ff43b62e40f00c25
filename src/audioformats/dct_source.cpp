/*
 * Opens a dictation that holds a WAV file for each channel. DctFile walks the header once and only
 * notes where these files lie; then each is copied to a temporary file and opened as a sound of
 * its own. A single channel is handed on as it is; several are brought to the highest rate among
 * them and interleaved by LDctFileSource.
 */
#include "audioformats/dct_source.h"

#include "audioformats/temporary_wave.h"
#include "foundation/files/paths.h"
#include "foundation/files/temporary_file.h"
#include "foundation/little_endian.h"
#include "sound/convert_format.h"

#include <algorithm>
#include <vector>

namespace {

// Where the WAV file of a channel stands.
struct DctChannel {
    int64_t start;
    int64_t size;
};

// Once a read or skip goes past the end, m_has_ended stays set and further numbers are 0. So the
// parsing can run on without a check at each step, but the flag has to be looked at before the
// results are used.
class DctFile {
public:
    explicit DctFile(LFile& file) : m_file(file), m_size(file.Size()) {}

    // False with a text for the person.
    bool Read(const char*& problem);

    bool IsEncrypted() const { return m_is_encrypted; }
    const std::vector<DctChannel>& Channels() const { return m_channels; }

private:
    uint32_t ReadNumber(int byte_count);
    void Skip(int64_t byte_count);
    void SkipText() { Skip(ReadNumber(1)); }
    void SkipAttachments();
    bool ReadChannels(uint32_t version, const char*& problem);

    LFile& m_file;
    const int64_t m_size;
    bool m_has_ended = false;
    bool m_is_encrypted = false;
    std::vector<DctChannel> m_channels;
};

uint32_t DctFile::ReadNumber(int byte_count)
{
    // Zeroed, so that shorter numbers come out right: the two bytes 2C 01 are taken as 2C 01 00
    // 00, which is 300.
    uint8_t bytes[4] = {};
    m_has_ended = m_has_ended || m_file.Read(bytes, byte_count) != size_t(byte_count);
    return m_has_ended ? 0 : ReadLittle32(bytes);
}

void DctFile::Skip(int64_t byte_count)
{
    // The size is compared because seeking past the end of a file is no error by itself.
    m_has_ended = m_has_ended || byte_count > m_size - m_file.Tell() || !m_file.Seek(byte_count, SEEK_CUR);
}

void DctFile::SkipAttachments()
{
    for (uint32_t left = ReadNumber(1); left > 0; left--) {
        SkipText();
        Skip(ReadNumber(4));
    }
}

bool DctFile::Read(const char*& problem)
{
    constexpr uint32_t kLastVersion = 3, kTexts = 11;
    enum Flags { kHeaderOnly = 1, kEncrypted = 2, kHasAttachments = 4 };

    const uint32_t version = ReadNumber(2), length = ReadNumber(4), flags = ReadNumber(4);
    Skip(8);
    // The ended file is tested first, as its numbers may be 0 and would put the blame on the
    // length.
    problem = m_has_ended                 ? "File read failed"
              : version > kLastVersion    ? "Unsupported DCT file format version"
              : int64_t(length) != m_size ? "Invalid file length"
                                          : nullptr;
    // A file with a header alone is no error here; it leaves the channel list empty, and
    // LOpenDctSource answers with kSoundMissing.
    if (problem || flags & kHeaderOnly)
        return !problem;

    m_is_encrypted = flags & kEncrypted && version >= 2;
    if (m_is_encrypted)
        return true;
    Skip(4); // time
    for (uint32_t i = 0; i < kTexts; i++)
        SkipText();
    Skip(1);             // priority
    Skip(ReadNumber(4)); // notes
    if (flags & kHasAttachments)
        SkipAttachments();
    return ReadChannels(version, problem);
}

bool DctFile::ReadChannels(uint32_t version, const char*& problem)
{
    constexpr uint32_t kMostChannels = 32;
    // Version 0 stores neither count nor size: its one channel fills the rest of the file.
    const uint32_t count = version == 0 ? 1 : ReadNumber(1);
    if (!m_has_ended && count == 0)
        problem = "File contains no audio channels";
    if (count > kMostChannels)
        problem = "File contains too many audio channels";
    for (uint32_t i = 0; i < count && !problem; i++) {
        const int64_t size = version == 0 ? m_size - m_file.Tell() : ReadNumber(4);
        m_channels.push_back({m_file.Tell(), size});
        Skip(size);
    }
    // Comes last to replace any other text, since nothing read after a cut can be relied on.
    if (m_has_ended)
        problem = "File read failed";
    return !problem;
}

// Each source is one channel.
class LDctFileSource : public LSoundSourceBase {
public:
    // The peak starts at 0 and is raised here, as it is known only from the converted channels.
    // After conversion, a frame number means the same time in each of them.
    LDctFileSource(const std::vector<LSoundSource>& channels, int32_t sample_rate)
        : LSoundSourceBase(sample_rate, uint8_t(channels.size()), 0)
    {
        for (const LSoundSource& channel : channels) {
            m_channels.push_back(LConvertSoundFormat(channel, sample_rate, 1));
            m_peak = std::max(m_peak, m_channels.back()->GetPeak());
        }
    }

    void Read(float* buffer, int64_t frames) override
    {
        std::vector<float> samples(frames);
        const size_t count = m_channels.size();
        for (size_t channel = 0; channel < count; channel++) {
            m_channels[channel]->Read(samples.data(), frames);
            // Of two channels, frame 3 of channel 1 lands at 3 * 2 + 1 = 7.
            for (int64_t i = 0; i < frames; i++)
                buffer[i * count + channel] = samples[i];
        }
    }
    // The channels are read and moved together, so the first one speaks for all.
    LSoundTime GetPosition() const override { return m_channels[0]->GetPosition(); }
    LSoundTime GetLength() const override
    {
        LSoundTime length = 0;
        for (const LSoundSource& channel : m_channels)
            length = std::max(length, channel->GetLength());
        return length;
    }
    void Seek(LSoundTime frame) override
    {
        for (const LSoundSource& channel : m_channels)
            channel->Seek(frame);
    }

private:
    std::vector<LSoundSource> m_channels;
};

} // namespace

LSoundSource LOpenDctSource(const std::string& path, LTaskProgress& progress)
{
    progress.SetTextF(0, "Loading DCT File: %s", LGetFileNameFromPath(path));
    LFile file = LOpenToRead(path);
    if (!file.IsOpen())
        return LSoundSource(kSoundUnreadable);
    DctFile dictation(file);
    if (const char* problem = nullptr; !dictation.Read(problem)) {
        progress.ShowErrorF("%s: %s", path, problem);
        return LSoundSource(kSoundCorrupt);
    }
    if (dictation.IsEncrypted())
        return LSoundSource(kSoundEncrypted);

    std::vector<LSoundSource> channels;
    int32_t sample_rate = 0;
    for (const DctChannel& channel : dictation.Channels()) {
        LFile wave = LCreateTemporaryFile();
        // The header and each copy leave the file standing elsewhere, so the start is sought anew.
        if (!file.Seek(channel.start) || !LCopyFileBytes(progress, file, wave, channel.size))
            return LSoundSource(kSoundInputFailed);
        channels.push_back(LOpenTempWaveFile(std::move(wave), progress));
        if (channels.back()->GetError() != kSoundHealthy)
            return channels.back();
        // 8000 and 11025 give 11025, so that no channel is brought to a lower rate.
        sample_rate = std::max(sample_rate, channels.back()->GetSampleRate());
    }
    if (channels.empty())
        return LSoundSource(kSoundMissing);
    return channels.size() == 1 ? channels[0] : LSoundSource(std::make_shared<LDctFileSource>(channels, sample_rate));
}
