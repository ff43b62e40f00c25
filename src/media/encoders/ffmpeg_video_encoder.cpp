/*
 * Feeds YUV420 pictures to an FFmpeg encoder and hands back its packets. A derived class calls
 * Prepare, adds its own settings and perhaps UseStats, then OpenPrepared, because the settings
 * must stand before the encoder opens. After that Encode sends pictures, GetPacket is called until
 * it returns false, and Flush ends the input so that GetPacket can fetch what is left. Times are
 * counted in steps of the time base, which FindTimeBase derives from the frame rate. Pictures are
 * lent to the encoder by reference, unless their pixel format has to be converted first.
 */
#include "media/encoders/ffmpeg_video_encoder.h"

#include "media/ffmpeg_codecs.h"
#include "media/ffmpeg_errors.h"
#include "platform/ffmpeg/ffmpeg.h"

#include <cmath>
#include <cstdio>
#include <deque>
#include <optional>
#include <sstream>

using platform::FFmpegPtr;

struct FFmpegVideoEncoder::Parts {
    const platform::FFmpegLibrary* ffmpeg = platform::GetFFmpegLibrary();
    FFmpegPtr<AVCodecContext> codec;
    FFmpegPtr<AVFrame> frame;
    FFmpegPtr<AVPacket> packet;
    FFmpegPtr<SwsContext> converter; // for encoders that don't take YUV420
    FFmpegPtr<AVFrame> converted;
    std::optional<OpenCodecCount> open;
    // Belongs to the caller of UseStats and has to outlive the calls of GetPacket, which append to
    // it.
    PassStats* stats_of_first_pass = nullptr; // to be filled
    std::string stats_for_second_pass;        // the encoder writes into them
    bool is_interlaced = false;
    bool is_flushed = false;
    int64_t last_step = INT64_MIN;         // the time of the last picture
    std::deque<int64_t> wanted_key_frames; // their times, until they are encoded

    int SendConverted()
    {
        AVFrame& to = *converted;
        // The unref below blanks these fields, and av_frame_get_buffer needs them, so they are set
        // for each picture. The buffer is new each time, too, because the encoder may still hold
        // the last one. After an error the remaining steps are skipped, but the frame is released
        // all the same.
        to.format = codec->pix_fmt;
        to.width = codec->width;
        to.height = codec->height;
        int error = ffmpeg->av_frame_get_buffer(&to, 0);
        if (error >= 0)
            error = ffmpeg->av_frame_copy_props(&to, frame.get());
        if (error >= 0)
            error = ffmpeg->sws_scale(
                converter.get(), frame->data, frame->linesize, 0, codec->height, to.data, to.linesize);
        if (error >= 0)
            error = ffmpeg->avcodec_send_frame(codec.get(), &to);
        ffmpeg->av_frame_unref(&to);
        return error;
    }
};

FFmpegVideoEncoder::FFmpegVideoEncoder() : m(new Parts) {}

FFmpegVideoEncoder::~FFmpegVideoEncoder() = default;

// The inverse of the rate as a fraction: 25 gives 1/25, and 30000/1001 gives 1001/30000.
LRational FindTimeBase(double frame_rate)
{
    const platform::FFmpegLibrary* const ffmpeg = platform::GetFFmpegLibrary();
    constexpr LRational kUsual = {1, 30};
    constexpr int kLargestTerm = 1'001'000;
    // Put as a negation so that NaN is turned away, too.
    if (!ffmpeg || !(frame_rate > 0))
        return kUsual;
    AVRational step = ffmpeg->av_d2q(1 / frame_rate, kLargestTerm);
    // A rate of 29.9701 gives 10000/299701, which is too fine. Cut to two decimals, 29.97, it
    // becomes 100/2997.
    if (step.den >= 65536) // more than MPEG-4 has room for
        step = ffmpeg->av_d2q(1 / (std::trunc(frame_rate * 100) / 100), kLargestTerm);
    // An infinite rate arrives here as 0/1 and gets the usual step instead.
    return step.num > 0 && step.den > 0 ? LRational{step.num, step.den} : kUsual;
}

