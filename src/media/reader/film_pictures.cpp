#include "media/reader/film_pictures.h"

#include "foundation/threads/lock.h"
#include "foundation/threads/time_limit.h"
#include "media/ffmpeg_codecs.h"
#include "media/reader/ffmpeg_reader.h"
#include "media/reader/graphics_card.h"
#include "media/reader/picture_converter.h"
#include "platform/ffmpeg/ffmpeg.h"

#include <algorithm>
#include <atomic>
#include <cmath>
#include <deque>
#include <optional>

using platform::FFmpeg;

namespace {

// A damaged film may have none at all: nobody waits until its end to hear so.
constexpr int kMostPacketsWithoutPicture = 2000;

// Some films have no key frames, and can be seen from anywhere.
constexpr int kMostPicturesBeforeKeyFrame = 100;

struct Picture {
    std::shared_ptr<AVFrame> frame;
    int64_t time = 0; // of the film, in milliseconds

    explicit operator bool() const { return frame != nullptr; }
};

int64_t TimeOfKeyFrame(const AVPacket& packet, AVRational unit)
{
    const int64_t time = packet.pts != AV_NOPTS_VALUE ? packet.pts : packet.dts;
    return time != AV_NOPTS_VALUE ? FilmTimeMs(time, unit) : INT64_MIN;
}

// Many decoders pass a picture for damaged that found no room in memory. This one tells.
int GetRoom(AVCodecContext* decoder, AVFrame* picture, int flags)
{
    const int result = FFmpeg().avcodec_default_get_buffer2(decoder, picture, flags);
    if (result == AVERROR(ENOMEM))
        *static_cast<std::atomic<bool>*>(decoder->opaque) = true;
    return result;
}

void WatchMemory(AVCodecContext& decoder, std::atomic<bool>& is_short)
{
    is_short = false;
    decoder.opaque = &is_short;
    decoder.get_buffer2 = GetRoom;
#if FF_API_THREAD_SAFE_CALLBACKS
#pragma GCC diagnostic push
#pragma GCC diagnostic ignored "-Wdeprecated-declarations"
    decoder.thread_safe_callbacks = 1; // later versions take that for granted; else its threads would wait
#pragma GCC diagnostic pop
#endif
}

class FFmpegVideoSource : public LVideoSourceBase {
public:
    FFmpegVideoSource(LTaskProgress& progress, std::unique_ptr<FFmpegReader> film);

    bool ReadFrame(LTaskProgress& progress, LVideoFrame& frame, uint32_t wait_milliseconds) override;
    bool Seek(int64_t time) override;

private:
    enum class Place { Processor, GraphicsCard };
    bool OpenDecoder(Place place);
    void TryGraphicsCard();
    bool ShowsTheSame(const Picture& a, const Picture& b);
    bool LeaveGraphicsCard();

    // Without a picture they have come to the end, were cancelled, are late, or can't read the file.
    Picture Next(LTaskProgress& progress, const LTimeLimit& limit);
    Picture FindSought(LTaskProgress& progress, const LTimeLimit& limit);
    Picture Decode(LTaskProgress& progress, const LTimeLimit& limit);

    bool FeedDecoder();
    bool LacksMemory(int result);
    Picture TakeFrame();
    LRational ShapeOf(const Picture& picture) const; // of its pixels
    bool MayShow(int64_t time, bool is_key_frame);
    bool SeekFile();
    void Restart();
    bool SeekFurtherBack();

    std::unique_ptr<FFmpegReader> m_film;
    std::atomic<bool> m_is_memory_short = false; // the decoder tells it
    platform::FFmpegPtr<AVCodecContext> m_decoder;
    Place m_place = Place::Processor;
    bool m_card_has_failed = false;
    platform::FFmpegPtr<AVFrame> m_frame;
    platform::FFmpegPtr<AVPacket> m_packet;
    std::optional<OpenCodecCount> m_open_codec;
    PictureConverter m_converter;

    std::deque<Picture> m_ahead; // decoded, and still to be handed out
    Picture m_shown;             // handed out last
    int64_t m_last_time = 0;     // of the picture decoded last
    double m_end = 0;            // of the same
    int64_t m_lag = 0;           // by which pictures come out of the decoder after their time
    bool m_has_ended = false;
    int m_fed = 0; // packets

    std::optional<int64_t> m_key_time; // of the first key frame since the last seek
    int m_left_out = 0;                // pictures before it

