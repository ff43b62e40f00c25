#include "media/reader/key_pictures.h"

#include "platform/ffmpeg/ffmpeg.h"

#include <algorithm>
#include <span>

namespace {

enum class Kind {
    Start,     // nothing behind it needs what came before
    OpenStart, // only pictures that are shown before it do
    Between,   // needs others on both sides
    Other,
};

Kind FindMpegKind(uint8_t type, bool is_closed)
{
    constexpr uint8_t kWhole = 1, kBetween = 3;
    if (type == kWhole)
        return is_closed ? Kind::Start : Kind::OpenStart;
    return type == kBetween ? Kind::Between : Kind::Other;
}

Kind FindHevcKind(uint8_t type)
{
    switch (type) {
    case 8:
    case 9:
        return Kind::Between;
    case 19:
    case 20:
        return Kind::Start;
    case 21:
        return Kind::OpenStart;
    default:
        return Kind::Other;
    }
}

// FFmpeg's mark of key frames doesn't say which of them are meant to be begun with.
Kind FindKind(std::span<const uint8_t> picture, int codec_id)
{
    constexpr uint8_t kStart[] = {0, 0, 1};
    constexpr uint8_t kMpegPicture = 0, kMpegGroup = 0xB8;
    const bool is_h264 = codec_id == AV_CODEC_ID_H264, is_hevc = codec_id == AV_CODEC_ID_HEVC;
    bool is_closed = false;
    auto unit = std::ranges::search(picture, kStart).begin();
    for (; picture.end() - unit >= 8; unit = std::search(unit + 3, picture.end(), kStart, std::end(kStart))) {
        const uint8_t code = unit[3];
        if (is_h264 && (code & 31) >= 1 && (code & 31) <= 5) // a part of the picture itself
            return (code & 31) == 5 ? Kind::Start : Kind::Other;
        if (is_hevc && code >> 1 < 32)
            return FindHevcKind(code >> 1);
        if (is_h264 || is_hevc)
            continue;
        if (code == kMpegGroup)
            is_closed = unit[7] & 0x40;
        if (code == kMpegPicture)
            return FindMpegKind(unit[5] >> 3 & 7, is_closed);
    }
    return Kind::Other;
}

bool IsKnown(int codec_id)
{
    constexpr int kCodecs[] = {AV_CODEC_ID_H264, AV_CODEC_ID_HEVC, AV_CODEC_ID_MPEG1VIDEO, AV_CODEC_ID_MPEG2VIDEO};
    return std::ranges::find(kCodecs, codec_id) != std::end(kCodecs);
}

} // namespace

void KeyPictures::Note(const AVPacket& packet, int codec_id)
{
    const Kind kind = IsKnown(codec_id) ? FindKind({packet.data, size_t(packet.size)}, codec_id) : Kind::Other;
    if (kind == Kind::Between && m_may_need_older) {
        if (m_places.size() == 1)
            return; // nobody can decode what needs pictures from before the film
        m_places.back().time += packet.duration;
    } else {
        m_may_need_older = kind == Kind::OpenStart;
    }
    if ((kind == Kind::Start || kind == Kind::OpenStart) && packet.pos > 0)
        m_places.push_back({packet.pos, m_time});
    m_time += packet.duration;
}

KeyPictures::Place KeyPictures::FindBefore(int64_t time) const
{
    const auto later = std::ranges::upper_bound(m_places, time, {}, &Place::time);
    return later == m_places.begin() ? m_places.front() : later[-1];
}
