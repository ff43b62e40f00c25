#include "media/reader/film_packets.h"

#include "media/output/encoded_packet.h"
#include "media/reader/media_file.h"
#include "platform/ffmpeg/ffmpeg.h"

#include <algorithm>

static_assert(EncodedPacket::kNoTime == AV_NOPTS_VALUE);

FilmPackets::FilmPackets(std::unique_ptr<FFmpegReader> film) : m_film(std::move(film))
{
    const AVStream& stream = GetStream();
    m_film->Follow(stream);
    m_film->FindMissingTimes();
    const AVRational aspect = stream.sample_aspect_ratio;
    m_description.format = LImageFormat(LPixelFormat::YUV420, stream.codecpar->width, stream.codecpar->height);
    if (aspect.num > 0 && aspect.den > 0)
        m_description.format.SetPixelAspect({aspect.num, aspect.den});
    m_description.frameRate = m_description.averageFrameRate = m_film->GetFrameRate();
    m_duration = m_film->GetStreamDurationMs(stream).value_or(kUnknownDuration);
}

FFmpegReader::Result FilmPackets::ReadRawVideoPacket(EncodedPacket& packet, bool& is_shown)
{
    const platform::FFmpegPtr<AVPacket> read(platform::FFmpeg().av_packet_alloc());
    const FFmpegReader::Result result = m_film->ReadPacket(*read);
    if (result != FFmpegReader::Result::Packet)
        return result;
    const AVRational unit = GetStream().time_base;
    packet.pts = read->pts;
    packet.dts = read->dts;
    packet.duration = read->duration;
    packet.timeBase = {unit.num, unit.den};
    packet.flags = read->flags & AV_PKT_FLAG_KEY ? EncodedPacket::kKeyFrame : 0;
    packet.data.assign(read->data, read->data + read->size);
    is_shown = !(read->flags & AV_PKT_FLAG_DISCARD);
    return result;
}

void FilmPackets::FindBeginning(LTaskProgress& progress)
{
    if (!ReadUntilShown(progress))
        return;
    m_begins_hidden = m_waiting.size() > 1;
    m_first_time = m_waiting.front()->pts;
}

// What was cut off a film may still be in its file. Pictures of it go along when one that is shown comes after them,
// because that may need them.
bool FilmPackets::ReadUntilShown(LTaskProgress& progress)
{
    using Result = FFmpegReader::Result;
    bool is_shown = false;
    while (m_waiting.empty() || !is_shown) {
        if (HasError() || progress.IsCancelled())
            return false;
        const auto packet = std::make_shared<EncodedPacket>();
        const Result result = ReadRawVideoPacket(*packet, is_shown);
        if (result == Result::Failed)
            return Fail(m_film->GetFailureReason());
        if (result == Result::End) {
            m_waiting.clear();
            m_duration = m_duration == kUnknownDuration ? m_end : m_duration;
            return false;
        }
        const bool is_before = !is_shown && packet->pts < m_first_time; // and after, nothing needs it
        if (result == Result::Packet && !is_before && (m_has_begun || !m_waiting.empty() || packet->flags != 0))
            m_waiting.push_back(packet);
    }
    return !HasCutInside() || Fail("A part was cut out of this film. Its pictures have to be encoded anew.");
}

// Then the film goes on with pictures that need some of what was cut out.
bool FilmPackets::HasCutInside() const
{
    return m_has_begun && std::ranges::any_of(m_waiting, [&](const auto& packet) {
        return packet != m_waiting.back() && packet->flags != 0 && packet->pts <= m_waiting.back()->pts;
    });
}

// Some files tell only one of the two times, or let decoding times stand still. False when nothing tells the order.
bool FilmPackets::CompleteTimes(EncodedPacket& packet)
{
    const int delay = GetStream().codecpar->video_delay; // pictures that wait for others
    const int64_t step = std::max<int64_t>(packet.duration, 1);
    if (packet.dts == EncodedPacket::kNoTime && m_has_begun)
        packet.dts = m_last_decoding + step;
    else if (packet.dts == EncodedPacket::kNoTime && packet.pts != EncodedPacket::kNoTime)
        packet.dts = packet.pts - delay * step;
    if (packet.pts == EncodedPacket::kNoTime && delay == 0)
        packet.pts = packet.dts;
    if (packet.pts == EncodedPacket::kNoTime)
        return false;
    if (m_has_begun)
        packet.dts = std::max(packet.dts, m_last_decoding + 1);
    packet.pts = std::max(packet.pts, packet.dts);
    m_last_decoding = packet.dts;
    return true;
}

bool FilmPackets::Fail(const std::string& reason)
{
    m_error = kVideoReadFailed;
    m_failure_reason = reason;
    return false;
}

bool FilmPackets::ReadFrame(LTaskProgress& progress, LVideoFrame& frame, uint32_t)
{
    if (m_waiting.empty() && !ReadUntilShown(progress))
        return false;
    const std::shared_ptr<EncodedPacket> packet = m_waiting.front();
    m_waiting.pop_front();
    if (!CompleteTimes(*packet))
        return Fail("This film's file doesn't tell when its pictures are shown. They have to be encoded anew.");
    m_has_begun = true;
    const AVRational unit = GetStream().time_base;
    m_end = std::max(m_end, FilmTimeMs(packet->pts + packet->duration, unit));
    m_last_time =
        std::max(FilmTimeMs(packet->dts, unit), m_last_time + 1); // none is left out for a time that it shares
    frame.Clear();
    frame.SetTime(m_last_time);
    frame.SetPacket(packet);
    return true;
}

std::shared_ptr<FilmPackets> OpenFilmPackets(LTaskProgress& progress, const std::string& path)
{
    std::unique_ptr<FFmpegReader> film = OpenMediaFile(progress, path);
    if (!film || !film->GetVideoStream())
        return nullptr;
    if (film->IsProtected()) {
        ShowProtectedError(progress, path);
        return nullptr;
    }
    const auto packets = std::make_shared<FilmPackets>(std::move(film));
    packets->FindBeginning(progress);
    return packets;
}
