#include "media/reader/film_clock.h"

#include <algorithm>
#include <cstdlib>

static constexpr int64_t kJump = 10000000;
static constexpr int64_t kLongestPause = 3 * 3600 * int64_t(1000000); // what is longer comes from a damaged file
static constexpr int64_t kInterleaving = 2 << 20;                     // bytes between a picture and its sound

std::optional<int64_t> FilmClock::GetOffset(const Packet& packet)
{
    if (!m_rules.start) {
        m_rules.start = std::abs(packet.time) > kJump ? packet.time : 0;
        m_parts[0].offset = -*m_rules.start;
    }
    if (packet.stream == m_rules.lateStream && !m_streams.empty())
        JoinOthers(packet.stream);
    else if (!m_streams.contains(packet.stream) && IsFarFromBegin(packet))
        return {};
    const auto [entry, is_first] = m_streams.try_emplace(packet.stream);
    Stream& stream = entry->second;
    if (is_first || !MayLieIn(stream.part, packet))
        stream.part = FindPart(packet);
    else if (IsJump(stream, packet))
        EnterNextPart(stream, packet);
    const int64_t offset = m_parts[stream.part].offset;
    stream.last = packet.time + offset;
    stream.next = stream.last + packet.duration;
    return offset;
}

int64_t FilmClock::GetOffsetOfUnseen(int stream) const
{
    const auto known = m_streams.find(stream);
    return m_parts[known == m_streams.end() ? FindPartAt(m_sought) : known->second.part].offset;
}

// All streams of a recording begin together. When several packets say otherwise, it is so.
bool FilmClock::IsFarFromBegin(const Packet& packet)
{
    constexpr int kEnoughToBelieve = 8;
    return m_rules.isRecording && m_sought == 0 && std::abs(packet.time + m_parts[0].offset) > 6 * kJump &&
           ++m_far_packets < kEnoughToBelieve;
}

void FilmClock::JoinOthers(int stream)
{
    constexpr int64_t kLongestLead = 5000000; // of pictures in the file
    Stream joined =
        std::ranges::max_element(m_streams, {}, [](const auto& other) { return other.second.last; })->second;
    joined.last -= kLongestLead;
    m_streams.emplace(stream, joined); // only before its first packet
}

bool FilmClock::IsJump(const Stream& stream, const Packet& packet) const
{
    const int64_t time = packet.time + m_parts[stream.part].offset;
    const int64_t step_back = std::max(m_rules.stepBack, m_rules.mostReordered * packet.duration);
    // The sound of a station, or of a camera whose microphone was off, pauses while the pictures go on.
    const bool is_pause = std::ranges::any_of(m_streams, [&](const auto& other) {
        return other.second.part == stream.part && std::abs(other.second.last - time) < kJump / 2;
    });
    const bool may_be_joint = m_rules.isRecording && !is_pause;
    return time + step_back < stream.last || time - stream.next > (may_be_joint ? kJump : kLongestPause);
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
    m_parts.push_back({stream.next - packet.time, stream.next, packet.position, packet.stream});
    stream.part = next;
}

bool FilmClock::MayLieIn(size_t part, const Packet& packet) const
{
    const auto begins_after = [&](const Part& other, int64_t tolerance) {
        return packet.position < other.position + (other.stream == packet.stream ? 0 : tolerance);
    };
    const bool is_before = begins_after(m_parts[part], -kInterleaving);
    const bool is_after = part + 1 < m_parts.size() && !begins_after(m_parts[part + 1], kInterleaving);
    return packet.position < 0 || (!is_before && !is_after);
}

// Near a joint the place in the file doesn't tell for sure, but then the time does.
size_t FilmClock::FindPart(const Packet& packet) const
{
    size_t found = FindPartAt(m_sought);
    int64_t nearest = INT64_MAX;
    for (size_t part = 0; part < m_parts.size() && packet.position >= 0; ++part) {
        const int64_t distance = std::abs(packet.time + m_parts[part].offset - m_sought);
        if (MayLieIn(part, packet) && distance < nearest) {
            nearest = distance;
            found = part;
        }
    }
    return found;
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
    m_sought = time;
}
