/*
 * Opens an FFmpeg encoder for the pictures of a film file, as its settings ask. Open has the base
 * class prepare a codec context, fills in bitrates, group length, threads and tags, and ends with
 * OpenPrepared, which starts the encoder. Bitrates come from FindFilmRates in kilobits, and
 * SetRates turns them into the bits that FFmpeg counts. When a film is encoded twice, BeginPass
 * connects the passes through a PassStats once the rates are known. Options without a field in the
 * context gather in one AVDictionary, which the helpers extend through a reference.
 */
#include "media/filewriter/film_file_encoder.h"

#include "foundation/texts/format.h"
#include "media/ffmpeg_codecs.h"
#include "media/filewriter/film_file_format.h"
#include "platform/ffmpeg/ffmpeg.h"
#include "video/settings/encoder_params.h"

#include <algorithm>
#include <cerrno>
#include <cstring>

namespace {

// With another number of threads these two make another film: they have the same on every computer.
constexpr int kX264Threads = 12;
constexpr const char* kX265Params = "log-level=none:pools=8:frame-threads=3";

// The order of the branches matters: H.264 and H.265 never get to the quality scales, and VP8 and
// VP9 must be caught before the general one. With neither a quality nor an average, nothing is set
// and the encoder keeps its defaults.
void SetRates(AVCodecContext& codec, AVDictionary*& options, const FilmFileRates& rates, int32_t ours, int pass)
{
    const platform::FFmpegLibrary& ffmpeg = platform::FFmpeg();
    const int64_t average = rates.average * int64_t(1000);
    // A maximum below the average, 0 included, becomes twice the average: 2000 without a maximum
    // gives 4,000,000 bits per second.
    const int64_t maximum = (rates.maximum < rates.average ? 2 * rates.average : rates.maximum) * int64_t(1000);
    if (ours == kCodecH264 || ours == kCodecH265) {
        codec.bit_rate = average; // spread as the encoder finds best
    } else if (rates.quality >= 0 && (ours == kCodecVp8 || ours == kCodecVp9)) {
        ffmpeg.av_dict_set(&options, "crf", std::to_string(rates.quality).c_str(), 0);
        // For VP8 the bitrate is a ceiling above the constant quality. For VP9 a bitrate of 0
        // means that there is no ceiling.
        codec.bit_rate = ours == kCodecVp8 ? maximum : 0;
    } else if (rates.quality >= 0) {
        codec.flags |= AV_CODEC_FLAG_QSCALE;
        codec.global_quality = rates.quality * FF_QP2LAMBDA;
    } else if (average > 0) {
        codec.bit_rate = average;
        codec.rc_max_rate = maximum;
        // Without a size of its own the buffer lasts 0.7 seconds in a single pass and 1.5 when
        // encoding twice: at 2000 kilobits, 1,400,000 or 3,000,000 bits.
        codec.rc_buffer_size =
            int(rates.buffer > 0 ? rates.buffer * int64_t(1000) : average * (pass == 0 ? 7 : 15) / 10);
        const int64_t bits_per_picture = average * codec.time_base.num / codec.time_base.den;
        // At very low frame rates one picture needs more than that: at 1 picture a second, 2000
        // kilobits raise the buffer from 1,400,000 to 2,000,000 bits.
        codec.rc_buffer_size = int(std::max<int64_t>(codec.rc_buffer_size, bits_per_picture));
        codec.bit_rate_tolerance = int(std::max(maximum, bits_per_picture));
    }
}

// How often decoding can begin: as the person has chosen, or as suits the codec.
int FindGroupLength(const VideoOutputSettings& settings, int32_t ours)
{
    const QualitySettings& wish = settings.format == VideoFormat::Avi ? settings.avi.h264 : settings.generic.video;
    if (ours == kCodecH264 || ours == kCodecH265)
        return wish.use_keyframe_interval ? wish.keyframe_interval : -1;
    // With -1, Open leaves gop_size as it is. With 1, each picture is coded whole.
    return ours == kCodecRealVideo2 ? 1 : ours == kCodecMpeg4 ? 300 : ours == kCodecVp8 || ours == kCodecVp9 ? -1 : 12;
}

// Threads of VP8 wait for each other by trying again and again. Those that a small picture has no work for only take
// the processors from others.
int FindVp8ThreadCount(int width)
{
    constexpr int kWidthForEach = 240;
    return std::clamp(width / kWidthForEach, 1, ChooseCodecThreadCount(AV_CODEC_ID_VP8));
}

} // namespace