AVCodecContext* FFmpegVideoEncoder::Prepare(const char* name, const LImageFormat& format, double frame_rate)
{
    const AVCodec* const encoder = m->ffmpeg ? m->ffmpeg->avcodec_find_encoder_by_name(name) : nullptr;
    if (!encoder) {
        Fail("FFmpeg has no encoder \"" + std::string(name) + "\" here.");
        return nullptr;
    }
    m->codec.reset(m->ffmpeg->avcodec_alloc_context3(encoder));
    const LRational step = FindTimeBase(frame_rate);
    m->codec->time_base = {step.num, step.den};
    m->codec->framerate = {step.den, step.num};
    // The encoder's first format is only a fallback: YUV420P wins wherever it stands in the list,
    // since it spares SendConverted.
    m->codec->pix_fmt = encoder->pix_fmts ? encoder->pix_fmts[0] : AV_PIX_FMT_YUV420P;
    for (const AVPixelFormat* each = encoder->pix_fmts; each && *each != AV_PIX_FMT_NONE; each++)
        if (*each == AV_PIX_FMT_YUV420P)
            m->codec->pix_fmt = *each;
    m->codec->width = format.width;
    m->codec->height = format.height;
    m->codec->sample_aspect_ratio = {format.pixelAspect.num, format.pixelAspect.den};
    m->codec->thread_count = 1;
    return m->codec.get();
}

bool FFmpegVideoEncoder::OpenPrepared(AVDictionary* options)
{
    // FFmpeg leaves the options that it didn't recognise in the dictionary, so it has to be freed
    // after success and failure alike.
    const int error = m->ffmpeg->avcodec_open2(m->codec.get(), nullptr, &options);
    m->ffmpeg->av_dict_free(&options);
    if (error < 0) {
        // Without a codec, Encode, Flush and GetPacket return false instead of using one that
        // never opened.
        m->codec.reset();
        return Fail("The encoder for the pictures doesn't open: " + DescribeFFmpegError(error) + ".");
    }
    m->frame.reset(m->ffmpeg->av_frame_alloc());
    m->packet.reset(m->ffmpeg->av_packet_alloc());
    // Counted only once it is open, so that a thread count asked for before doesn't include this
    // codec itself.
    m->open.emplace();
    const AVCodecContext& codec = *m->codec;
    if (codec.pix_fmt != AV_PIX_FMT_YUV420P) {
        m->converter.reset(m->ffmpeg->sws_getContext(codec.width, codec.height, AV_PIX_FMT_YUV420P, codec.width,
            codec.height, codec.pix_fmt, SWS_BICUBIC, nullptr, nullptr, nullptr));
        m->converted.reset(m->ffmpeg->av_frame_alloc());
    }
    return true;
}

const AVCodecContext* FFmpegVideoEncoder::GetCodec() const
{
    return m->codec.get();
}

void FFmpegVideoEncoder::MarkInterlaced()
{
    m->is_interlaced = true;
}

// What the film takes at least, with the coarsest pictures that there are. 0 for encoders that FFmpeg only calls.
static int64_t FindLeastBitrate(const std::string& stats, const AVCodecContext& codec)
{
    double bits = 0;
    int64_t count = 0;
    std::istringstream pictures(stats);
    for (std::string picture; std::getline(pictures, picture, ';');) {
        // Pieces that don't yield all six values are passed over and don't count as pictures.
        int type, whole_blocks, changed_blocks, movement, rest;
        double coarseness;
        if (sscanf(picture.c_str(), " in:%*d out:%*d type:%d q:%lf itex:%d ptex:%d mv:%d misc:%d", &type, &coarseness,
                &whole_blocks, &changed_blocks, &movement, &rest) != 6)
            continue;
        // The factors may be negative in FFmpeg, where the sign selects a formula; only their size
        // matters here.
        const double factor = type == AV_PICTURE_TYPE_I   ? std::abs(codec.i_quant_factor)
                              : type == AV_PICTURE_TYPE_B ? std::abs(codec.b_quant_factor)
                                                          : 1;
        const double coarsest = codec.qmax * FF_QP2LAMBDA * factor;
        // Only the bits for blocks shrink as the picture gets coarser; movement and the rest stay.
        // With qmax 31 and a picture made at 2 * FF_QP2LAMBDA, 10000 bits shrink to 10000 * 2 /
        // 31, about 645.
        bits += coarseness * (double(whole_blocks) + changed_blocks + 1) / coarsest + movement + rest;
        count++;
    }
    // Average bits of a picture times pictures a second: 1045 bits at 25/1 make 26125.
    return count > 0 ? int64_t(bits / double(count) * codec.framerate.num / codec.framerate.den) : 0;
}

