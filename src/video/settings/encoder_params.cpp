/*
 * Turns the stored settings of the chosen format into the one set of parameters that encoders work
 * from. GetEncoderParams first copies the shared settings if the format has a choice of codecs,
 * then lets the format's own case add to them or fill in everything itself. What no step sets
 * stays 0 or kCodecNone. Two helpers without state give the samples in a sound frame and a bitrate
 * guessed from picture size, quality and frame rate.
 */
#include "video/settings/encoder_params.h"

#include <iterator>

namespace {

void SetGenericParams(const VideoOutputSettings::Generic& generic, EncoderParams& params)
{
    params.video_codec = generic.video_codec;
    params.audio_codec = generic.audio_codec;
    params.video = generic.video;
    params.audio = generic.audio;
    // Brought into 0 to 4 here, so that later users can index their tables with it.
    params.video.quality_scale = LKnownQuality(params.video.quality_scale);
    params.audio.quality_scale = LKnownQuality(params.audio.quality_scale);
    // The number of channels is a ceiling only when the person did not ask to keep those of the
    // film.
    params.max_channels = generic.keep_channels ? 0 : generic.channels;
}

void SetAviParams(const VideoOutputSettings::Avi& avi, EncoderParams& params)
{
    // For other types both codecs stay kCodecNone.
    if (avi.type != 0)
        return;
    if (avi.codec == 2) {
        params.video_codec = kCodecH264;
        params.video = avi.h264;
    } else if (avi.codec == 1) {
        // HuffYuv is lossless, so there are no quality settings to copy and params.video keeps its
        // defaults.
        params.video_codec = kCodecHuffYuv;
    } else if (avi.codec == 0) {
        params.video_codec = kCodecMpeg4;
        params.video = avi.mpeg4;
    }
    params.audio_codec = kCodecMp3;
    // The setting is for all channels together, while params wants the rate that two would have.
    // 128 for one channel becomes 128 / 1 * 2 = 256, and 128 for two stays 128. The test for 0
    // also avoids a division by zero.
    params.audio_bitrate = avi.channels == 0 ? avi.audio_bitrate : avi.audio_bitrate / avi.channels * 2;
    params.sample_rate = avi.sample_rate;
    params.channels = avi.channels;
}

void SetFlvSound(EncoderParams& params)
{
    // Goes by the video codec, so SetGenericParams has to run first. H.264 keeps the number of
    // channels open; Flash Video gets mono at 22050.
    if (params.video_codec == kCodecH264) {
        params.sample_rate = 44100;
    } else if (params.video_codec == kCodecFlashVideo) {
        params.sample_rate = 22050;
        params.channels = 1;
    }
}

} // namespace