// Options with several values have colons between them.
static std::string Escape(const std::string& value)
{
    std::string escaped;
    for (const char letter : value) {
        // A bare colon in a path would end the value too early: C:\a has to become C\:\\a.
        if (strchr(":\\'", letter))
            escaped += '\\';
        escaped += letter;
    }
    return escaped;
}

bool FilmFileEncoder::BeginPass(
    int32_t codec, const FilmFileRates& rates, int pass, PassStats& stats, AVDictionary*& options)
{
    // H.264 and H.265 get past this even where a quality was chosen, because FindRates turns it
    // into an average and leaves rates.quality at -1.
    if (rates.quality >= 0 || rates.average == 0)
        return Fail("Only a film that is to have a certain bitrate can be encoded twice.");
    UseStats(pass, stats);
    if (codec != kCodecH264 && codec != kCodecH265)
        return true;
    const std::string path = stats.GetPath();
    if (path.empty())
        return Fail(LFormat("What the first pass learns can't be written down: %s.", strerror(errno)));
    // H.264 takes the path as an option of its own. For H.265, pass and path are appended to the
    // x265-params that Open has set, hence the colon in front and the escaping.
    if (codec == kCodecH264)
        platform::FFmpeg().av_dict_set(&options, "stats", path.c_str(), 0);
    else
        platform::FFmpeg().av_dict_set(
            &options, "x265-params", LFormat(":pass=%d:stats=%s", pass, Escape(path)).c_str(), AV_DICT_APPEND);
    return true;
}

bool FilmFileEncoder::Open(const LVideoDescription& film, const VideoOutputSettings& settings, bool has_global_header,
    int pass, PassStats* stats)
{
    const int32_t ours = settings.GetEncoderParams()->video_codec;
    AVCodecContext* const codec = Prepare(LGetFFmpegEncoderName(ours), film.format, film.frameRate);
    if (!codec)
        return false;
    AVDictionary* options = nullptr;
    const FilmFileRates rates = FindFilmRates(settings, film);
    SetRates(*codec, options, rates, ours, pass);
    // This has to come before BeginPass: without AV_DICT_APPEND it replaces the whole value, and
    // the pass and the path would be lost.
    if (ours == kCodecH265)
        platform::FFmpeg().av_dict_set(&options, "x265-params", kX265Params, 0);
    if (pass != 0 && stats && !BeginPass(ours, rates, pass, *stats, options)) {
        platform::FFmpeg().av_dict_free(&options);
        return false;
    }
    if (const int length = FindGroupLength(settings, ours); length > 0)
        codec->gop_size = length;
    if (ours == kCodecMpeg1)
        codec->mb_decision = FF_MB_DECISION_RD; // slower, and finer in as many bits
    if (ours == kCodecMpeg2)
        codec->max_b_frames = 2;
    if (settings.format == VideoFormat::DivX || settings.format == VideoFormat::Xvid)
        codec->profile = FF_PROFILE_MPEG4_ADVANCED_SIMPLE;
    if (settings.format == VideoFormat::Avi)
        codec->max_b_frames = 0; // such files hold pictures in the order in which they are shown
    if (ours == kCodecDv && !settings.dv.pal)
        codec->pix_fmt = AV_PIX_FMT_YUV411P; // of NTSC cameras
    if (ours == kCodecVp8 || ours == kCodecVp9) {
        platform::FFmpeg().av_dict_set(&options, "deadline", "good", 0);
        platform::FFmpeg().av_dict_set(&options, "cpu-used", "1", 0);
        platform::FFmpeg().av_dict_set(&options, "row-mt", "1", 0);
    }
    codec->thread_count = ours == kCodecH264  ? kX264Threads
                          : ours == kCodecVp8 ? FindVp8ThreadCount(codec->width)
                                              : ChooseCodecThreadCount(codec->codec_id);
    if (ours == kCodecMpeg1 || ours == kCodecMpeg2 || ours == kCodecMpeg4)
        codec->slices = kMpegSlices;
    // The container then keeps the codec's headers once for the whole stream, so the encoder hands
    // them over separately.
    if (has_global_header)
        codec->flags |= AV_CODEC_FLAG_GLOBAL_HEADER;
    // MPEG-4 in a plain AVI file gets the same tag as in an Xvid one, XVID.
    if (settings.format == VideoFormat::DivX || settings.format == VideoFormat::Xvid ||
        settings.format == VideoFormat::Avi)
        codec->codec_tag = ours == kCodecH264                     ? MKTAG('H', '2', '6', '4')
                           : ours == kCodecHuffYuv                ? MKTAG('H', 'F', 'Y', 'U')
                           : settings.format == VideoFormat::DivX ? MKTAG('D', 'I', 'V', 'X')
                                                                  : MKTAG('X', 'V', 'I', 'D');
    return OpenPrepared(options);
}
