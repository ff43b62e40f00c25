/*
 * Translates the codec numbers of the settings for FFmpeg, into an encoder's name or a value on
 * the codec's own quality scale. Both functions are plain lookups without state. A number they
 * don't list gives null or -1, so callers have to check before they use the answer.
 */
#include "video/settings/codecs.h"

#include "video/settings/video_output_settings.h"

const char* LGetFFmpegEncoderName(int32_t codec)
{
    switch (codec) {
    case kCodecMpeg1:
        return "mpeg1video";
    case kCodecMpeg2:
        return "mpeg2video";
    case kCodecH263:
        return "h263";
    case kCodecRealVideo2:
        return "rv20";
    case kCodecMpeg4:
        return "mpeg4";
    case kCodecWmv8:
        return "wmv2";
    case kCodecFlashVideo:
        return "flv";
    case kCodecDv:
        return "dvvideo";
    case kCodecHuffYuv:
        return "huffyuv";
    case kCodecH264:
        return "libx264";
    case kCodecTheora:
        return "libtheora";
    case kCodecGif:
        return "gif";
    case kCodecAmv:
        return "amv";
    case kCodecVp8:
        return "libvpx";
    case kCodecVp9:
        return "libvpx-vp9";
    case kCodecH265:
        return "libx265";
    case kCodecPcm16:
        return "pcm_s16le";
    case kCodecPcmBluray:
        return "pcm_bluray";
    case kCodecAdpcmAmv:
        return "adpcm_ima_amv";
    case kCodecAmr:
        return "libopencore_amrnb";
    case kCodecMp2:
        return "mp2";
    case kCodecMp3:
        return "libmp3lame";
    case kCodecAac:
        return "aac";
    case kCodecAc3:
        return "ac3";
    case kCodecVorbis:
        return "libvorbis";
    case kCodecWma2:
        return "wmav2";
    default:
        return nullptr;
    }
}

int32_t GetCodecQualityScale(int32_t codec, int32_t quality)
{
    struct Scale {
        int32_t codec;
        int32_t values[5];
    };
    // The rows run in opposite directions: a lower number is better for H.264, H.265, MPEG-4, VP8
    // and VP9, a higher one for Theora and Vorbis. Quality 2 is 28 for H.264 but 6 for Theora.
    static constexpr Scale kScales[] = {
        {kCodecH264, {50, 37, 28, 23, 17}},
        {kCodecH265, {50, 42, 35, 28, 24}},
        {kCodecMpeg4, {16, 11, 8, 5, 2}},
        {kCodecVp8, {45, 30, 20, 10, 4}},
        {kCodecVp9, {45, 30, 20, 10, 4}},
        {kCodecTheora, {0, 3, 6, 8, 10}},
        {kCodecVorbis, {0, 3, 6, 8, 10}},
    };
    for (const Scale& scale : kScales) {
        // LKnownQuality keeps the index within the five values: quality 9 counts as 3, which is 23
        // for H.264.
        if (scale.codec == codec)
            return scale.values[LKnownQuality(quality)];
    }
    // 0 could not mark a missing scale, since it is a real value for Theora and Vorbis.
    return -1;
}
