#include "sound/ffmpeg_sound_decoder.h"

#include "platform/ffmpeg/ffmpeg.h"
#include "sound/levels.h"

#include <algorithm>
#include <cmath>
#include <cstring>
#include <numbers>

using platform::FFmpegPtr;

struct FFmpegSoundDecoder::Parts {
    const platform::FFmpegLibrary* ffmpeg = platform::GetFFmpegLibrary();
    uint8_t error = kSoundHealthy;
    AVRational time_base = {};
    FFmpegPtr<AVCodecContext> codec;
    FFmpegPtr<AVFrame> frame;

    int32_t sample_rate = 0;
    int channels = 0;
    AVChannelLayout speakers = {}; // of the channels
    int64_t delay = 0;             // frames by which the samples come later than their time says
    int64_t to_drop = 0;           // frames of that delay that have still to come
    bool packs_blocks = false;
    bool has_begun = false;
    bool has_format = false; // rate and channels are those of a decoded block
    bool has_sound = false;  // since the last place that packets came from
    bool has_lost = false;   // something damaged behind it
    bool has_gaps = false;   // and sound again

    FFmpegPtr<SwrContext> converter; // while the stream has another rate or other channels than it began with
    int32_t converted_rate = 0;
    int converted_channels = 0;

    uint8_t Open(const AVStream& stream);
    bool LosesSound(int result);
    void ExpectDelay(const AVPacket& first);
    void BeginWith(const AVFrame& first);
    bool ReceiveFrame();
    void ReadSamples(std::vector<float>& samples);
    void PrepareConverter();
    void Convert(std::vector<float>& samples);
};

static bool IsEncrypted(const platform::FFmpegLibrary& ffmpeg, const AVStream& stream)
{
    const uint32_t tag = stream.codecpar->codec_tag;
    return tag == MKTAG('d', 'r', 'm', 's') || tag == MKTAG('e', 'n', 'c', 'a') ||
           tag == MKTAG('a', 'a', 'v', 'd') || // audio books
           ffmpeg.av_stream_get_side_data(&stream, AV_PKT_DATA_ENCRYPTION_INIT_INFO, nullptr) ||
           ffmpeg.av_dict_get(stream.metadata, "enc_key_id", nullptr, 0); // of WebM
}

static bool IsWindowsMedia(AVCodecID codec)
{
    return codec == AV_CODEC_ID_WMAV1 || codec == AV_CODEC_ID_WMAV2;
}

// How many frames of sound an encoder of Windows Media puts into a block.
static int WindowsMediaBlock(AVCodecID codec, int sample_rate)
{
    if (sample_rate <= 16000)
        return 512;
    return sample_rate <= 22050 || (sample_rate <= 32000 && codec == AV_CODEC_ID_WMAV1) ? 1024 : 2048;
}

uint8_t FFmpegSoundDecoder::Parts::Open(const AVStream& stream)
{
    if (!ffmpeg)
        return kSoundNoCodec;
    if (IsEncrypted(*ffmpeg, stream))
        return kSoundEncrypted;
    const AVCodec* decoder = ffmpeg->avcodec_find_decoder(stream.codecpar->codec_id);
    if (!decoder)
        return kSoundNoCodec;

    frame.reset(ffmpeg->av_frame_alloc());
    codec.reset(ffmpeg->avcodec_alloc_context3(decoder));
    if (!frame || !codec || ffmpeg->avcodec_parameters_to_context(codec.get(), stream.codecpar) < 0)
        return kSoundNoMemory;
    time_base = codec->pkt_timebase = stream.time_base;
    if (IsWindowsMedia(codec->codec_id))
        codec->flags2 |= AV_CODEC_FLAG2_SKIP_MANUAL; // FFmpeg would leave out two blocks; the encoder adds one
    if (codec->codec_id == AV_CODEC_ID_TTA)
        codec->err_recognition |= AV_EF_CRCCHECK | AV_EF_EXPLODE; // what is damaged would be noise
    if (const int result = ffmpeg->avcodec_open2(codec.get(), decoder, nullptr); result < 0)
        return result == AVERROR(ENOMEM)       ? kSoundNoMemory
               : result == AVERROR_INVALIDDATA ? kSoundCorrupt
                                               : kSoundNoCodec;
    sample_rate = codec->sample_rate;
    channels = std::max(1, codec->ch_layout.nb_channels); // damaged files name none until a frame was found
    return kSoundHealthy;
}

