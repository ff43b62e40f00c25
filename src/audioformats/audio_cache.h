#pragma once

#include "foundation/files/file.h"
#include "foundation/threads/task_progress.h"
#include "sound/sound_source.h"
#include "sound/sound_writer.h"

#include <memory>
#include <string>
#include <vector>

// A piece of decoded sound on disk, for as long as somebody holds it. It lies in a folder that belongs to this process
// alone and goes with the last piece.
class LAudioCacheSlot {
public:
    static LAudioCacheSlot Allocate(); // the first free one, still without files; empty when there can be none

    explicit operator bool() const { return bool(m_path); }
    std::string GetAudPath() const { return *m_path + ".aud"; }      // the samples: floats, as a source gives them
    std::string GetGrfPath() const { return *m_path + ".grf"; }      // their outline
    std::string GetInfoPath() const { return *m_path + ".audinfo"; } // rate and channels

private:
    std::shared_ptr<const std::string> m_path; // without extension; the last holder deletes the files
};

// Fills a slot.
class LAudioCacheWriter : public LSoundWriter {
public:
    LAudioCacheWriter(int32_t sample_rate, uint8_t channels, const LAudioCacheSlot& slot);

    void Write(const float* interleaved, int64_t frames) override;
    bool Finish() override;

private:
    void EndOutlineBlock();
    bool WriteInfo();

    const LAudioCacheSlot m_slot;
    LFile m_file;

    // Of each channel the highest and the lowest sample since the last block of the outline.
    struct Range {
        float highest = 0;
        float lowest = 0;
    };
    std::vector<Range> m_ranges;
    int64_t m_block_frames = 0;
    std::string m_outline;
};

LTaskResult RenderSoundToCacheSlot(LTaskProgress& progress, const LSoundSource& source, const LAudioCacheSlot& slot);

// The samples of a slot, or of one that somebody has kept: it needs its ".audinfo" beside it.
LSoundSource LOpenAudioCacheFile(const std::string& path);
