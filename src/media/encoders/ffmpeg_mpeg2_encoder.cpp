/*
 * Sets up FFmpeg's MPEG-2 encoder, with strict limits for DVDs and looser ones for other players.
 * Open checks the settings, has the base class prepare the codec, fills in rates, buffer and
 * groups, and then opens it; the codec's fields must be set before that last step. SetGroupTime
 * works on finished packets, so that a stream joined from several encoders can have continuous
 * times.
 */
#include "media/encoders/ffmpeg_mpeg2_encoder.h"

#include "foundation/texts/format.h"
#include "media/ffmpeg_codecs.h"
#include "platform/ffmpeg/ffmpeg.h"

#include <algorithm>

static constexpr int kPalHeight = 576;
static constexpr int kNtscHeight = 480;

// Bits by which a film goes astray from its average before the encoder corrects itself. Little, because several do so.
static constexpr int64_t kDvdTolerance = 1'000'000;

int GetDvdGroupLength(const LImageFormat& format)
{
    return format.height == kPalHeight ? 15 : 18;
}

static bool IsDvdFormat(const LImageFormat& format, LRational time_base)
{
    return format.width == 720 && ((format.height == kPalHeight && time_base == LRational{1, 25}) ||
                                      (format.height == kNtscHeight && time_base == LRational{1001, 30000}));
}

void SetGroupTime(EncodedPacket& packet, int64_t picture)
{
    constexpr uint8_t kGroupStart[] = {0, 0, 1, 0xB8};
    const auto group = std::ranges::search(packet.data, kGroupStart);
    // The start code and the time take four bytes each. Without a start code the search gives an
    // empty range at the end, so the distance is 0 and the packet stays as it is.
    if (packet.data.end() - group.begin() < 8)
        return;
    // Rounded to whole pictures: 30000/1001 gives 30500 / 1001 = 30.
    const int64_t rate = (packet.timeBase.den + packet.timeBase.num / 2) / packet.timeBase.num;
    const int64_t seconds = picture / rate;
    const uint32_t marker = 1;
    // From the top: a zero bit, 5 bits of hours, 6 of minutes, the marker, 6 of seconds and 6 of
    // pictures. At 25 pictures a second, picture 4,010 lies at 160 seconds, so it gets 0:02:40 and
    // picture 10. The hours begin again after 24.
    const uint32_t time =
        seconds / 3600 % 24 << 26 | seconds / 60 % 60 << 20 | marker << 19 | seconds % 60 << 13 | picture % rate << 7;
    uint8_t* const place = &*group.end();
    place[0] = time >> 24;
    place[1] = time >> 16;
    place[2] = time >> 8;
    // Only the lowest bit of the picture number falls into this byte; the other seven bits are
    // kept.
    place[3] = (time & 0x80) | (place[3] & 0x7F); // behind the time stands whether the group is closed
}

// The codec frees it.
static uint16_t* MakeMatrix(int detail_step)
{
    constexpr int kCount = 64;
    constexpr uint16_t kMeanBrightness = 8; // the format has no other
    auto* const matrix = static_cast<uint16_t*>(platform::GetFFmpegLibrary()->av_malloc(kCount * sizeof(uint16_t)));
    if (matrix) {
        std::fill_n(matrix, kCount, detail_step);
        matrix[0] = kMeanBrightness;
    }
    return matrix;
}

bool FFmpegMpeg2Encoder::Open(const LVideoDescription& film, const Mpeg2Settings& settings)
{
    const LRational time_base = FindTimeBase(film.frameRate);
    if (settings.max_bitrate > Mpeg2Settings::kHighestBitrate)
        return Fail(LFormat("DVD players take at most %d kbit/s.", Mpeg2Settings::kHighestBitrate));
    if (settings.is_dvd && !IsDvdFormat(film.format, time_base))
        return Fail("DVD players don't know this size or frame rate.");
    AVCodecContext* const codec = Prepare("mpeg2video", film.format, film.frameRate);
    if (!codec)
        return false;

    codec->bit_rate = settings.average_bitrate * int64_t(1000);
    codec->rc_max_rate = settings.max_bitrate * int64_t(1000);
    const int64_t bits_per_picture = codec->bit_rate * time_base.num / time_base.den;
    // Never less than an average picture takes: at 4,000 kbit/s and 25 pictures a second that is
    // 160,000 bits, so on a DVD kDvdTolerance decides.
    codec->bit_rate_tolerance = int(std::max(settings.is_dvd ? kDvdTolerance : codec->rc_max_rate, bits_per_picture));
    codec->max_b_frames = settings.max_b_frames;
    if (settings.detail_step != 0) {
        codec->intra_matrix = MakeMatrix(settings.detail_step);
        codec->inter_matrix = MakeMatrix(settings.detail_step);
    }

    AVDictionary* options = nullptr;
    const platform::FFmpegLibrary& ffmpeg = *platform::GetFFmpegLibrary();
    if (settings.is_dvd) {
        codec->rc_buffer_size = kDvdBuffer;
        // DvdVideoEncoder passes what earlier pictures have left in the buffer when it encodes a
        // turn anew.
        codec->rc_initial_buffer_occupancy = int(settings.buffer_level);
        // Groups are equally long only with all of these.
        codec->gop_size = GetDvdGroupLength(film.format);
        codec->flags |= AV_CODEC_FLAG_CLOSED_GOP;
        // So high a threshold keeps changes of scene from starting groups of their own.
        ffmpeg.av_dict_set(&options, "sc_threshold", "1000000000", 0);
        ffmpeg.av_dict_set(&options, "mpv_flags", "+strict_gop", 0);
        // The finest quantiser that there is. FFmpeg's own limit leaves much of a high bitrate unused.
        ffmpeg.av_dict_set(&options, "lmin", std::to_string(FF_QP2LAMBDA).c_str(), 0);
    } else {
        // Room for 0.7 seconds at the average rate, but at least for one average picture. 4,000
        // kbit/s give 2,800,000 bits, of which 2,100,000 are there at the start.
        codec->rc_buffer_size = int(std::max(codec->bit_rate * 7 / 10, bits_per_picture));
        codec->rc_initial_buffer_occupancy = codec->rc_buffer_size / 4 * 3;
        codec->gop_size = 12;
    }
    if (settings.is_interlaced) {
        codec->flags |= AV_CODEC_FLAG_INTERLACED_DCT | AV_CODEC_FLAG_INTERLACED_ME;
        MarkInterlaced();
    }
    // A pass without a place for its statistics is encoded like a single one. With a pass,
    // DvdVideoEncoder has just one worker, so the threads have to be inside the codec.
    if (settings.pass != 0 && settings.stats) {
        codec->thread_count = ChooseCodecThreadCount(AV_CODEC_ID_MPEG2VIDEO);
        codec->slices = kMpegSlices;
        UseStats(settings.pass, *settings.stats);
    }
    return OpenPrepared(options);
}
