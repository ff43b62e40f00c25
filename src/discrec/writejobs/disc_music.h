#pragma once

#include "discrec/drives/burn_error_code.h"
#include "discrec/filesystems/disc_image_stream.h"
#include "discrec/types/disk_type.h"
#include "discrec/writejobs/audio_track.h"
#include "foundation/threads/task_progress.h"
#include "platform/base/descriptor.h"

#include <atomic>
#include <cstdint>
#include <memory>
#include <span>
#include <string>
#include <vector>

// Music as it goes on a disc: one stream of samples, 16 bits, stereo, 44.1 kHz, cut into tracks at whole blocks. It
// lies ready in a file without a name, which goes with the last copy of this.
class DiscMusic {
public:
    static constexpr int kFramesInBlock = 588, kBlocksInSecond = 75;
    static constexpr int64_t kFirstPause = 2 * kBlocksInSecond; // before the first track: nobody hides anything in it

    bool IsReady() const { return !m_starts.empty(); }
    size_t TrackCount() const { return m_starts.size(); }
    int64_t TrackStart(size_t track) const { return m_starts[track]; } // blocks, as those that follow
    int64_t TrackLength(size_t track) const;
    int64_t BlockCount() const { return m_end; }
    int64_t HiddenBlocks() const { return m_hidden; } // of the first track: players begin behind them

    // From any frame on. False when the file can't be read.
    bool Read(int64_t frame, std::span<uint8_t> out) const;
    // Why it couldn't once, with the file's folder; empty when it always could.
    std::string DescribeReadError() const;

    // To make it: first a file, which has to have room for so many blocks, then the stream and the cuts. A full folder
    // on a server may tell so only in the end.
    bool Create(int64_t likely_blocks, BurnErrorCode& error);
    bool Append(std::span<const uint8_t> samples, BurnErrorCode& error);
    bool AppendSilence(int64_t frames, BurnErrorCode& error);
    bool Finish(std::vector<int64_t> starts, int64_t end, int64_t hidden, BurnErrorCode& error);

private:
    std::shared_ptr<const platform::Descriptor> m_file;
    std::shared_ptr<std::atomic<int>> m_read_error;
    std::vector<int64_t> m_starts;
    int64_t m_end = 0;
    int64_t m_hidden = 0;
};

// All of it, on a thread that nobody waits for: the folder of the file may not answer.
std::shared_ptr<DiscImageStream> StartReading(const DiscMusic& music);

struct DecodeSettings {
    bool without_pause = false; // nothing comes between the tracks, so that a live album goes on
    int level = 0;              // in percent of full scale, for each track; 0: as it is

    bool operator==(const DecodeSettings&) const = default;
};

// Decodes all tracks, before any disc is touched. A song that can't be read to its end is an error with its name.
LTaskResult DecodeTracks(LTaskProgress& progress, const std::vector<LAudioCDTrack>& tracks,
    const DecodeSettings& settings, DiscMusic& music, BurnErrorCode& error);
