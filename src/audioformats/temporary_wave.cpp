/*
 * Opens an unpacked WAV file by the path of its descriptor, and copies bytes between files in
 * blocks. Two readers are tried in turn; the one that works is wrapped together with the file, so
 * that the file is held for as long as the sound is used.
 */
#include "audioformats/temporary_wave.h"

#include "audioformats/wave_reader.h"
#include "platform/base/descriptor.h"
#include "sound/ext_audio_file_source.h"

#include <algorithm>
#include <vector>

namespace {

// FFmpeg may open the file again, by the path that only its descriptor has.
class LTempFileSource : public LSoundFilter {
public:
    LTempFileSource(const LSoundSource& source, LFile file)
        : LSoundFilter(source, source->GetSampleRate(), source->GetChannels(), source->GetPeak())
        , m_file(std::move(file))
    {
    }

    void Read(float* buffer, int64_t frames) override { m_input->Read(buffer, frames); }

private:
    const LFile m_file;
};

} // namespace

LSoundSource LOpenTempWaveFile(LFile file, LTaskProgress& progress)
{
    const std::string path = platform::pathOfOpenFile(file.Descriptor());
    LSoundSource source = LOpenWaveFile(path);
    if (source->GetError() != kSoundHealthy)
        source = LOpenExtAudioFileSource(path, progress);
    if (source->GetError() != kSoundHealthy)
        return source;
    return LSoundSource(std::make_shared<LTempFileSource>(source, std::move(file)));
}

bool LCopyFileBytes(LTaskProgress& progress, LFile& from, LFile& to, int64_t byte_count)
{
    constexpr int64_t kBlock = 1 << 20;
    // With a count of 0 or less the block is empty and the loop below doesn't run: the result is
    // true without a read.
    std::vector<char> block(std::clamp<int64_t>(byte_count, 0, kBlock));
    for (int64_t done = 0; done < byte_count;) {
        if (progress.IsCancelled())
            return false;
        const size_t size = std::min(kBlock, byte_count - done);
        // A short read fails as well. What was written before stays in the target.
        if (from.Read(block.data(), size) != size || !to.Write(block.data(), size))
            return false;
        done += int64_t(size);
        progress.SetProgress(double(done) / double(byte_count));
    }
    return true;
}