// Most files say how many samples the encoder has put in front, and FFmpeg leaves them out. MP3 sound in a film often
// lacks that number; then it is the usual one. Musepack's decoder itself is late.
void FFmpegSoundDecoder::Parts::ExpectDelay(const AVPacket& first)
{
    if (codec->codec_id == AV_CODEC_ID_MP3 &&
        !ffmpeg->av_packet_get_side_data(&first, AV_PKT_DATA_SKIP_SAMPLES, nullptr))
        delay = to_drop = 1105;
    if (codec->codec_id == AV_CODEC_ID_MUSEPACK7 || codec->codec_id == AV_CODEC_ID_MUSEPACK8)
        delay = to_drop = 481;
}

static AVChannelLayout SpeakersOf(const platform::FFmpegLibrary& ffmpeg, const AVFrame& frame)
{
    AVChannelLayout layout = frame.ch_layout;
    if (layout.order != AV_CHANNEL_ORDER_NATIVE)
        ffmpeg.av_channel_layout_default(&layout, layout.nb_channels);
    return layout;
}

// Four channels count as two pairs. Of films, one of them may be the centre, from which speech comes.
static bool HasCentreAmongFour(const AVChannelLayout& layout)
{
    return layout.nb_channels == 4 && layout.order == AV_CHANNEL_ORDER_NATIVE && layout.u.mask & AV_CH_FRONT_CENTER;
}

void FFmpegSoundDecoder::Parts::BeginWith(const AVFrame& first)
{
    has_format = true;
    sample_rate = first.sample_rate;
    speakers = SpeakersOf(*ffmpeg, first);
    if (HasCentreAmongFour(first.ch_layout))
        ffmpeg->av_channel_layout_default(&speakers, 6);
    channels = speakers.nb_channels;
    if (IsWindowsMedia(codec->codec_id)) {
        to_drop = WindowsMediaBlock(codec->codec_id, sample_rate);
        packs_blocks = first.nb_samples > to_drop;
        delay = packs_blocks ? 0 : to_drop; // the times of Microsoft's own encoder count it
    }
}

static float ToFloat(uint8_t sample)
{
    return float(sample - 128) / 127;
}
static float ToFloat(int16_t sample)
{
    return float(sample) / 32767;
}
static float ToFloat(int32_t sample)
{
    return float(sample / 2147483647.);
}
static float ToFloat(int64_t sample)
{
    return float(double(sample) / 9223372036854775807.);
}
static float ToFloat(float sample) // what is no number would spread through all that follows
{
    return std::isfinite(sample) ? sample : 0;
}
static float ToFloat(double sample)
{
    return ToFloat(float(sample));
}

template<class Sample>
static void Interleave(const AVFrame& frame, bool is_planar, float* out)
{
    const int channels = frame.ch_layout.nb_channels;
    if (!is_planar) {
        const auto* samples = reinterpret_cast<const Sample*>(frame.data[0]);
        std::transform(
            samples, samples + size_t(frame.nb_samples) * channels, out, [](Sample s) { return ToFloat(s); });
        return;
    }
    for (int channel = 0; channel < channels; channel++) {
        const auto* samples = reinterpret_cast<const Sample*>(frame.extended_data[channel]);
        for (int i = 0; i < frame.nb_samples; i++)
            out[size_t(i) * channels + channel] = ToFloat(samples[i]);
    }
}

