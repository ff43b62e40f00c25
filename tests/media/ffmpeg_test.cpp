/*
 * Checks how the program uses FFmpeg: that threads which ask at the same moment share one library,
 * that pixel formats survive the way to FFmpeg and back, and how many threads a codec gets. That
 * number depends on the codec, on the priority of the asking thread and on how many OpenCodecCount
 * objects exist.
 */
#include "media/ffmpeg_codecs.h"
#include "media/pixel_formats.h"

#include "foundation/system/components.h"
#include "foundation/threads/thread.h"
#include "platform/ffmpeg/ffmpeg.h"

#include <algorithm>
#include <gtest/gtest.h>
#include <list>
#include <thread>
#include <vector>

TEST(FFmpegThreads, OpenItOnce)
{
    const platform::FFmpegLibrary* opened[8] = {};
    {
        // The threads are joined at the end of this block, so the pointers are complete before
        // they are compared.
        std::vector<std::jthread> threads;
        for (auto& library : opened)
            threads.emplace_back([&] { library = platform::GetFFmpegLibrary(); });
    }
    ASSERT_TRUE(opened[0]);
    for (const auto* library : opened)
        EXPECT_EQ(library, opened[0]);

    std::string path;
    EXPECT_TRUE(LGetComponentPath("ffmpeg", path));
}

TEST(FFmpeg, KnowsItsEncoders)
{
    EXPECT_TRUE(HasFFmpegEncoder(AV_CODEC_ID_AC3));
    EXPECT_FALSE(HasFFmpegEncoder(AV_CODEC_ID_RV40));
}

TEST(FFmpeg, HasOurPixelFormats)
{
    for (int format = 0; format <= int(LPixelFormat::YUV420Full); format++) {
        // Each format goes to FFmpeg and back. ARGB1555 loses its alpha on the way and returns as
        // RGB555.
        const LPixelFormat back = AVPixelFormatToImageFormat(ImageFormatToAVPixelFormat(LPixelFormat(format)));
        EXPECT_EQ(back, LPixelFormat(format) == LPixelFormat::ARGB1555 ? LPixelFormat::RGB555 : LPixelFormat(format));
    }
    EXPECT_EQ(ImageFormatToAVPixelFormat(LPixelFormat::Index8), AV_PIX_FMT_NONE);
    EXPECT_EQ(AVPixelFormatToImageFormat(AV_PIX_FMT_NV12), LPixelFormat::None);

    // Red stays red.
    const uint8_t red[4] = {0, 0, 255, 255}; // BGRA
    const uint8_t* source[] = {red};
    const int stride[] = {4};
    uint8_t rgba[4] = {};
    uint8_t* target[] = {rgba};
    const auto* ffmpeg = platform::GetFFmpegLibrary();
    SwsContext* scaler = ffmpeg->sws_getContext(1, 1, AVPixelFormat(ImageFormatToAVPixelFormat(LPixelFormat::BGRA32)),
        1, 1, AVPixelFormat(ImageFormatToAVPixelFormat(LPixelFormat::RGBA32)), SWS_POINT, nullptr, nullptr, nullptr);
    ASSERT_TRUE(scaler);
    ffmpeg->sws_scale(scaler, source, stride, 0, 1, target, stride);
    ffmpeg->sws_freeContext(scaler);
    // The names of FFmpeg's formats must mean the same order of bytes as ours. If two were mixed
    // up, the 255 would end in the place of blue.
    EXPECT_GT(rgba[0], 250);
    EXPECT_LT(rgba[2], 5);
}

// A codec that comes second leaves the first one processors; one that works in the background leaves it more.
TEST(FFmpegThreads, AreSharedByCodecs)
{
    const int all = int(std::thread::hardware_concurrency());
    struct Case {
        int codec;
        int priority;
        size_t open;
        int threads;
    };
    // ChooseCodecThreadCount looks at the thread that calls it, so the question is asked in a
    // thread with the priority of the case. The answer may be read after StopAndWait.
    class Asker : public LThread {
    public:
        explicit Asker(int codec) : m_codec(codec) {}
        ~Asker() override { StopAndWait(); }
        int threads = 0;

    private:
        void Run() override { threads = ChooseCodecThreadCount(m_codec); }
        int m_codec;
    };
    // On a machine with 8 processors H.264 gets 8, 7, 4, 4 and 1 threads. On one with a single
    // processor max keeps the number from falling to 0.
    for (const Case& c : {
             Case{AV_CODEC_ID_H264, kNormalPriority, 0, all},
             {AV_CODEC_ID_H264, kNormalPriority, 1, std::max(1, all - 1)},
             {AV_CODEC_ID_H264, kNormalPriority - 1, 1, std::max(1, all / 2)},
             {AV_CODEC_ID_H264, kNormalPriority, 2, std::max(1, all / 2)},
             {AV_CODEC_ID_H264, kNormalPriority - 1, 2, 1},
             {AV_CODEC_ID_MPEG4, kNormalPriority - 1, 2, 2},
             {AV_CODEC_ID_RV40, kNormalPriority, 0, 1},
         }) {
        // These objects stand for other open codecs, and must live until the asker has ended.
        const std::list<OpenCodecCount> open(c.open);
        Asker asker(c.codec);
        asker.Start(c.priority);
        asker.StopAndWait();
        EXPECT_EQ(asker.threads, c.threads) << c.codec << " beside " << c.open << " at " << c.priority;
    }
}
