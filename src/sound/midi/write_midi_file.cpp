/*
 * Turns an LMidiSequence into the bytes of a file that Load can read. Save writes the header, then
 * a chunk with the notice, name, tempos and time signatures, then one for each track. The events
 * of a chunk are collected first, because its length stands in front of them. Times are written as
 * the distance from the event before, so events must be in order of ticks.
 */
#include "foundation/big_endian.h"
#include "sound/midi/midi_sequence.h"

#include <algorithm>

namespace {

// The length is given because the zero byte in front would otherwise end the text.
constexpr std::string_view kEndOfTrack = {"\x00\xFF\x2F\x00", 4};

void AppendNumber(std::string& out, uint32_t number)
{
    constexpr uint32_t kLargest = 0x0FFFFFFF; // a month at the usual tempo
    number = std::min(number, kLargest);
    // Leaves out leading groups of seven bits that would be 0. For 200, shift 7 gives 1 | 0x80 =
    // 0x81, and the last byte is 200 & 0x7F = 0x48.
    for (int shift = 21; shift > 0; shift -= 7)
        if (number >> shift)
            out += char(number >> shift | 0x80);
    out += char(number & 0x7F);
}

void AppendText(std::string& out, char type, std::string_view text)
{
    out += {0, char(0xFF), type};
    AppendNumber(out, uint32_t(text.size()));
    out += text;
}

void AppendBig32(std::string& out, size_t value)
{
    uint8_t bytes[4];
    WriteBig32(bytes, uint32_t(value));
    out.append(bytes, bytes + 4);
}

void AppendTrackChunk(std::string& out, std::string_view events)
{
    out += "MTrk";
    AppendBig32(out, events.size() + kEndOfTrack.size());
    out += events;
    out += kEndOfTrack;
}

std::string TempoTrack(const LMidiSequence& song)
{
    std::string out;
    AppendText(out, 0x02, song.notice);
    AppendText(out, 0x03, song.name);
    int32_t tick = 0;
    const auto go_to = [&](int32_t next) {
        AppendNumber(out, uint32_t(next - tick));
        tick = next;
    };
    auto tempo = song.tempos.begin();
    auto time = song.time_signatures.begin();
    while (tempo != song.tempos.end() || time != song.time_signatures.end()) {
        // Merges the two lists by tick. At the same tick the time signature goes first.
        if (time == song.time_signatures.end() || (tempo != song.tempos.end() && tempo->tick < time->tick)) {
            go_to(tempo->tick);
            const uint32_t duration = tempo++->microseconds;
            out += {char(0xFF), 0x51, 3, char(duration >> 16), char(duration >> 8), char(duration)};
        } else {
            go_to(time->tick);
            out += {char(0xFF), 0x58, 4, char(time->numerator), char(time->denominator), char(time->clocks),
                char(time->notes32)};
            ++time;
        }
    }
    return out;
}

std::string NoteTrack(const LMidiTrack& track)
{
    std::string out;
    AppendText(out, 0x03, track.name);
    int32_t tick = 0;
    for (const LMidiEvent& event : track.events) {
        AppendNumber(out, uint32_t(event.tick - tick));
        tick = event.tick;
        out += {char(event.status), char(event.data1)};
        if (event.HasTwoBytes())
            out += char(event.data2);
    }
    return out;
}

} // namespace

std::string LMidiSequence::Save() const
{
    std::string out = "MThd";
    AppendBig32(out, 6);
    // The upper 16 bits are the format, the lower ones the number of chunks with that of the
    // tempos: three tracks give 0x00010004.
    AppendBig32(out, 1 << 16 | (tracks.size() + 1));
    out += {char(division >> 8), char(division)};
    AppendTrackChunk(out, TempoTrack(*this));
    for (const LMidiTrack& track : tracks) // of what happens at the same time, the first track's comes first
        AppendTrackChunk(out, NoteTrack(track));
    return out;
}