void FFmpegSoundDecoder::Parts::ReadSamples(std::vector<float>& samples)
{
    samples.resize(size_t(frame->nb_samples) * frame->ch_layout.nb_channels);
    const int format = frame->format;
    const auto interleave = [&](auto sample, int packed, int planar) {
        if (format == packed || format == planar)
            Interleave<decltype(sample)>(*frame, format == planar, samples.data());
    };
    interleave(uint8_t(), AV_SAMPLE_FMT_U8, AV_SAMPLE_FMT_U8P);
    interleave(int16_t(), AV_SAMPLE_FMT_S16, AV_SAMPLE_FMT_S16P);
    interleave(int32_t(), AV_SAMPLE_FMT_S32, AV_SAMPLE_FMT_S32P);
    interleave(int64_t(), AV_SAMPLE_FMT_S64, AV_SAMPLE_FMT_S64P);
    interleave(float(), AV_SAMPLE_FMT_FLT, AV_SAMPLE_FMT_FLTP);
    interleave(double(), AV_SAMPLE_FMT_DBL, AV_SAMPLE_FMT_DBLP);
}

void FFmpegSoundDecoder::Parts::PrepareConverter()
{
    const int rate = frame->sample_rate;
    const int own_channels = frame->ch_layout.nb_channels;
    if (converter && converted_rate == rate && converted_channels == own_channels)
        return;
    AVChannelLayout own_speakers = own_channels == channels ? speakers : SpeakersOf(*ffmpeg, *frame);
    SwrContext* made = nullptr;
    ffmpeg->swr_alloc_set_opts2(
        &made, &speakers, AV_SAMPLE_FMT_FLT, sample_rate, &own_speakers, AV_SAMPLE_FMT_FLT, rate, 0, nullptr);
    converter.reset(made);
    converted_rate = rate;
    converted_channels = own_channels;
    if (made)
        ffmpeg->swr_init(made);
}

void FFmpegSoundDecoder::Parts::Convert(std::vector<float>& samples)
{
    PrepareConverter();
    if (const int own_channels = frame->ch_layout.nb_channels; (own_channels == 1) != (channels == 1)) {
        // FFmpeg takes mono for one of two speakers that are heard together.
        const float factor = channels == 1 ? std::numbers::sqrt2_v<float> / 2 : std::numbers::sqrt2_v<float>;
        for (float& sample : samples)
            sample *= factor;
    }

    const int room = converter ? std::max(ffmpeg->swr_get_out_samples(converter.get(), frame->nb_samples), 0) : 0;
    std::vector<float> converted(size_t(room) * channels);
    auto* out = reinterpret_cast<uint8_t*>(converted.data());
    const auto* in = reinterpret_cast<const uint8_t*>(samples.data());
    const int count = room > 0 ? ffmpeg->swr_convert(converter.get(), &out, room, &in, frame->nb_samples) : 0;
    converted.resize(size_t(std::max(count, 0)) * channels);
    samples.swap(converted);
}

FFmpegSoundDecoder::FFmpegSoundDecoder(const AVStream& stream) : m(std::make_unique<Parts>())
{
    m->error = m->Open(stream);
}

FFmpegSoundDecoder::~FFmpegSoundDecoder() = default;

bool FFmpegSoundDecoder::HasGaps() const
{
    return m->has_gaps;
}

uint8_t FFmpegSoundDecoder::GetError() const
{
    return m->error;
}

int32_t FFmpegSoundDecoder::GetSampleRate() const
{
    return m->sample_rate;
}

uint8_t FFmpegSoundDecoder::GetChannels() const
{
    return uint8_t(std::min(m->channels, 255));
}

float FFmpegSoundDecoder::GetPeak() const
{
    const AVSampleFormat format = m->codec ? m->codec->sample_fmt : AV_SAMPLE_FMT_NONE;
    const bool is_real = format == AV_SAMPLE_FMT_FLT || format == AV_SAMPLE_FMT_FLTP || format == AV_SAMPLE_FMT_DBL ||
                         format == AV_SAMPLE_FMT_DBLP || format == AV_SAMPLE_FMT_NONE;
    return is_real ? kNoFirmPeak : kSoundFullScale;
}

int64_t FFmpegSoundDecoder::GetDelay() const
{
    return m->delay;
}

bool FFmpegSoundDecoder::NeedsWhatIsBefore() const
{
    return m->packs_blocks;
}

// Of a recording that was joined to another one.
static bool HoldsTitles(const AVPacket& packet)
{
    return packet.size > 3 && memcmp(packet.data, "ID3", 3) == 0;
}

