/*
 * Asks EnsureEncoderComponents about one video format after another and compares its answer with
 * what the FFmpeg of this machine can encode. A single progress object collects the messages of
 * all formats.
 */
#include "media/encoder_components.h"

#include "platform/ffmpeg/ffmpeg.h"
#include "support/recording_progress.h"

#include <gmock/gmock.h>

using testing::ElementsAre;
using testing::HasSubstr;

TEST(EncoderComponents, AreThereForAllUsualFormats)
{
    // The sound of mobile phones has a package of its own.
    const bool has_all = platform::GetFFmpegLibrary()->avcodec_find_encoder_by_name("libopencore_amrnb");
    RecordingProgress progress;
    for (int format = int(VideoFormat::Avi); format <= int(VideoFormat::Amv); format++) {
        SCOPED_TRACE(format);
        VideoOutputSettings settings;
        settings.format = VideoFormat(format);
        settings.SetDefaults();
        // Dpg is expected to fail without a message, else the list below would have two elements.
        const bool works = settings.format != VideoFormat::Dpg && (settings.format != VideoFormat::ThreeGp || has_all);
        EXPECT_EQ(EnsureEncoderComponents(progress, settings, true) == LTaskResult::Done, works);
    }
    if (!has_all)
        EXPECT_THAT(progress.Errors(), ElementsAre(HasSubstr("libavcodec-extra")));
}
