/*
 * Decides what a film file's settings mean for its pictures and sound: the muxer, the size and
 * frame rate, the bitrates, and the sample rate and channels. The public functions are independent
 * of each other and keep no state; they work from the settings and from what is known of the film.
 * They share small helpers that recognise special cases, such as players with fixed sizes or DivX
 * and Xvid profiles, and those cases are asked about before the general rules. Bitrates of
 * pictures stay in kilobits here, while those of sound leave as bits.
 */
#include "media/filewriter/film_file_format.h"

#include "video/settings/encoder_params.h"
#include "video/settings/encoder_profiles.h"

#include <algorithm>
#include <cmath>
#include <iterator>

namespace {

constexpr double kNtscRate = 30'000 / 1001.0;
constexpr int32_t kAmvSampleRate = 22050;

int32_t VideoCodecOf(const VideoOutputSettings& settings)
{
    return settings.GetEncoderParams()->video_codec;
}

// The next lower rate at which a picture lasts a whole number of samples: each has a piece of sound of its own.
int32_t FindAmvFrameRate(int32_t frame_rate)
{
    // 16 leaves a remainder and falls to 15, where a picture lasts 22050 / 15 = 1470 samples. 1
    // divides everything, so the search ends there at the latest, and lower rates become 1.
    while (frame_rate > 1 && kAmvSampleRate % frame_rate != 0)
        frame_rate--;
    return std::max(frame_rate, 1);
}

// The flag counts for MP4 and M4V alone, and not with H.264, where it has no effect.
bool IsForPsp(const VideoOutputSettings& settings)
{
    return settings.generic.psp && VideoCodecOf(settings) != kCodecH264 &&
           (settings.format == VideoFormat::Mp4 || settings.format == VideoFormat::M4v);
}

bool IsForIpod(const VideoOutputSettings& settings)
{
    return settings.generic.ipod && (settings.format == VideoFormat::Mp4 || settings.format == VideoFormat::M4v);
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

// Kilobits per second that H.264 and HEVC need for pictures of this size and rate.
int32_t EstimateH264Bitrate(const LVideoDescription& film, int32_t quality)
{
    struct Need {
        double pixels;
        double at_30; // pictures a second
        double at_60;
    };
    // A size between two rows lies on the line between them, by its number of pixels. The row of
    // zeros lets small pictures scale down towards nothing. The search stops at the last row, so
    // larger pictures follow the line of the last two rows further up.
    constexpr Need kNeeds[] = {{0, 0, 0}, {230'400, 1024, 1536}, {409'920, 2560, 4096}, {921'600, 5120, 7680},
        {2'073'600, 8192, 12'288}, {3'686'400, 16'384, 24'576}, {8'294'400, 35'840, 54'272}};
    constexpr double kShares[] = {0.25, 0.5, 0.75, 1, 1.5}; // by quality
    const double pixels = double(film.format.width) * film.format.height;
    const Need* more = &kNeeds[1];
    while (more->pixels < pixels && more + 1 != std::end(kNeeds))
        more++;
    const Need& less = more[-1];
    const double place = (pixels - less.pixels) / (more->pixels - less.pixels);
    const double at_30 = std::lerp(less.at_30, more->at_30, place);
    const double at_60 = std::lerp(less.at_60, more->at_60, place);
    // 1280 x 720 has 921,600 pixels and needs 5120 at 30 pictures a second. At 24 this shrinks to
    // 4096, at 45 it is halfway to 7680, which is 6400, and above 60 it grows no more.
    const double bitrate = film.frameRate > 30 ? std::lerp(at_30, at_60, (std::min(film.frameRate, 60.0) - 30) / 30)
                                               : at_30 * film.frameRate / 30;
    return int32_t(std::ceil(bitrate) * kShares[LKnownQuality(quality)]);
}

// For H.264 and H.265 a chosen quality becomes an average, and the quality stays at -1; this lets
// such films be encoded twice. Other codecs get a number on their own scale beside the estimated
// bitrates, of which SetRates still uses the maximum for VP8.
FilmFileRates FindRates(const QualitySettings& wish, int32_t codec, const LVideoDescription& film)
{
    if (codec == kCodecH264 || codec == kCodecH265) {
        constexpr double kAsEncoded = 1.024 * 1.1; // a kilobit is 1024 bits here, and there is some room
        const int32_t bitrate = wish.use_quality_scale ? EstimateH264Bitrate(film, wish.quality_scale) : wish.bitrate;
        // 5120 becomes 5767.
        return {.average = int32_t(bitrate * kAsEncoded)};
    }
    if (!wish.use_quality_scale)
        return {.average = wish.bitrate};
    FilmFileRates rates = EstimateRates(codec, film, wish.quality_scale);
    rates.quality = GetCodecQualityScale(codec, wish.quality_scale);
    return rates;
}

// RealMedia files have room for 64 KB in a picture.
FilmFileRates FitRealMedia(FilmFileRates rates, double frame_rate)
{
    // 520,000 bits are 65,000 bytes, just below the 65,536 that there is room for.
    constexpr int32_t kLargestPicture = 520; // kilobits
    rates.average = std::min(rates.average, int32_t(kLargestPicture * frame_rate));
    // The buffer lasts 0.7 seconds but holds no more than one largest picture: 350 at an average
    // of 500, and 520 at 1000.
    rates.buffer = std::min(rates.average * 7 / 10, kLargestPicture);
    return rates;
}

// MPEG-1 and MPEG-2 know no others.
double NearestMpegRate(double frame_rate)
{
    constexpr double kRates[] = {24'000 / 1001.0, 24, 25, kNtscRate, 30, 50, 60'000 / 1001.0, 60};
    // Of two rates equally near, the lower wins, because min_element keeps the first: 40 becomes
    // 30 and not 50.
    return *std::ranges::min_element(kRates, {}, [frame_rate](double rate) { return std::abs(rate - frame_rate); });
}

void SetSize(LImageFormat& format, int32_t width, int32_t height, LRational aspect = {1, 1})
{
    format.SetFormatAndSize(format.pixelFormat, width, height);
    format.SetPixelAspect(aspect);
}

// Codecs divide pictures into blocks. Some can't have parts of them.
void RoundSize(LImageFormat& format, int32_t codec)
{
    const auto even = [](int32_t side) { return side + side % 2; };
    // Cutting goes down to whole blocks but leaves at least one: with blocks of 16, 854 becomes
    // 848 and 10 becomes 16. Making a side even goes up instead, from 479 to 480.
    const auto cut = [](int32_t side, int32_t block) { return std::max(side / block * block, block); };
    LImageSize size = {format.width, format.height};
    switch (codec) {
    case kCodecMpeg2:
        size = {cut(size.width, 16), even(size.height)};
        break;
    case kCodecRealVideo2:
        size = {cut(size.width, 4), cut(size.height, 4)};
        break;
    case kCodecMpeg4:
    case kCodecH264:
    case kCodecH265:
        size = {even(size.width), even(size.height)};
        break;
    case kCodecWmv8:
    case kCodecHuffYuv:
        size.width = even(size.width);
        break;
    default:
        break;
    }
    // The aspect has to be passed on, since SetSize makes pixels square without it.
    SetSize(format, size.width, size.height, format.pixelAspect);
}

// H.263 has five sizes.
void SetThreeGpSize(const VideoOutputSettings::ThreeGp& film, LImageFormat& format)
{
    if (film.video_codec == kCodecH263)
        SetSize(format, film.width, film.height);
}

// The result is in kilobits per second, except with AMR, where FindFilmSound takes the number as
// bits.
int32_t FindSoundBitrate(const VideoOutputSettings& settings)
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
    return sound.use_quality_scale ? kBitrates[LKnownQuality(sound.quality_scale)] : sound.bitrate;
}

bool IsForOldFlash(const EncoderParams& params)
{
    return params.video_codec == kCodecFlashVideo;
}

int32_t FindSampleRate(const VideoOutputSettings& settings, const EncoderParams& params, int32_t of_film)
{
    if (settings.format == VideoFormat::Mpg)
        return settings.mpg.sample_rate;
    if (settings.format == VideoFormat::Dv)
        return 48000;
    // Sound at 48000 gets 44100, at 16000 it gets 22050, and at 8000 it gets 11025, or 22050 in
    // SWF.
    if (IsForOldFlash(params)) // which knows three
        return of_film > 22050 ? 44100 : of_film > 11025 || settings.format == VideoFormat::Swf ? 22050 : 11025;
    if (params.audio_codec == kCodecVorbis) // knows no bitrates above
        return std::min(of_film, 48000);
    return params.sample_rate > 0 ? params.sample_rate : of_film;
}

uint8_t FindChannels(const VideoOutputSettings& settings, const EncoderParams& params, uint8_t of_film)
{
    const int32_t codec = params.audio_codec;
    if (codec == kCodecVorbis || settings.format == VideoFormat::Dv || settings.format == VideoFormat::Mpg)
        return 2;
    if (params.channels > 0 && !IsForOldFlash(params))
        return uint8_t(params.channels);
    const int most = codec == kCodecAac || codec == kCodecAc3 ? 6 : 2;
    // Six channels stay six in AAC and AC-3, unless the codec's parameters allow fewer. With other
    // codecs they become two at most.
    return uint8_t(std::min<int>({of_film, most, params.max_channels > 0 ? params.max_channels : most}));
}

// Bitrates are those of two channels, except where the person has chosen both together.
int64_t FindSoundBits(
    const VideoOutputSettings& settings, int32_t codec, int64_t bitrate, int32_t sample_rate, uint8_t channels)
{
    const bool is_stereo = channels == 2;
    // 128,000 for two channels become 384,000 for six and 64,000 for one.
    const int64_t bits = settings.format == VideoFormat::Avi ? bitrate : bitrate / 2 * channels;
    if (settings.format == VideoFormat::Swf) {
        const int64_t least = sample_rate > 22050 ? (is_stereo ? 112'000 : 64'000) : (is_stereo ? 48'000 : 32'000);
        return std::clamp<int64_t>(bits, least, sample_rate > 22050 ? 320'000 : 160'000);
    }
    switch (codec) {
    case kCodecAac:
        // This is 4.5 bits for each sample: one channel at 8000 Hz gets 36,000 at most.
        return std::min(bits, int64_t(sample_rate * channels * 4.5));
    case kCodecMp3:
        return std::min<int64_t>(bits, sample_rate > 24000 ? 320'000 : 160'000);
    case kCodecVorbis:
        // At 44100 Hz the range is 46,000 to 308,700, and at 8000 Hz it is 12,000 to 56,000. The
        // lower end has to stay below the upper one, as clamp requires.
        return std::clamp<int64_t>(bits, std::min(sample_rate * 3 / 2, 46'000), sample_rate * 7);
    default:
        return bits;
    }
}

} // namespace

// The muxer's name doubles as the answer: a null pointer means no.
bool IsFilmFileFormat(VideoFormat format)
{
    return GetFilmFormat(format).muxer;
}

bool NeedsSound(const VideoOutputSettings& settings)
{
    return settings.format == VideoFormat::Amv || IsForPsp(settings);
}

const char* GetMuxerName(const VideoOutputSettings& settings)
{
    // The PSP is asked about first, so a film with both flags goes by it, unless H.264 rules it
    // out.
    if (IsForPsp(settings))
        return "psp";
    if (IsForIpod(settings))
        return "ipod";
    if (settings.format == VideoFormat::Mpg && settings.mpg.video_codec == kCodecMpeg1)
        return "mpeg";
    return GetFilmFormat(settings.format).muxer;
}

FilmFileRates FindFilmRates(const VideoOutputSettings& settings, const LVideoDescription& film)
{
    constexpr int32_t kUsualQuality = 3;
    const int32_t codec = VideoCodecOf(settings);
    // A profile's numbers replace whatever else the settings say of bitrates, so it comes before
    // the formats.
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
    case VideoFormat::Rm:
        return FitRealMedia(FindRates(settings.generic.video, codec, film), film.frameRate);
    default:
        return FindRates(settings.generic.video, codec, film);
    }
}

// The order matters. Sizes that a player, a codec or a profile dictates come before RoundSize,
// because they need not fit the codec's blocks. AMV and DV skip the rounding: AMV takes size and
// rate from its settings, while DV changes the rate alone. The limits that codecs and RealMedia
// set on the frame rate come last, so that they apply to the rate chosen by then.
void FitFilmToFormat(const VideoOutputSettings& settings, LVideoDescription& film)
{
    LImageFormat& format = film.format;
    const int32_t codec = VideoCodecOf(settings);
    // A string_view can't be made from null, so the format has to be one that IsFilmFileFormat
    // accepts.
    const std::string_view muxer = GetMuxerName(settings);
    if (IsForPsp(settings) || IsForIpod(settings))
        SetSize(format, 320, 240);
    if (IsForPsp(settings))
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
        // FindFilmSound calls the same function with the same setting, so that a piece of sound
        // lasts as long as its picture.
        film.frameRate = FindAmvFrameRate(settings.amv.frame_rate);
    } else if (settings.format == VideoFormat::Dv) {
        film.frameRate = settings.dv.pal ? 25 : kNtscRate;
    } else {
        RoundSize(format, codec);
    }
    if (codec == kCodecMpeg1 || codec == kCodecMpeg2)
        film.frameRate = NearestMpegRate(film.frameRate);
    // 29.97 becomes 30, and a rate below 0.5 becomes 1 instead of 0.
    if (settings.format == VideoFormat::Rm) // has room for whole numbers only
        film.frameRate = std::max(std::round(film.frameRate), 1.0);
    if (codec == kCodecFlashVideo)
        film.frameRate = std::min(film.frameRate, 255.0);
}

// AMR and AMV have a fixed rate and one channel and return early. For the others the sample rate
// comes first, then the channels, then the bits, whose limits depend on both.
SoundEncoding FindFilmSound(const VideoOutputSettings& settings, int32_t sample_rate, uint8_t channels)
{
    const EncoderParams params = *settings.GetEncoderParams();
    const int32_t codec = params.audio_codec;
    const int64_t bitrate = FindSoundBitrate(settings);
    if (codec == kCodecAmr)
        return {8000, 1, bitrate}; // counted in bits
    // The last value is the number of samples to a picture: 1470 at 15 pictures a second.
    if (settings.format == VideoFormat::Amv)
        return {kAmvSampleRate, 1, bitrate * 1000, kAmvSampleRate / FindAmvFrameRate(settings.amv.frame_rate)};
    sample_rate = FindSampleRate(settings, params, sample_rate);
    channels = FindChannels(settings, params, channels);
    const int64_t bits = FindSoundBits(settings, codec, bitrate * 1000, sample_rate, channels);
    const bool has_quality = codec == kCodecVorbis && params.audio.use_quality_scale;
    return {sample_rate, channels, bits, 0, has_quality ? GetCodecQualityScale(codec, params.audio.quality_scale) : -1};
}
