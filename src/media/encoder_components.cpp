/*
 * Checks that FFmpeg can be used and that it has the encoders which the output settings ask for.
 */
#include "media/encoder_components.h"

#include "foundation/system/components.h"
#include "platform/ffmpeg/ffmpeg.h"
#include "video/settings/encoder_params.h"

LTaskResult EnsureEncoderComponents(LTaskProgress& progress, const VideoOutputSettings& settings, bool with_sound)
{
    if (progress.IsCancelled())
        return LTaskResult::Cancelled;
    if (settings.format == VideoFormat::None)
        return LTaskResult::Done;
    const std::optional<EncoderParams> params = settings.GetEncoderParams();
    // FFmpeg must be in place before the loop, because HasEncoder is false without it.
    if (!params || !EnsureFFmpegComponent(progress))
        return LTaskResult::Failed;
    // A codec without an encoder name passes; the first named one that FFmpeg lacks ends the task
    // with an error.
    for (int32_t codec : {params->video_codec, with_sound ? params->audio_codec : kCodecNone}) {
        const char* const name = LGetFFmpegEncoderName(codec);
        if (!name || HasEncoder(codec))
            continue;
        progress.ShowErrorF("FFmpeg has no encoder \"%s\" here. Please install the package \"%s\" and try again.", name,
            "libavcodec-extra");
        return LTaskResult::Failed;
    }
    return LTaskResult::Done;
}

bool HasEncoder(int32_t codec)
{
    // Unlike above, a codec without a name counts as missing here.
    const platform::FFmpegLibrary* const ffmpeg = platform::GetFFmpegLibrary();
    const char* const name = LGetFFmpegEncoderName(codec);
    return ffmpeg && name && ffmpeg->avcodec_find_encoder_by_name(name);
}
