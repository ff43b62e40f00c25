#include "media/reader/film_clock.h"

#include <algorithm>
#include <cstdlib>

static constexpr int64_t kJump = 10000000;
static constexpr int64_t kLongestPause = 3 * 3600 * int64_t(1000000); // what is longer comes from a damaged file

int64_t FilmClock::GetOffset(const Packet& packet)
{
    if (!m_rules.start) {
        m_rules.start = std::abs(packet.time) > kJump ? packet.time : 0;
        m_parts[0].offset = -*m_rules.start;
    }
    const auto [entry, is_first] = m_streams.try_emplace(packet.stream);
    Stream& stream = entry->second;
    if (is_first)
        stream.part = FindPart(packet.position);
    else if (IsJump(stream, packet.time + m_parts[stream.part].offset))
        EnterNextPart(stream, packet);
    const int64_t offset = m_parts[stream.part].offset;
    stream.last = packet.time + offset;
    stream.next = stream.last + packet.duration;
    return offset;
}

bool FilmClock::IsJump(const Stream& stream, int64_t time) const
{
    const int64_t step = time - stream.next;
    return step < -kJump || time + m_rules.stepBack < stream.last ||
           step > (m_rules.isRecording ? kJump : kLongestPause);
}

// The first stream that comes to a joint goes on without a gap. The others follow it, so that pictures and sound stay
// together.
void FilmClock::EnterNextPart(Stream& stream, const Packet& packet)
{
    const size_t next = stream.part + 1;
    if (next < m_parts.size() && std::abs(packet.time + m_parts[next].offset - stream.next) <= kJump) {
        stream.part = next;
        return;
    }
    m_parts.resize(next);
    m_parts.push_back({stream.next - packet.time, stream.next, packet.position});
    stream.part = next;
}

size_t FilmClock::FindPart(int64_t position) const
{
    if (position < 0)
        return m_sought_part;
    size_t part = m_parts.size() - 1;
    while (part > 0 && m_parts[part].position > position)
        --part;
    return part;
}

size_t FilmClock::FindPartAt(int64_t time) const
{
    size_t part = m_parts.size() - 1;
    while (part > 0 && m_parts[part].begin > time)
        --part;
    return part;
}

void FilmClock::Seek(int64_t time)
{
    m_streams.clear();
    m_sought_part = FindPartAt(time);
}
