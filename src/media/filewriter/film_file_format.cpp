#include "media/filewriter/film_file_format.h"

#include "video/settings/encoder_params.h"
#include "video/settings/encoder_profiles.h"

#include <algorithm>
#include <cmath>
#include <iterator>

namespace {

struct Muxer {
    VideoFormat format;
    const char* name;
};

constexpr Muxer kMuxers[] = {
    {VideoFormat::Avi, "avi"},
    {VideoFormat::Wmv, "asf"},
    {VideoFormat::Mpg, "dvd"},
    {VideoFormat::ThreeGp, "3gp"},
    {VideoFormat::Mp4, "mp4"},
    {VideoFormat::Mov, "mov"},
    {VideoFormat::Flv, "flv"},
    {VideoFormat::Swf, "swf"},
    {VideoFormat::Rm, "rm"},
    {VideoFormat::Dv, "dv"},
    {VideoFormat::Mkv, "matroska"},
    {VideoFormat::Ogg, "ogg"},
    {VideoFormat::WebM, "webm"},
    {VideoFormat::M4v, "ipod"},
    {VideoFormat::DivX, "avi"},
    {VideoFormat::Xvid, "avi"},
    {VideoFormat::Amv, "amv"},
};

constexpr double kNtscRate = 30'000 / 1001.0;
constexpr int32_t kAmvSampleRate = 22050;

int32_t VideoCodecOf(const VideoOutputSettings& settings)
{
    return settings.GetEncoderParams()->video_codec;
}

// The next lower rate at which a picture lasts a whole number of samples: each has a piece of sound of its own.
int32_t FindAmvFrameRate(int32_t frame_rate)
{
    while (frame_rate > 1 && kAmvSampleRate % frame_rate != 0)
        frame_rate--;
    return std::max(frame_rate, 1);
}

bool IsForPsp(const VideoOutputSettings& settings)
{
    return settings.generic.psp && VideoCodecOf(settings) != kCodecH264 &&
           (settings.format == VideoFormat::Mp4 || settings.format == VideoFormat::M4v);
}

const EncoderProfile* FindProfile(const VideoOutputSettings& settings)
{
    return settings.format == VideoFormat::DivX   ? GetDivxProfile(settings.divx.profile)
           : settings.format == VideoFormat::Xvid ? GetXvidProfile(settings.xvid.profile)
                                                  : nullptr;
}

FilmFileRates EstimateRates(int32_t codec, const LVideoDescription& film, int32_t quality)
{
    const auto known = EstimateVideoBitrate(codec, film.format.width, film.format.height, quality, film.frameRate);
    return known ? FilmFileRates{.average = known->average, .maximum = known->max} : FilmFileRates();
}

FilmFileRates FindRates(const QualitySettings& wish, int32_t codec, const LVideoDescription& film)
{
    if (!wish.use_quality_scale)
        return {.average = wish.bitrate};
    FilmFileRates rates = EstimateRates(codec, film, wish.quality_scale);
    rates.quality = GetCodecQualityScale(codec, wish.quality_scale);
    return rates;
}

// MPEG-1 and MPEG-2 know no others.
double NearestMpegRate(double frame_rate)
{
    constexpr double kRates[] = {24'000 / 1001.0, 24, 25, kNtscRate, 30, 50, 60'000 / 1001.0, 60};
    return *std::ranges::min_element(kRates, {}, [frame_rate](double rate) { return std::abs(rate - frame_rate); });
}

void SetSize(LImageFormat& format, int32_t width, int32_t height, LRational aspect = {1, 1})
{
    format.SetFormatAndSize(format.pixelFormat, width, height);
    format.SetPixelAspect(aspect);
}

// Codecs divide pictures into blocks.
void RoundSize(LImageFormat& format, int32_t codec)
{
    const auto even = [](int32_t side) { return side + side % 2; };
    int32_t width = format.width, height = format.height;
    if (codec == kCodecMpeg2 || codec == kCodecMpeg1) {
        width = std::max(width / 16 * 16, 16);
        height = even(height);
    } else if (codec == kCodecRealVideo2) {
        width = std::max(width / 4 * 4, 4);
        height = std::max(height / 4 * 4, 4);
    } else if (codec != kCodecWmv8 && codec != kCodecHuffYuv) {
        width = even(width);
        height = even(height);
    } else {
        width = even(width);
    }
    SetSize(format, width, height, format.pixelAspect);
}

// H.263 has five sizes.
void SetThreeGpSize(const VideoOutputSettings::ThreeGp& film, LImageFormat& format)
{
    if (film.video_codec == kCodecH263)
        SetSize(format, film.width, film.height);
}

int64_t FindSoundBitrate(const VideoOutputSettings& settings, int32_t codec)
{
    constexpr int32_t kBitrates[] = {64, 128, 160, 192, 320}; // by quality
    switch (settings.format) {
    case VideoFormat::Avi:
        return settings.avi.audio_bitrate;
    case VideoFormat::Wmv:
        return settings.wmv.audio_bitrate;
    case VideoFormat::Mpg:
        return settings.mpg.audio_bitrate;
    case VideoFormat::ThreeGp:
        return settings.three_gp.audio_bitrate;
    case VideoFormat::DivX:
        return settings.divx.audio_bitrate;
    case VideoFormat::Xvid:
        return settings.xvid.audio_bitrate;
    case VideoFormat::Amv:
        return 64;
    default:
        break;
    }
    const QualitySettings& sound = settings.generic.audio;
    const int32_t bitrate = sound.use_quality_scale ? kBitrates[LKnownQuality(sound.quality_scale)] : sound.bitrate;
    return codec == kCodecVorbis ? std::max(bitrate, 48) : bitrate;
}

} // namespace

