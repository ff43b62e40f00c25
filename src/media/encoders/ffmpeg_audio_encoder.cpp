/*
 * Collects interleaved floats and turns them into packets with an FFmpeg encoder. Write and Flush
 * only change the queue and a flag; the encoding happens in GetPacket, which feeds the encoder
 * whenever that asks for more. So a caller writes, then calls GetPacket until it is false, and
 * does so once more after Flush to get the rest. Open must succeed before any of this.
 */
#include "media/encoders/ffmpeg_audio_encoder.h"

#include "media/ffmpeg_errors.h"
#include "platform/ffmpeg/ffmpeg.h"
#include "sound/pcm_samples.h"

#include <algorithm>

using platform::FFmpegPtr;

struct FFmpegAudioEncoder::Parts {
    const platform::FFmpegLibrary* ffmpeg = platform::GetFFmpegLibrary();
    FFmpegPtr<AVCodecContext> codec;
    FFmpegPtr<AVFrame> frame;
    FFmpegPtr<AVPacket> packet;
    std::vector<float> samples; // interleaved, not encoded yet
    // Counted in samples of one channel, and below 0 while the silence from BeginWithSilence is
    // being encoded.
    int64_t position = 0;       // of the first of them
    bool is_flushed = false;
    bool has_ended = false; // the encoder knows that nothing follows
};

FFmpegAudioEncoder::FFmpegAudioEncoder() : m(new Parts) {}

FFmpegAudioEncoder::~FFmpegAudioEncoder() = default;

// Without FFmpeg, the encoder or a list of its rates, the wanted rate comes back unchanged. With
// 48,000, 44,100 and 32,000 in the list, 40,000 gives 44,100. Of two equally near rates the
// earlier one stays.
int32_t FindKnownSampleRate(const char* encoder, int32_t sample_rate)
{
    const platform::FFmpegLibrary* const ffmpeg = platform::GetFFmpegLibrary();
    const AVCodec* const codec = ffmpeg ? ffmpeg->avcodec_find_encoder_by_name(encoder) : nullptr;
    int32_t nearest = 0;
    for (const int* rate = codec ? codec->supported_samplerates : nullptr; rate && *rate; rate++)
        if (nearest == 0 || std::abs(*rate - sample_rate) < std::abs(nearest - sample_rate))
            nearest = *rate;
    return nearest ? nearest : sample_rate;
}

// Floats, each channel by itself, or else interleaved numbers of 16 bits: one of them every encoder takes.
static AVSampleFormat ChooseSampleFormat(const AVCodec& encoder)
{
    // Planar floats win wherever they stand in the list, even after 16 bits were chosen. With
    // neither in it, AV_SAMPLE_FMT_NONE makes Open fail.
    AVSampleFormat chosen = AV_SAMPLE_FMT_NONE;
    for (const AVSampleFormat* format = encoder.sample_fmts; format && *format != AV_SAMPLE_FMT_NONE; format++)
        if (*format == AV_SAMPLE_FMT_FLTP || (*format == AV_SAMPLE_FMT_S16 && chosen == AV_SAMPLE_FMT_NONE))
            chosen = *format;
    return chosen;
}

bool FFmpegAudioEncoder::Open(const char* name, const SoundEncoding& wanted, bool has_global_header)
{
    const AVCodec* const encoder = m->ffmpeg ? m->ffmpeg->avcodec_find_encoder_by_name(name) : nullptr;
    const AVSampleFormat format = encoder ? ChooseSampleFormat(*encoder) : AV_SAMPLE_FMT_NONE;
    if (format == AV_SAMPLE_FMT_NONE)
        return Fail("FFmpeg has no encoder \"" + std::string(name) + "\" here.");
    // Held here until it is open, so that after a failure m->codec is still null, which Write,
    // Flush and GetPacket test.
    FFmpegPtr<AVCodecContext> codec(m->ffmpeg->avcodec_alloc_context3(encoder));
    codec->sample_fmt = format;
    if (has_global_header)
        codec->flags |= AV_CODEC_FLAG_GLOBAL_HEADER;
    codec->sample_rate = wanted.sample_rate;
    codec->time_base = {1, wanted.sample_rate};
    codec->bit_rate = wanted.bits_per_second;
    // A negative quality leaves the bit rate in charge. FFmpeg counts global_quality in lambda
    // units, hence the factor.
    if (wanted.quality >= 0) {
        codec->flags |= AV_CODEC_FLAG_QSCALE;
        codec->global_quality = wanted.quality * FF_QP2LAMBDA;
    }
    m->ffmpeg->av_channel_layout_default(&codec->ch_layout, wanted.channels);
    AVDictionary* options = nullptr;
    if (wanted.packet_length > 0)
        m->ffmpeg->av_dict_set(&options, "block_size", std::to_string(wanted.packet_length).c_str(), 0);
    const int error = m->ffmpeg->avcodec_open2(codec.get(), nullptr, &options);
    // avcodec_open2 leaves the options that the encoder doesn't know in the dictionary, so it has
    // to be freed after success and failure alike.
    m->ffmpeg->av_dict_free(&options);
    if (error < 0)
        return Fail("The encoder \"" + std::string(name) + "\" doesn't open: " + DescribeFFmpegError(error) + ".");
    m->codec = std::move(codec);
    m->frame.reset(m->ffmpeg->av_frame_alloc());
    m->packet.reset(m->ffmpeg->av_packet_alloc());
    return true;
}