// FFmpeg 5 frees memory twice, and the program ends, when a second pass can't come down to its bitrate.
static void AvoidTooLowBitrate(const std::string& stats, AVCodecContext& codec)
{
    const int64_t least = FindLeastBitrate(stats, codec);
    if (least == 0)
        return;
    codec.max_qdiff = codec.qmax; // otherwise short films don't get that coarse
    // Five percent above the least: 100000 becomes 105000. This comes before the limits below,
    // which build on the raised bitrate.
    codec.bit_rate = std::max(codec.bit_rate, least + least / 20);
    if (codec.rc_max_rate == 0)
        return;
    // At 1000000 bits a second and a step of 1/25, two pictures are 80000 bits. The buffer gets at
    // least that, and the peak rate is never below the average.
    const int64_t two_pictures = 2 * codec.bit_rate * codec.time_base.num / codec.time_base.den;
    codec.rc_max_rate = std::max(codec.rc_max_rate, codec.bit_rate);
    codec.rc_buffer_size = int(std::max<int64_t>(codec.rc_buffer_size, two_pictures));
}

// Call it between Prepare and OpenPrepared, with the bitrate and its limits already set, because
// the second pass may raise them.
void FFmpegVideoEncoder::UseStats(int pass, PassStats& stats)
{
    m->codec->flags |= pass == 1 ? AV_CODEC_FLAG_PASS1 : AV_CODEC_FLAG_PASS2;
    if (pass == 1) {
        m->stats_of_first_pass = &stats;
    } else {
        AvoidTooLowBitrate(stats.text, *m->codec);
        m->stats_for_second_pass = stats.text;
        // Points into the member's own memory, so that string must not be changed while the codec
        // uses it.
        m->codec->stats_in = m->stats_for_second_pass.data();
    }
}

LRational FFmpegVideoEncoder::GetTimeBase() const
{
    return m->codec ? LRational{m->codec->time_base.num, m->codec->time_base.den} : LRational{0, 1};
}

// Rounds to the nearest step: 1000 ms at 1001/30000 are 29.97 steps, thus 30. Two close times can
// end on the same step.
int64_t CountSteps(int64_t milliseconds, LRational time_base)
{
    const platform::FFmpegLibrary* const ffmpeg = platform::GetFFmpegLibrary();
    return ffmpeg ? ffmpeg->av_rescale_q(milliseconds, {1, 1000}, {time_base.num, time_base.den}) : 0;
}

SharedPicture SharePicture(LVideoFrame& frame)
{
    const auto picture = std::make_shared<LImageBuffer>();
    picture->MoveFrom(frame.GetImage());
    return picture;
}

// FFmpeg calls this when the last reference to the buffer is gone. It gives up one share; the
// picture lives on while others hold it.
static void ReturnPicture(void* picture, uint8_t*)
{
    delete static_cast<SharedPicture*>(picture);
}

bool FFmpegVideoEncoder::Encode(LVideoFrame& frame)
{
    const int64_t step = CountSteps(frame.GetTime(), GetTimeBase());
    return Encode(SharePicture(frame), step, frame.GetFlags() & LVideoFrame::kWantsKeyFrame);
}