bool IsFilmFileFormat(VideoFormat format)
{
    return std::ranges::find(kMuxers, format, &Muxer::format) != std::end(kMuxers);
}

const char* GetMuxerName(const VideoOutputSettings& settings)
{
    if (IsForPsp(settings))
        return "psp";
    if (settings.generic.ipod && (settings.format == VideoFormat::Mp4 || settings.format == VideoFormat::M4v))
        return "ipod";
    if (settings.format == VideoFormat::Mpg && settings.mpg.video_codec == kCodecMpeg1)
        return "mpeg";
    return std::ranges::find(kMuxers, settings.format, &Muxer::format)->name;
}

FilmFileRates FindFilmRates(const VideoOutputSettings& settings, const LVideoDescription& film)
{
    constexpr int32_t kUsualQuality = 3;
    const int32_t codec = VideoCodecOf(settings);
    if (const EncoderProfile* const profile = FindProfile(settings))
        return {.average = profile->bitrate, .maximum = profile->max_bitrate, .buffer = profile->buffer_size};
    switch (settings.format) {
    case VideoFormat::Avi:
        return codec == kCodecHuffYuv
                   ? FilmFileRates()
                   : FindRates(codec == kCodecH264 ? settings.avi.h264 : settings.avi.mpeg4, codec, film);
    case VideoFormat::Wmv:
        return {.average = settings.wmv.average_bitrate, .maximum = settings.wmv.max_bitrate};
    case VideoFormat::Mpg:
        return {.average = settings.mpg.average_bitrate, .maximum = settings.mpg.max_bitrate};
    case VideoFormat::ThreeGp:
        if (codec == kCodecMpeg4)
            return FindRates(settings.three_gp.mpeg4, codec, film);
        if (settings.three_gp.custom_bitrate)
            return {.average = settings.three_gp.average_bitrate, .maximum = settings.three_gp.max_bitrate};
        return EstimateRates(codec, film, kUsualQuality);
    case VideoFormat::Amv:
        return {.quality = 4};
    case VideoFormat::Dv:
        return {};
    default:
        return FindRates(settings.generic.video, codec, film);
    }
}

void FitFilmToFormat(const VideoOutputSettings& settings, LVideoDescription& film)
{
    LImageFormat& format = film.format;
    const int32_t codec = VideoCodecOf(settings);
    const std::string_view muxer = GetMuxerName(settings);
    if (muxer == "psp" || muxer == "ipod")
        if (settings.generic.psp || settings.generic.ipod)
            SetSize(format, 320, 240);
    if (muxer == "psp")
        film.frameRate = kNtscRate;
    if (settings.format == VideoFormat::ThreeGp)
        SetThreeGpSize(settings.three_gp, format);
    if (muxer == "flv" || muxer == "avi" || muxer == "rm" || muxer == "swf")
        format.MakeSquarePixels();
    if (const EncoderProfile* const profile = FindProfile(settings)) {
        LImageSize size = {format.width, format.height};
        if (FitFrameSize(size, profile->max_size))
            SetSize(format, size.width, size.height);
        film.frameRate = std::min(film.frameRate, profile->max_frame_rate);
    }
    if (settings.format == VideoFormat::Amv) {
        SetSize(format, settings.amv.width, settings.amv.height);
        film.frameRate = FindAmvFrameRate(settings.amv.frame_rate);
    } else if (settings.format == VideoFormat::Dv) {
        film.frameRate = settings.dv.pal ? 25 : kNtscRate;
    } else {
        RoundSize(format, codec);
    }
    if (codec == kCodecMpeg1 || codec == kCodecMpeg2)
        film.frameRate = NearestMpegRate(film.frameRate);
    if (codec == kCodecFlashVideo)
        film.frameRate = std::min(film.frameRate, 255.0);
}

FilmFileSound FindFilmSound(const VideoOutputSettings& settings, int32_t sample_rate, uint8_t channels)
{
    const EncoderParams params = *settings.GetEncoderParams();
    const int32_t codec = params.audio_codec;
    const int64_t bitrate = FindSoundBitrate(settings, codec);
    if (codec == kCodecAmr)
        return {8000, 1, bitrate}; // counted in bits
    if (settings.format == VideoFormat::Amv)
        return {kAmvSampleRate, 1, bitrate * 1000, kAmvSampleRate / FindAmvFrameRate(settings.amv.frame_rate)};
    if (settings.format == VideoFormat::Mpg)
        sample_rate = settings.mpg.sample_rate;
    else if (settings.format == VideoFormat::Dv)
        sample_rate = 48000;
    else if (params.sample_rate > 0)
        sample_rate = params.sample_rate;
    if (settings.format == VideoFormat::Swf || settings.format == VideoFormat::Flv)
        sample_rate = sample_rate <= 22050 ? 22050 : 44100;

    int most_channels = codec == kCodecAac ? 8 : codec == kCodecAc3 ? 6 : 2;
    if (params.max_channels > 0)
        most_channels = std::min(most_channels, params.max_channels);
    if (params.channels > 0)
        channels = uint8_t(params.channels);
    if (codec == kCodecVorbis || codec == kCodecWma2 || settings.format == VideoFormat::Dv ||
        settings.format == VideoFormat::Mpg)
        channels = 2;
    channels = uint8_t(std::min<int>(channels, most_channels));

    int64_t bits = bitrate * 1000 / 2 * channels;
    if (codec == kCodecAac)
        bits = std::min<int64_t>(bits, int64_t(sample_rate * channels * 4.5));
    else if (codec == kCodecMp3)
        bits = std::min<int64_t>(bits, sample_rate <= 24000 ? 160'000 : 320'000);
    else if (codec == kCodecMp2)
        bits = std::min<int64_t>(bits, channels == 1 ? 192'000 : 384'000);
    return {sample_rate, channels, bits};
}