// The sound of a DV tape may change its rate, of which FFmpeg 5 tells only the first. It comes in pieces that last as
// long as a picture, so their size tells it. Most cameras put a few samples more or less into each.
static int FindRate(const AVPacket& packet, const AVCodecContext& codec)
{
    constexpr double kShortestPicture = 0.033, kLongestPicture = 0.041, kTolerance = 0.04;
    const double seconds = double(packet.duration) * av_q2d(codec.pkt_timebase);
    if (codec.codec_id != AV_CODEC_ID_PCM_S16LE || seconds < kShortestPicture || seconds > kLongestPicture)
        return codec.sample_rate;
    const double told = packet.size / (2 * codec.ch_layout.nb_channels * seconds);
    for (const int rate : {codec.sample_rate, 32000, 44100, 48000}) {
        if (std::abs(told - rate) < kTolerance * rate)
            return rate;
    }
    return codec.sample_rate;
}

void FFmpegSoundDecoder::Send(const AVPacket* packet)
{
    // Some files tell it of each packet, and their beginning may be open to all.
    if (packet && m->error == kSoundHealthy &&
        m->ffmpeg->av_packet_get_side_data(packet, AV_PKT_DATA_ENCRYPTION_INFO, nullptr))
        m->error = kSoundEncrypted;
    if (m->error != kSoundHealthy || (packet && packet->data && packet->size == 0)) // some files have empty ones
        return;
    if (packet && !m->has_begun) {
        m->has_begun = true;
        m->ExpectDelay(*packet);
    }
    if (packet)
        m->codec->sample_rate = FindRate(*packet, *m->codec);
    const int result = m->ffmpeg->avcodec_send_packet(m->codec.get(), packet);
    if (m->LosesSound(result) && !(packet && HoldsTitles(*packet))) // some find the damage only when nothing more comes
        m->has_lost = m->has_sound;
}

// Damaged packets are left out, whatever a decoder says of them. But where it lacks memory, healthy ones would be, too.
bool FFmpegSoundDecoder::Parts::LosesSound(int result)
{
    if (result == AVERROR(ENOMEM))
        error = kSoundNoMemory;
    return result < 0 && result != AVERROR(EAGAIN) && result != AVERROR_EOF;
}

bool FFmpegSoundDecoder::Parts::ReceiveFrame()
{
    const auto is_sound = [this] { // damaged ones claim anything
        const int count = frame->ch_layout.nb_channels;
        return frame->sample_rate >= 1000 && count > 0 && count <= 255;
    };
    int result;
    while ((result = ffmpeg->avcodec_receive_frame(codec.get(), frame.get())) == AVERROR_INVALIDDATA ||
           (result >= 0 && !is_sound()))
        has_lost = has_sound;
    if (LosesSound(result))
        has_lost = has_sound;
    if (result < 0)
        return false;
    has_gaps |= has_lost;
    has_lost = false;
    return has_sound = true;
}

bool FFmpegSoundDecoder::Receive(Block& block)
{
    if (m->error != kSoundHealthy || !m->ReceiveFrame())
        return false;

    const AVFrame& frame = *m->frame;
    if (!m->has_format)
        m->BeginWith(frame);
    m->ReadSamples(block.samples);
    if (frame.ch_layout.nb_channels != m->channels || frame.sample_rate != m->sample_rate)
        m->Convert(block.samples);

    const int64_t dropped = std::min<int64_t>(m->to_drop, block.samples.size() / m->channels);
    block.samples.erase(block.samples.begin(), block.samples.begin() + dropped * m->channels);
    m->to_drop -= dropped;
    block.time.reset();
    if (frame.best_effort_timestamp != AV_NOPTS_VALUE) {
        const int64_t time = m->ffmpeg->av_rescale_q(frame.best_effort_timestamp, m->time_base, {1, m->sample_rate});
        block.time = time - m->delay + dropped;
    }
    return true;
}

void FFmpegSoundDecoder::Flush()
{
    if (m->error != kSoundHealthy)
        return;
    m->ffmpeg->avcodec_flush_buffers(m->codec.get());
    m->converter.reset();
    m->to_drop = 0;
    m->has_sound = m->has_lost = false;
}
