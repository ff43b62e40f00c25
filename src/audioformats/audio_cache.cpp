/*
 * Keeps decoded sound in numbered slots of one work folder that the slots of this process share.
 * Rendering runs a source through LAudioCacheWriter, which writes the floats as they come, gathers
 * an outline in memory, and on Finish puts the outline and then the info file beside them. Opening
 * goes the other way: rate and channels are read first, since the samples have no header.
 */
#include "audioformats/audio_cache.h"

#include "foundation/files/folders.h"
#include "foundation/files/paths.h"
#include "foundation/files/sdf.h"
#include "foundation/files/work_folder.h"
#include "sound/pcm_file_source.h"
#include "sound/render.h"

#include <algorithm>
#include <mutex>
#include <set>
#include <unistd.h>

namespace {

class LAudioCache {
public:
    const LWorkFolder& Folder() const { return m_folder; }

    int Take()
    {
        const std::lock_guard lock(m_mutex);
        // The set is sorted, so the number climbs until the first gap: with 0, 1 and 3 taken it
        // stops at 2.
        int number = 0;
        for (const int taken : m_taken)
            number += taken == number;
        m_taken.insert(number);
        return number;
    }
    void Release(int number)
    {
        const std::lock_guard lock(m_mutex);
        m_taken.erase(number);
    }

private:
    const LWorkFolder m_folder = LWorkFolder::Create();
    std::mutex m_mutex;
    std::set<int> m_taken;
};

// Made with the first slot; the folder goes with the last one.
std::shared_ptr<LAudioCache> GetCache()
{
    static std::mutex mutex;
    static std::weak_ptr<LAudioCache> shared;
    // Held across lock() and the making, so that two threads can't each make a folder.
    const std::lock_guard lock(mutex);
    std::shared_ptr<LAudioCache> cache = shared.lock();
    if (!cache)
        shared = cache = std::make_shared<LAudioCache>();
    return cache;
}

constexpr uint32_t kInfoType = 43;
constexpr uint16_t kInfoVersion = 1, kSampleRate = 16, kChannels = 17;

uint8_t OutlineByte(float size)
{
    // 0.001 comes to 0.255 and is lifted to 1, 0.5 gives 127, and 1.2 stops at 255.
    return size <= 0 ? 0 : uint8_t(std::clamp(size * 255, 1.f, 255.f)); // what isn't silent shows
}

} // namespace

LAudioCacheSlot LAudioCacheSlot::Allocate()
{
    const std::shared_ptr<LAudioCache> cache = GetCache();
    LAudioCacheSlot slot;
    if (!cache->Folder())
        return slot;
    const int number = cache->Take();
    // The deleter holds the cache, so the folder outlasts its slots. It deletes the files before
    // it releases the number; the other way round, a new holder of that number could lose its
    // fresh files.
    slot.m_path.reset(new std::string(cache->Folder().Path() + "/" + std::to_string(number)),
        [cache, number](const std::string* path) {
            for (const char* const extension : {".aud", ".grf", ".audinfo"})
                unlink((*path + extension).c_str());
            cache->Release(number);
            delete path;
        });
    return slot;
}

LAudioCacheWriter::LAudioCacheWriter(int32_t sample_rate, uint8_t channels, const LAudioCacheSlot& slot)
    : LSoundWriter(sample_rate, channels), m_slot(slot), m_ranges(GetChannels())
{
    Check(slot && m_file.Open(slot.GetAudPath(), O_WRONLY | O_CREAT | O_TRUNC, 0600));
}

void LAudioCacheWriter::Write(const float* interleaved, int64_t frames)
{
    constexpr int64_t kOutlineBlock = 256;
    Check(m_file.Write(interleaved, size_t(frames) * GetChannels() * sizeof(float)));
    for (int64_t i = 0; i < frames; i++) {
        for (Range& range : m_ranges) {
            range.highest = std::max(range.highest, *interleaved);
            range.lowest = std::min(range.lowest, *interleaved++);
        }
        // The count lives on between calls, so a block can span several of them.
        if (++m_block_frames == kOutlineBlock)
            EndOutlineBlock();
    }
    m_frames_written += frames;
}

void LAudioCacheWriter::EndOutlineBlock()
{
    for (Range& range : m_ranges) {
        // Highest 0.5 and lowest -0.25 become 127 and 63. A range starts at 0, so a channel that
        // stays above zero gets 0 as its second byte.
        m_outline += char(OutlineByte(range.highest));
        m_outline += char(OutlineByte(-range.lowest));
        range = {};
    }
    m_block_frames = 0;
}

bool LAudioCacheWriter::Finish()
{
    if (m_block_frames > 0)
        EndOutlineBlock();
    Check(m_file.Close());
    // The info file comes last and only after the rest went well; without it, LOpenAudioCacheFile
    // refuses the slot.
    if (m_error == 0) {
        LFile outline;
        Check(outline.Open(m_slot.GetGrfPath(), O_WRONLY | O_CREAT | O_TRUNC, 0600) && outline.WriteString(m_outline) &&
              outline.Close() && WriteInfo());
    }
    return m_error == 0;
}

bool LAudioCacheWriter::WriteInfo()
{
    LFile file;
    LSdfWriter info;
    if (!file.Open(m_slot.GetInfoPath(), O_RDWR | O_CREAT | O_TRUNC, 0600) || !info.Open(file, kInfoType, kInfoVersion))
        return false;
    info.WriteIntChunk(kSampleRate, GetSampleRate());
    info.WriteIntChunk(kChannels, GetChannels());
    return info.Close() && file.Close();
}

LTaskResult RenderSoundToCacheSlot(LTaskProgress& progress, const LSoundSource& source, const LAudioCacheSlot& slot)
{
    constexpr uint64_t kKeptFree = 100 << 20;
    // Ten seconds of stereo at 44100 need 441000 * 2 * 4 = 3528000 bytes; another 100 MiB must
    // stay free.
    const uint64_t size = uint64_t(source->GetLength()) * source->GetChannels() * sizeof(float);
    // An empty slot has to be caught first, as it has no path to ask for.
    if (!slot || LGetVolumeFreeSpace(LGetFolderFromPath(slot.GetAudPath())) < size + kKeptFree)
        return LTaskResult::Failed;
    const LPtr<LSoundWriter> writer(new LAudioCacheWriter(source->GetSampleRate(), source->GetChannels(), slot));
    return RenderSoundToWriter(progress, {"Process Audio", source, writer});
}

LSoundSource LOpenAudioCacheFile(const std::string& path)
{
    LBufferedFile file;
    LSdfReader info;
    int32_t sample_rate = 0, channels = 0;
    if (file.Open(path + "info") && info.Open(file, kInfoType)) {
        for (LSdfChunkIterator chunk(info); chunk; chunk.Next()) {
            if (chunk->id == kSampleRate)
                chunk.ReadInt(sample_rate);
            else if (chunk->id == kChannels)
                chunk.ReadInt(channels);
        }
    }
    // Both are still 0 when the info couldn't be read. The channels are tested as the byte they
    // are passed on as, so 256 counts as none.
    if (sample_rate <= 0 || uint8_t(channels) == 0)
        return LSoundSource(kSoundCacheMissing);
    LFile samples = LOpenToRead(path);
    if (!samples.IsOpen())
        return LSoundSource(kSoundUnreadable);
    return LSoundSource(
        std::make_shared<LPcmFileSource>(std::move(samples), sample_rate, uint8_t(channels), LPcmFormat::Float32));
}
