/*
 * Encodes samples to an MP3 file, and copies the frames of an existing one behind a new tag
 * without encoding them again. The writer stores the titles, then what the encoder returns for
 * each block; Finish adds the rest and goes back to write the first frame. After an error Write
 * does nothing more and Finish returns false.
 */
#include "audioformats/mp3_writer.h"

#include "audioformats/id3_tags.h"
#include "audioformats/mp3_encoder.h"
#include "audioformats/mp3_frames.h"
#include "audioformats/temporary_wave.h"
#include "foundation/files/file.h"
#include "platform/base/files.h"

#include <algorithm>
#include <cerrno>

namespace {

class LMP3FileWriter : public LSoundWriter {
public:
    LMP3FileWriter(const std::string& path, const MP3EncoderSettings& settings, int32_t sample_rate, uint8_t channels,
        const LAudioTags& titles)
        : LSoundWriter(LMP3Encoder::SampleRateFor(settings, sample_rate), std::min<uint8_t>(channels, 2))
        , m_encoder(settings, sample_rate, GetChannels(), &titles)
        , m_place(platform::replacementOf(path))
    {
        Check(bool(m_place));
        // The file gets a descriptor of its own, so that Finish can close it before
        // m_place.finish() is called.
        m_file.Attach(fcntl(m_place.descriptor(), F_DUPFD_CLOEXEC, 0));
        Check(m_file.IsOpen());
        Add(m_encoder.Titles());
        m_sound_start = m_file.Tell();
    }

    void Write(const float* interleaved, int64_t frames) override
    {
        while (frames > 0 && m_error == 0) {
            const int64_t block = std::min(frames, LMP3Encoder::kLargestBlock);
            Add(m_encoder.Encode(interleaved, block));
            m_frames_written += block;
            // Blocks count frames, the pointer counts values: 1000 frames of two channels are 2000
            // floats.
            interleaved += block * GetChannels();
            frames -= block;
        }
    }

    bool Finish() override
    {
        // Without m_place.finish() the new file doesn't take its name.
        if (m_error != 0)
            return false;
        Add(m_encoder.Flush());
        const std::span<const uint8_t> first_frame = m_encoder.FirstFrame();
        // Written over the start of the sound, behind the titles. When it is empty, nothing is
        // sought or changed.
        Check(first_frame.empty() || m_file.Seek(m_sound_start));
        Add(first_frame);
        const bool is_whole = m_file.Close() && m_error == 0;
        Note(is_whole && m_place.finish());
        return m_error == 0;
    }

private:
    void Add(std::span<const uint8_t> bytes)
    {
        // The encoder has made its bytes before it is asked here, so its failure counts even when
        // there are none.
        Note(!m_encoder.HasFailed() && m_file.Write(bytes.data(), bytes.size()));
    }
    void Note(bool is_good)
    {
        // The first error stays. 1 stands for a failure that the file knows nothing of, such as
        // the encoder's.
        if (!is_good && m_error == 0)
            m_error = m_file.Error() ? uint8_t(m_file.Error()) : 1;
    }

    LMP3Encoder m_encoder;
    platform::NewFile m_place;
    LFile m_file;
    int64_t m_sound_start = 0;
};

} // namespace

LPtr<LSoundWriter> LCreateMP3Output(const std::string& path, const MP3EncoderSettings& settings, int32_t sample_rate,
    uint8_t channels, const LAudioTags& titles)
{
    return new LMP3FileWriter(path, settings, sample_rate, channels, titles);
}

bool LCopyMP3File(
    LTaskProgress& progress, const std::string& source, const std::string& target, const LAudioTags& titles)
{
    // The window takes one of them over to look for frames; the other is copied from.
    LFile file, frames;
    if (!file.Open(source) || !frames.Open(source))
        return false;
    LMP3FileWindow window(std::move(frames));
    const std::optional<LMP3Frame> first = window.FindFirstFrame(0);
    if (!first) {
        errno = EILSEQ;
        return false;
    }
    const std::string tag = LMakeId3v2(file, titles);
    errno = EIO; // a file that is shorter by now tells nothing
    return file.Seek(first->start) && LReplaceFile(target, [&](LFile& copy) {
        return copy.Write(tag.data(), tag.size()) && LCopyFileBytes(progress, file, copy, window.End() - first->start);
    });
}