    struct Sought {
        int64_t time;
        int64_t stepBack; // how far before it the search has begun
    };
    std::optional<Sought> m_sought; // where the next picture is to be
    Picture m_candidate;            // the last one that the search has found up to there

    LLockObject m_lock;
};

FFmpegVideoSource::FFmpegVideoSource(LTaskProgress& progress, std::unique_ptr<FFmpegReader> film)
    : m_film(std::move(film)), m_frame(FFmpeg().av_frame_alloc()), m_packet(FFmpeg().av_packet_alloc())
{
    m_error = kVideoNone;
    const AVStream* stream = m_film->GetVideoStream();
    if (!stream || !m_frame || !m_packet)
        return;
    if (m_film->IsProtected()) {
        m_error = kVideoProtected;
        return;
    }
    if (!OpenDecoder(Place::Processor))
        return;
    m_film->Follow(*stream);

    const Picture first = Decode(progress, LTimeLimit(kNoTimeLimit));
    if (m_film->IsProtected())
        m_error = kVideoProtected;
    if (!first || m_error == kVideoProtected)
        return;
    m_ahead.push_back(first);
    if (!m_film->HasPictureTimes())
        m_lag = std::exchange(m_ahead.front().time, 0);
    m_converter.Start(*first.frame, ShapeOf(first));
    m_description.format = m_converter.GetFormat();
    m_description.frameRate = m_description.averageFrameRate = m_film->GetFrameRate();
    m_duration = m_film->GetStreamDurationMs(*stream).value_or(kUnknownDuration);
    m_error = kVideoHealthy;
    if (stream->codecpar->codec_id == AV_CODEC_ID_HEVC) // the one that takes more than a few processors
        TryGraphicsCard();
}

bool FFmpegVideoSource::OpenDecoder(Place place)
{
    const AVStream& stream = *m_film->GetVideoStream();
    const AVCodec* codec = FFmpeg().avcodec_find_decoder(stream.codecpar->codec_id);
    m_decoder.reset(codec ? FFmpeg().avcodec_alloc_context3(codec) : nullptr);
    if (!m_decoder || FFmpeg().avcodec_parameters_to_context(m_decoder.get(), stream.codecpar) < 0)
        return false;
    m_decoder->pkt_timebase = stream.time_base;
    m_decoder->thread_count = place == Place::GraphicsCard ? 1 : ChooseDecoderThreadCount(stream.codecpar->codec_id);
    if (place == Place::Processor)
        WatchMemory(*m_decoder, m_is_memory_short);
    else if (!UseGraphicsCard(*m_decoder))
        return false;
    const int result = FFmpeg().avcodec_open2(m_decoder.get(), codec, nullptr);
    if (LacksMemory(result) || result < 0)
        return false;
    m_open_codec.emplace();
    m_place = place;
    return true;
}

// A card is trusted when its first picture is the one that the processor has decoded: the format leaves no choice.
void FFmpegVideoSource::TryGraphicsCard()
{
    platform::FFmpegPtr<AVCodecContext> processor = std::move(m_decoder);
    const Picture expected = m_ahead.front();
    LNullTaskProgress progress;
    const auto begin_again = [&] {
        return m_film->Seek(0) ? (Restart(), Decode(progress, LTimeLimit(kNoTimeLimit))) : Picture();
    };
    if (!OpenDecoder(Place::GraphicsCard)) {
        m_decoder = std::move(processor);
        return;
    }
    Picture first = begin_again();
    if (!first || !ShowsTheSame(first, expected)) {
        m_decoder = std::move(processor);
        m_place = Place::Processor;
        m_card_has_failed = false;
        first = begin_again();
    }
    m_ahead.push_back(first);
}

bool FFmpegVideoSource::ShowsTheSame(const Picture& a, const Picture& b)
{
    LImageBuffer first, second;
    if (a.time != b.time || !m_converter.Convert(a.frame, ShapeOf(a), first) ||
        !m_converter.Convert(b.frame, ShapeOf(b), second))
        return false;
    const LImageFormat& format = m_converter.GetFormat();
    for (int plane = 0; plane < format.GetPlaneCount(); ++plane) {
        for (int32_t y = 0; y < format.GetPlaneHeight(plane); ++y) {
            const uint8_t* row = std::as_const(first).GetRow(y, plane);
            const bool is_equal = std::equal(row, row + format.GetRowSize(plane),
                std::as_const(second).GetRow(y, plane), [](int one, int other) { return std::abs(one - other) <= 1; });
            if (!is_equal) // more than converting 10 bits may round
                return false;
        }
    }
    return true;
}

// The film goes on where the card has left it.
bool FFmpegVideoSource::LeaveGraphicsCard()
{
    m_card_has_failed = false;
    if (!OpenDecoder(Place::Processor))
        return false;
    if (m_sought)
        return SeekFile() || SeekFurtherBack();
    m_sought = {m_last_time, 0};
    LNullTaskProgress progress;
    return (SeekFile() || SeekFurtherBack()) && FindSought(progress, LTimeLimit(kNoTimeLimit));
}

bool FFmpegVideoSource::ReadFrame(LTaskProgress& progress, LVideoFrame& frame, uint32_t wait_milliseconds)
{
    std::lock_guard guard(m_lock);
    if (HasError())
        return false;
    const LTimeLimit limit(wait_milliseconds);
    const bool is_searching = m_sought.has_value();
    Picture picture = is_searching ? FindSought(progress, limit) : Next(progress, limit);
    if (!picture && !is_searching && !m_has_ended && !HasError() && !progress.IsCancelled())
        picture = m_shown; // playing goes on while the decoder is late
    if (!picture) {
        if (m_has_ended && m_duration == kUnknownDuration)
            m_duration = std::llround(m_end);
        return false;
    }
    frame.Clear();
    if (!m_converter.Convert(picture.frame, ShapeOf(picture), frame.GetImage())) {
        m_error = kVideoFilterFailed;
        return false;
    }
    frame.SetTime(picture.time);
    m_shown = std::move(picture);
    return true;
}

Picture FFmpegVideoSource::Next(LTaskProgress& progress, const LTimeLimit& limit)
{
    if (m_ahead.empty()) {
        Picture decoded = Decode(progress, limit);
        return m_card_has_failed && LeaveGraphicsCard() ? Next(progress, limit) : decoded;
    }
    Picture picture = std::move(m_ahead.front());
    m_ahead.pop_front();
    return picture;
}

// The picture that is to be seen at the time sought. A search that is cut short goes on with the next call.
Picture FFmpegVideoSource::FindSought(LTaskProgress& progress, const LTimeLimit& limit)
{
    for (;;) {
        Picture picture = Next(progress, limit);
        if (!picture && !m_has_ended)
            return {};
        const bool is_past = !picture || picture.time > m_sought->time;
        if (is_past && !m_candidate && SeekFurtherBack())
            continue;
        if (!is_past) {
            m_candidate = std::move(picture);
            if (m_candidate.time < m_sought->time)
                continue;
        } else if (picture && m_candidate) {
            m_ahead.push_front(std::move(picture));
            m_candidate.time = m_sought->time;
        } else if (picture) {
            m_candidate = std::move(picture); // the film begins later
        }
        m_sought.reset();
        return std::exchange(m_candidate, {});
    }
}

Picture FFmpegVideoSource::Decode(LTaskProgress& progress, const LTimeLimit& limit)
{
    for (int fed = 0; !m_has_ended && !m_card_has_failed && (m_shown || m_fed < kMostPacketsWithoutPicture);) {
        const int result = FFmpeg().avcodec_receive_frame(m_decoder.get(), m_frame.get());
        if (result == 0 && FetchFromGraphicsCard(*m_frame)) {
            if (Picture picture = TakeFrame())
                return picture;
            continue;
        }
        if (LacksMemory(result))
            return {};
        m_has_ended = result == AVERROR_EOF;
        m_card_has_failed |= m_place == Place::GraphicsCard && result != AVERROR_EOF && result != AVERROR(EAGAIN);
        const bool is_late = fed++ > 0 && limit.Remaining() == 0;
        if (m_has_ended || is_late || progress.IsCancelled() || !FeedDecoder())
            return {};
    }
    return {};
}

// Then healthy pictures would be missing. What a graphics card can't hold, the processor decodes.
bool FFmpegVideoSource::LacksMemory(int result)
{
    const bool is_on_card = m_decoder->get_buffer2 != GetRoom;
    const bool may_be_damage = m_decoder->codec_id == AV_CODEC_ID_HEVC; // it says so, too, when pictures were lost
    if (is_on_card || ((result != AVERROR(ENOMEM) || may_be_damage) && !m_is_memory_short))
        return false;
    m_error = kVideoReadFailed;
    m_film->FailToRead(AVERROR(ENOMEM));
    m_failure_reason = m_film->GetFailureReason();
    return true;
}

// What the decoder makes of a damaged packet is its matter: the film goes on. False when it can't.
bool FFmpegVideoSource::FeedDecoder()
{
    switch (m_film->ReadPacket(*m_packet)) {
    case FFmpegReader::Result::Packet:
        ++m_fed;
        if (!m_film->HasTimes())
            m_packet->pts = m_packet->dts = AV_NOPTS_VALUE; // they are FFmpeg's guess, which a seek confuses
        if (m_packet->flags & AV_PKT_FLAG_KEY && !m_key_time)
            m_key_time = TimeOfKeyFrame(*m_packet, m_decoder->pkt_timebase);
        if (const int result = FFmpeg().avcodec_send_packet(m_decoder.get(), m_packet.get()); result < 0) {
            m_card_has_failed = m_place == Place::GraphicsCard;
            if (LacksMemory(result))
                return false;
        }
        break;
    case FFmpegReader::Result::Other:
        break;
    case FFmpegReader::Result::End:
        FFmpeg().avcodec_send_packet(m_decoder.get(), nullptr);
        return true;
    case FFmpegReader::Result::Failed:
        m_error = kVideoReadFailed;
        m_failure_reason = m_film->GetFailureReason();
        return false;
    }
    FFmpeg().av_packet_unref(m_packet.get());
    return true;
}

Picture FFmpegVideoSource::TakeFrame()
{
    const AVRational unit = m_decoder->pkt_timebase;
    const int64_t stamp = m_frame->best_effort_timestamp;
    const bool has_time = stamp != AV_NOPTS_VALUE;
    const int64_t time = has_time ? FilmTimeMs(stamp, unit) - m_lag : std::llround(m_end);
    if (!MayShow(time, m_frame->key_frame)) {
        FFmpeg().av_frame_unref(m_frame.get());
        return {};
    }
    m_last_time = time;
    m_end = has_time && m_frame->pkt_duration > 0
                ? double(FilmTimeMs(stamp + m_frame->pkt_duration, unit) - m_lag)
                : (has_time ? double(time) : m_end) + 1000 / m_film->GetFrameRate(); // what is rounded would add up
    std::shared_ptr<AVFrame> frame(m_frame.release(), platform::FFmpegDeleter());
    m_frame.reset(FFmpeg().av_frame_alloc());
    return {std::move(frame), time};
}

LRational FFmpegVideoSource::ShapeOf(const Picture& picture) const
{
    const AVRational aspect = m_film->GetPixelAspect(*picture.frame);
    return {aspect.num, aspect.den};
}

// Before the first key frame, decoders show what they can't know.
bool FFmpegVideoSource::MayShow(int64_t time, bool is_key_frame)
{
    if (is_key_frame && !m_key_time)
        m_key_time = time; // some formats don't mark its packet
    const bool is_whole = m_key_time ? time >= *m_key_time : ++m_left_out > kMostPicturesBeforeKeyFrame;
    return is_whole && time >= m_last_time;
}

bool FFmpegVideoSource::Seek(int64_t time)
{
    std::lock_guard guard(m_lock);
    time = std::max<int64_t>(time, 0);
    if (HasError() || !m_film->CanSeek())
        return false;
    m_sought = {time, 0};
    if (m_shown && time >= m_shown.time && m_film->IsSameGroup(m_shown.time, time)) {
        m_candidate = m_shown;
        return true;
    }
    if (SeekFile() || SeekFurtherBack())
        return true;
    m_sought.reset();
    return false;
}

bool FFmpegVideoSource::SeekFile()
{
    if (!m_film->Seek(std::max<int64_t>(0, m_sought->time - m_sought->stepBack)))
        return false;
    Restart();
    if (!m_film->HasTimes())
        m_end = m_film->GetCountedTime();
    return true;
}

// For packets from another place of the film.
void FFmpegVideoSource::Restart()
{
    FFmpeg().avcodec_flush_buffers(m_decoder.get());
    m_ahead.clear();
    m_candidate = {};
    m_has_ended = false;
    m_last_time = INT64_MIN;
    m_key_time.reset();
    m_left_out = 0;
}

// Recordings have no index: a search for a time ends between key frames.
bool FFmpegVideoSource::SeekFurtherBack()
{
    while (m_sought->time > m_sought->stepBack) {
        m_sought->stepBack = std::max<int64_t>(1000, 2 * m_sought->stepBack);
        if (SeekFile())
            return true;
    }
    return false;
}

} // namespace

LVideoSource OpenFilmPictures(LTaskProgress& progress, std::unique_ptr<FFmpegReader> film)
{
    return LMakeVideoSource<FFmpegVideoSource>(progress, std::move(film));
}
