/*
 * Decides how many threads a codec gets from its kind, the free memory, the calling thread's
 * priority and the number of codecs already open. OpenCodecCount objects keep that number, which
 * ChooseCodecThreadCount reads and ChooseDecoderThreadCount builds on.
 */
#include "media/ffmpeg_codecs.h"

#include "foundation/containers/allocation.h"
#include "foundation/threads/thread.h"
#include "platform/ffmpeg/ffmpeg.h"

#include <algorithm>
#include <atomic>
#include <thread>

// 700 MiB. The shift is done in int, so 2048 or more would overflow.
static constexpr uint64_t kMemoryForThreads = 700 << 20;

// Atomic, as codecs may be opened and closed on several threads.
static std::atomic<int> s_open_codecs;

OpenCodecCount::OpenCodecCount()
{
    s_open_codecs++;
}

OpenCodecCount::~OpenCodecCount()
{
    s_open_codecs--;
}

bool HasFFmpegEncoder(int codec_id)
{
    const platform::FFmpegLibrary* ffmpeg = platform::GetFFmpegLibrary();
    return ffmpeg && ffmpeg->avcodec_find_encoder(AVCodecID(codec_id));
}

static bool CanUseThreads(int codec_id)
{
    constexpr int kCodecs[] = {AV_CODEC_ID_MPEG1VIDEO, AV_CODEC_ID_MPEG2VIDEO, AV_CODEC_ID_MPEG4, AV_CODEC_ID_H263P,
        AV_CODEC_ID_H264, AV_CODEC_ID_HEVC, AV_CODEC_ID_VP8, AV_CODEC_ID_VP9, AV_CODEC_ID_AV1};
    return std::ranges::find(kCodecs, codec_id) != std::end(kCodecs);
}

int ChooseCodecThreadCount(int codec_id)
{
    if (!CanUseThreads(codec_id) || LGetAvailableMemory() < kMemoryForThreads)
        return 1;

    // The library may answer 0 when it doesn't know.
    const int processors = std::max(1u, std::thread::hardware_concurrency());
    const int least = codec_id == AV_CODEC_ID_MPEG4 ? 2 : 1;
    const bool is_urgent = LGetThreadPriority() >= kNormalPriority;
    const int open = s_open_codecs;
    // With 8 processors: 8 alone; beside one codec 7 if urgent, else 4; beside more, 4 or the
    // least.
    if (open == 0)
        return processors;
    if (open == 1)
        return std::max(least, is_urgent ? processors - 1 : processors / 2);
    return is_urgent ? std::max(least, processors / 2) : least;
}

int ChooseDecoderThreadCount(int codec_id)
{
    constexpr int kMost = 16; // FFmpeg advises against more
    const int count = ChooseCodecThreadCount(codec_id);
    const bool there_is_room = LGetAvailableMemory() >= 2 * kMemoryForThreads; // each has pictures of its own
    const bool they_wait = codec_id == AV_CODEC_ID_H264;
    // 12 threads become 16, while 24 stay 24.
    return they_wait && there_is_room && count > 1 ? std::max(count, std::min(2 * count, kMost)) : count;
}