bool FFmpegVideoEncoder::Encode(SharedPicture picture, int64_t step, bool is_key_frame)
{
    if (!m->codec || m->is_flushed)
        return false;
    const LImageFormat& format = picture->GetFormat();
    if (!picture->IsValid() || format.pixelFormat != LPixelFormat::YUV420 || format.width != m->codec->width ||
        format.height != m->codec->height)
        return Fail("A picture has another size than the film.");
    // The encoder needs rising times. A picture on the same step as the last, or an earlier one,
    // is left out, which doesn't count as a failure.
    if (step <= m->last_step)
        return true;
    m->last_step = step;
    if (is_key_frame)
        m->wanted_key_frames.push_back(step);

    AVFrame& frame = *m->frame;
    frame.format = AV_PIX_FMT_YUV420P;
    frame.width = format.width;
    frame.height = format.height;
    frame.pts = step;
    // NONE leaves the kind of picture to the encoder.
    frame.pict_type = is_key_frame ? AV_PICTURE_TYPE_I : AV_PICTURE_TYPE_NONE;
    frame.interlaced_frame = frame.top_field_first = m->is_interlaced;
    for (int plane = 0; plane < 3; plane++) {
        frame.data[plane] = const_cast<uint8_t*>(picture->GetData(plane)); // only read
        frame.linesize[plane] = int(picture->GetStride(plane));
    }
    // The encoder looks at pictures until it has no more use for them.
    const size_t size = format.GetByteSize();
    // Takes a share of the picture, so that its planes outlive this call. The flag makes FFmpeg
    // copy before it would write into them.
    frame.buf[0] = m->ffmpeg->av_buffer_create(
        frame.data[0], size, ReturnPicture, new SharedPicture(std::move(picture)), AV_BUFFER_FLAG_READONLY);
    // An encoder that is full refuses a picture until its packets are fetched, and that counts as
    // an error here.
    const int error = m->converter ? m->SendConverted() : m->ffmpeg->avcodec_send_frame(m->codec.get(), &frame);
    m->ffmpeg->av_frame_unref(&frame);
    return error >= 0 || Fail("A picture can't be encoded: " + DescribeFFmpegError(error) + ".");
}

bool FFmpegVideoEncoder::Flush()
{
    if (!m->codec || m->is_flushed)
        return false;
    // A null frame tells the encoder that no more pictures come; it can be sent only once.
    m->is_flushed = true;
    return m->ffmpeg->avcodec_send_frame(m->codec.get(), nullptr) >= 0;
}

// FFmpeg tells the kind of a picture beside the packet.
static uint32_t FindFlags(const platform::FFmpegLibrary& ffmpeg, const AVPacket& packet)
{
    size_t size = 0;
    const uint8_t* const facts = ffmpeg.av_packet_get_side_data(&packet, AV_PKT_DATA_QUALITY_STATS, &size);
    // The fifth byte holds the picture's type, hence the test of the size. Without it, neither the
    // P nor the B flag is set.
    const int kind = facts && size > 4 ? facts[4] : 0;
    return (packet.flags & AV_PKT_FLAG_KEY ? EncodedPacket::kKeyFrame : 0) |
           (kind == AV_PICTURE_TYPE_P ? EncodedPacket::kPPicture : 0) |
           (kind == AV_PICTURE_TYPE_B ? EncodedPacket::kBPicture : 0);
}

bool FFmpegVideoEncoder::GetPacket(EncodedPacket& packet)
{
    if (!m->codec)
        return false;
    const int error = m->ffmpeg->avcodec_receive_packet(m->codec.get(), m->packet.get());
    // Most encoders tell what they have learnt with each packet, some only at the end.
    const bool is_news =
        error >= 0 || (error == AVERROR_EOF && m->stats_of_first_pass && m->stats_of_first_pass->text.empty());
    // Stands before the returns below, or stats told only at the end would be lost. Since text
    // must be empty at the end, they aren't added twice.
    if (is_news && m->stats_of_first_pass && m->codec->stats_out)
        m->stats_of_first_pass->text += m->codec->stats_out;
    if (error == AVERROR(EAGAIN) || error == AVERROR_EOF)
        return false;
    if (error < 0)
        return Fail("A picture can't be encoded: " + DescribeFFmpegError(error) + ".");
    const AVPacket& made = *m->packet;
    packet.pts = made.pts;
    packet.dts = made.dts;
    packet.duration = 1;
    packet.timeBase = GetTimeBase();
    packet.flags = FindFlags(*m->ffmpeg, made);
    // Only the oldest wish is compared, which relies on wanted pictures coming out in the order in
    // which they went in.
    if (!m->wanted_key_frames.empty() && m->wanted_key_frames.front() == made.pts) {
        packet.flags |= EncodedPacket::kWantedKeyFrame;
        m->wanted_key_frames.pop_front();
    }
    packet.data.assign(made.data, made.data + made.size);
    m->ffmpeg->av_packet_unref(m->packet.get());
    return true;
}
