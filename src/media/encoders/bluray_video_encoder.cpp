#include "media/encoders/bluray_video_encoder.h"

#include "foundation/texts/format.h"
#include "platform/ffmpeg/ffmpeg.h"

#include <algorithm>
#include <cmath>

static constexpr int kPlayersBuffer = 20'000'000; // bits

bool BlurayVideoEncoder::Open(const LVideoDescription& film, int average_bitrate, bool is_interlaced)
{
    AVCodecContext* const codec = Prepare("libx264", film.format, film.frameRate);
    if (!codec)
        return false;
    codec->bit_rate = std::min(average_bitrate, kHighestBitrate) * int64_t(1000);
    codec->rc_max_rate = kHighestBitrate * int64_t(1000);
    codec->rc_buffer_size = kPlayersBuffer;
    codec->thread_count = 0; // it takes more than there are processors, because some of them wait for others
    codec->color_range = AVCOL_RANGE_MPEG;
    codec->color_primaries = AVCOL_PRI_BT709;
    codec->color_trc = AVCOL_TRC_BT709;
    codec->colorspace = AVCOL_SPC_BT709;

    // Players know high definition at 25 and 29.97 pictures a second only interlaced. Such a stream may hold whole
    // pictures.
    const bool is_whole = film.frameRate >= 25 && !is_interlaced;
    const std::string wishes =
        LFormat("bluray-compat=1:level=4.1:slices=4:nal-hrd=vbr:aud=1:open-gop=0:keyint=%d:tff=%d:fake-interlaced=%d",
            int(std::lround(film.frameRate)), is_interlaced, is_whole);
    if (is_interlaced)
        MarkInterlaced();
    AVDictionary* options = nullptr;
    const platform::FFmpegLibrary& ffmpeg = platform::FFmpeg();
    ffmpeg.av_dict_set(&options, "preset", "veryfast", 0);
    ffmpeg.av_dict_set(&options, "forced-idr", "1", 0);
    ffmpeg.av_dict_set(&options, "x264-params", wishes.c_str(), 0);
    return OpenPrepared(options);
}