std::optional<EncoderParams> VideoOutputSettings::GetEncoderParams() const
{
    EncoderParams params;
    // Must come before the switch: the cases for MP4, M4V and FLV read the video codec that is set
    // here.
    if (GetFilmFormat(format).HasCodecChoice())
        SetGenericParams(generic, params);

    switch (format) {
    // These two get no parameters at all, so callers have to be ready for an empty result.
    case VideoFormat::None:
    case VideoFormat::Dpg:
        return std::nullopt;
    case VideoFormat::Avi:
        SetAviParams(avi, params);
        break;
    case VideoFormat::Wmv:
        params.video_codec = kCodecWmv8;
        params.audio_codec = kCodecWma2;
        params.audio_bitrate = wmv.audio_bitrate;
        params.sample_rate = 48000;
        params.channels = 2;
        break;
    case VideoFormat::Mpg:
        params.video_codec = mpg.video_codec;
        params.audio_codec = kCodecMp2;
        break;
    case VideoFormat::ThreeGp:
        params.video_codec = three_gp.video_codec;
        params.audio_codec = three_gp.audio_codec;
        break;
    case VideoFormat::Mp4:
    case VideoFormat::M4v:
        if (generic.psp && params.video_codec != kCodecH264)
            params.sample_rate = 24000;
        params.global_header = true;
        break;
    case VideoFormat::Mov:
        params.global_header = true;
        break;
    case VideoFormat::Flv:
        SetFlvSound(params);
        break;
    case VideoFormat::Vob:
        params.video_codec = vob.video_codec;
        params.audio_codec = kCodecAc3;
        params.audio_bitrate = vob.audio_bitrate;
        params.sample_rate = 48000;
        params.channels = 2;
        break;
    case VideoFormat::Gif:
        params.video_codec = kCodecGif;
        break;
    case VideoFormat::Dv:
        params.video_codec = kCodecDv;
        params.audio_codec = kCodecPcm16;
        break;
    case VideoFormat::M2ts:
        params.video_codec = m2ts.video_codec;
        params.audio_codec = m2ts.audio_codec;
        params.video = m2ts.video;
        // AC-3 gets 48000 Hz and 192 kilobits. Other codecs get 96000 Hz and a bitrate of 0, which
        // leaves it to the writer.
        params.sample_rate = m2ts.audio_codec == kCodecAc3 ? 48000 : 96000;
        params.audio_bitrate = m2ts.audio_codec == kCodecAc3 ? 192 : 0;
        params.channels = 2;
        break;
    case VideoFormat::Hls:
        params.video_codec = hls.video_codec;
        params.audio_codec = hls.audio_codec;
        params.sample_rate = hls.sample_rate;
        break;
    case VideoFormat::DivX:
    case VideoFormat::Xvid:
        params.video_codec = kCodecMpeg4;
        params.audio_codec = kCodecAc3;
        break;
    case VideoFormat::Amv:
        params.video_codec = kCodecAmv;
        params.audio_codec = kCodecAdpcmAmv;
        break;
    // The shared settings from above are all these formats need.
    case VideoFormat::Swf:
    case VideoFormat::Rm:
    case VideoFormat::Mkv:
    case VideoFormat::Ogg:
    case VideoFormat::WebM:
        break;
    }
    return params;
}

int32_t GetAudioFrameSize(const EncoderParams& params)
{
    switch (params.audio_codec) {
    case kCodecAmr:
        return 160;
    case kCodecMp3:
        // MP3 frames hold 1152 samples at the MPEG-1 rates, from 32000 Hz up, and half as many at
        // the lower MPEG-2 rates.
        return params.sample_rate >= 32000 ? 1152 : 576;
    case kCodecAac:
        return 1024;
    case kCodecAc3:
        return 256;
    default:
        return 0;
    }
}

std::optional<LVideoBitrate> EstimateVideoBitrate(
    int32_t codec, int32_t width, int32_t height, int32_t quality, double frame_rate)
{
    // Only these four codecs get an estimate; callers must handle the empty result for the rest.
    if (codec != kCodecH263 && codec != kCodecRealVideo2 && codec != kCodecFlashVideo && codec != kCodecVp8)
        return std::nullopt;

    struct SizeClass {
        uint32_t pixels;
        int32_t bitrates[5]; // by quality, for NTSC's frame rate
    };
    static constexpr SizeClass kSizes[] = {
        {102240, {250, 300, 400, 500, 700}},
        {230400, {400, 500, 700, 900, 1200}},
        {409440, {500, 750, 1000, 1500, 2000}},
        {921600, {1500, 2000, 2500, 3000, 4000}},
        {2073600, {3000, 3500, 4000, 5000, 6000}},
        {3686400, {6000, 8000, 10000, 12000, 14000}},
        {8294400, {14000, 16000, 19000, 22000, 25000}},
    };
    // Multiplied as doubles, so that large sides cannot overflow an int32_t.
    const double pixels = double(width) * height;
    const SizeClass* size = kSizes;
    // Stops at the largest class that is not above the film's size. Films below the first class
    // use the first one, and the test against the end comes first so that size[1] is never read
    // past the table.
    while (size + 1 != std::end(kSizes) && size[1].pixels <= pixels)
        size++;

    constexpr double kNtscRate = 30000.0 / 1001;
    // The class's bitrate grows or shrinks in proportion to pixels and frame rate. 640x480 is
    // 307200 pixels and falls in the class of 230400: quality 2 at 29.97 pictures gives 700 *
    // 1.333 = 933, with a maximum of 1399.
    const int32_t average = size->bitrates[LKnownQuality(quality)] * (pixels / size->pixels) * (frame_rate / kNtscRate);
    return LVideoBitrate{average, int32_t(average * 1.5)};
}