const AVCodecContext* FFmpegAudioEncoder::GetCodec() const
{
    return m->codec.get();
}

// Needs an open codec for the number of channels, and replaces what is queued. With 256 samples in
// stereo, 512 zeros are queued from position -256, so the film's first sample gets time 0.
void FFmpegAudioEncoder::BeginWithSilence(int64_t samples)
{
    m->position = -samples;
    m->samples.assign(size_t(samples * m->codec->ch_layout.nb_channels), 0);
}

bool FFmpegAudioEncoder::Write(const float* interleaved, int64_t frames)
{
    if (!m->codec || m->is_flushed || !GetFailureReason().empty())
        return false;
    const int channels = m->codec->ch_layout.nb_channels;
    m->samples.insert(m->samples.end(), interleaved, interleaved + frames * channels);
    return true;
}

bool FFmpegAudioEncoder::Flush()
{
    if (!m->codec || m->is_flushed)
        return false;
    // The encoder hears of the end only when EncodeNextFrame has used up the queue.
    m->is_flushed = true;
    return true;
}

static void FillFrame(AVFrame& frame, const float* interleaved, int channels)
{
    if (frame.format == AV_SAMPLE_FMT_S16) {
        const int64_t count = int64_t(frame.nb_samples) * channels;
        LConvertFloatToInt16(reinterpret_cast<int16_t*>(frame.data[0]), interleaved, size_t(count));
        return;
    }
    // Each channel has its own plane here. In stereo, sample 3 of channel 1 comes from index 3 * 2
    // + 1 = 7.
    for (int channel = 0; channel < channels; channel++) {
        float* const plane = reinterpret_cast<float*>(frame.extended_data[channel]);
        for (int i = 0; i < frame.nb_samples; i++)
            plane[i] = interleaved[i * channels + channel];
    }
}

// Gives the encoder as much as it takes at once, at the end the rest. False when there is nothing to give.
bool FFmpegAudioEncoder::EncodeNextFrame()
{
    const int channels = m->codec->ch_layout.nb_channels;
    const int64_t waiting = m->samples.size() / channels;
    // A frame_size of 0 means that the encoder takes any number of samples.
    const int64_t wanted = m->codec->frame_size > 0 ? m->codec->frame_size : 1024;
    const int64_t count = std::min(waiting, wanted);
    // If the encoder takes 1,536 samples, 1,000 wait for more sound; after Flush they go out as a
    // shorter last frame.
    if (m->has_ended || (count < wanted && !m->is_flushed))
        return false;
    // Only reached after Flush, since fewer than wanted are refused before it. The null frame
    // makes the encoder give out what it still holds. It may be sent only once, which has_ended
    // ensures.
    if (count == 0) {
        m->has_ended = true;
        return m->ffmpeg->avcodec_send_frame(m->codec.get(), nullptr) >= 0;
    }

    AVFrame& frame = *m->frame;
    frame.format = m->codec->sample_fmt;
    frame.sample_rate = m->codec->sample_rate;
    frame.ch_layout = m->codec->ch_layout; // a usual one, which owns no memory
    frame.nb_samples = int(count);
    frame.pts = m->position;
    // Format, number of samples and channel layout must be set by now, because the size of the
    // buffer follows from them.
    int error = m->ffmpeg->av_frame_get_buffer(&frame, 0);
    if (error >= 0) {
        FillFrame(frame, m->samples.data(), channels);
        error = m->ffmpeg->avcodec_send_frame(m->codec.get(), &frame);
    }
    // The same AVFrame serves every call. This releases our hold on its buffer and resets its
    // fields, which is why they are all set anew above.
    m->ffmpeg->av_frame_unref(&frame);
    m->samples.erase(m->samples.begin(), m->samples.begin() + count * channels);
    m->position += count;
    return error >= 0 || Fail("The sound can't be encoded: " + DescribeFFmpegError(error) + ".");
}

bool FFmpegAudioEncoder::GetPacket(EncodedPacket& packet)
{
    if (!m->codec || !GetFailureReason().empty())
        return false;
    int error;
    // The encoder may need several frames before it gives a packet, or give several for one frame.
    // So packets are asked for first, and sound is sent only on EAGAIN.
    while ((error = m->ffmpeg->avcodec_receive_packet(m->codec.get(), m->packet.get())) == AVERROR(EAGAIN))
        if (!EncodeNextFrame())
            return false;
    // The usual end after the null frame, not a failure.
    if (error == AVERROR_EOF)
        return false;
    if (error < 0)
        return Fail("The sound can't be encoded: " + DescribeFFmpegError(error) + ".");
    const AVPacket& made = *m->packet;
    packet.pts = packet.dts = made.pts;
    packet.duration = made.duration;
    packet.timeBase = {1, m->codec->sample_rate};
    packet.flags = EncodedPacket::kKeyFrame;
    // The bytes are copied, because the AVPacket is emptied and used again for the next one.
    packet.data.assign(made.data, made.data + made.size);
    m->ffmpeg->av_packet_unref(m->packet.get());
    return true;
}
