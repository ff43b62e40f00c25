/*
 * Reads a Standard MIDI File into an LMidiSequence. Load checks the header and hands what follows
 * to the loader of its format, which cuts off track chunks and runs a parser over them. The parser
 * gives channel events back to the loader, while tempos, signatures and the notice go straight
 * into the song. Its position may run past the end of the chunk, so data that is cut short ends a
 * track instead of failing the load.
 */
#include "foundation/big_endian.h"
#include "foundation/files/file.h"
#include "foundation/texts/encodings.h"
#include "sound/midi/midi_sequence.h"

#include <algorithm>
#include <limits>

namespace {

constexpr size_t kHeaderSize = 14;
constexpr size_t kChunkHeaderSize = 8;

const uint8_t* Bytes(std::string_view text)
{
    return reinterpret_cast<const uint8_t*>(text.data());
}

// Takes a chunk with its header from the front of the file. False when it isn't one of a track or isn't there whole.
bool TakeTrackChunk(std::string_view& file, std::string_view& chunk)
{
    if (file.size() < kChunkHeaderSize || !file.starts_with("MTrk"))
        return false;
    const size_t length = ReadBig32(Bytes(file) + 4);
    file.remove_prefix(kChunkHeaderSize);
    // The header is already taken off the file here, but both loaders give up on false.
    if (length > file.size())
        return false;
    chunk = file.substr(0, length);
    file.remove_prefix(length);
    return true;
}

// Each track of a file begins at 0 again, and more than one may bring tempos.
template<class Event>
void InsertByTick(std::vector<Event>& events, const Event& event)
{
    // Goes behind those of the same tick, so of two tempos at one tick the one read later counts:
    // LMidiTicksToMs gives the earlier one no time.
    events.insert(std::ranges::upper_bound(events, event.tick, {}, &Event::tick), event);
}

// Reads the events of one chunk. Where they run over its end, the track ends.
class LMidiParser {
public:
    LMidiParser(LMidiSequence& song, std::string_view chunk) : m_song(song), m_chunk(chunk) {}

    // True for an event of a channel. What concerns the whole song goes there, and a name to `track_name`.
    bool ReadEvent(LMidiEvent& event, std::string& track_name)
    {
        const uint32_t delta = TakeNumber();
        // Added in 64 bits and held at the largest tick: a delta can be 268,435,455, and nine of
        // these would overflow int32_t.
        m_tick = int32_t(std::min<int64_t>(int64_t(m_tick) + delta, std::numeric_limits<int32_t>::max()));
        if (IsAtEnd())
            return false;
        const uint8_t first = m_chunk[m_position];
        if (first == 0xFF) {
            m_position++;
            const uint8_t type = TakeByte();
            UseMetaEvent(type, TakeData(), track_name);
            return false;
        }
        // System exclusive data has its length in front, as meta events do. It is skipped, and the
        // running status stays as it was.
        if (first == 0xF0 || first == 0xF7) {
            m_position++;
            TakeData();
            return false;
        }
        if (first > 0xF0) {
            m_position += 2;
            return false;
        }
        // Below 0x80 the byte is already data, and the status before it still holds. After 90 3C
        // 40, a delta and then 3E 40 make a second event with status 0x90.
        if (first >= 0x80)
            m_status = TakeByte();
        event = {.tick = m_tick, .status = m_status, .data1 = TakeByte()};
        if (event.HasTwoBytes())
            event.data2 = TakeByte();
        // Drops data that came before any status, and an event that ran over the end. A position
        // equal to the size is right: the event ended exactly there.
        return m_status != 0 && m_position <= m_chunk.size();
    }

    bool IsAtEnd() const { return m_position >= m_chunk.size(); }
    // Asked only while IsAtEnd is false, so the size isn't 0.
    double Progress() const { return double(m_position) / double(m_chunk.size()); }

private:
    // 0 behind the end, where the position goes on: what was read there doesn't count.
    uint8_t TakeByte()
    {
        const size_t at = m_position++;
        return at < m_chunk.size() ? m_chunk[at] : 0;
    }

    uint32_t TakeNumber()
    {
        // Each byte brings seven bits, the highest first, and a set top bit says that another
        // follows: 0x81 0x48 gives 1 << 7 | 72 = 200. Four bytes at most keep the number within 28
        // bits.
        constexpr int kMostBytes = 4;
        uint32_t number = 0;
        for (int i = 0; i < kMostBytes; i++) {
            const uint8_t byte = TakeByte();
            number = number << 7 | (byte & 0x7F);
            if (byte < 0x80)
                break;
        }
        return number;
    }

    std::string_view TakeData()
    {
        const uint32_t length = TakeNumber();
        // The position may already be behind the end, where substr would throw.
        const std::string_view rest = m_chunk.substr(std::min(m_position, m_chunk.size()));
        m_position += length;
        // Data that isn't there whole counts as empty. The position has still moved by the full
        // length, so the track ends here.
        return length <= rest.size() ? rest.substr(0, length) : std::string_view();
    }

    void UseMetaEvent(uint8_t type, std::string_view data, std::string& track_name)
    {
        constexpr size_t kLongestText = 259;
        const uint8_t* const bytes = Bytes(data);
        // Other types are passed over, even 0x2F, the end of a track: here a track ends with its
        // chunk. The sizes are checked before the bytes are read, as the data may be empty.
        if (type == 0x02) {
            m_song.notice = LCutUTF8(data, kLongestText);
        } else if (type == 0x03) {
            track_name = LCutUTF8(data, kLongestText);
        } else if (type == 0x51 && data.size() >= 3) {
            // Three bytes, the highest first: 07 A1 20 is 500,000. A tempo of 0 is left out, since
            // no time would pass after it.
            if (const uint32_t tempo = bytes[0] << 16 | ReadBig16(bytes + 1))
                InsertByTick(m_song.tempos, {m_tick, tempo});
        } else if (type == 0x58 && data.size() >= 4) {
            InsertByTick(m_song.time_signatures, {m_tick, bytes[0], bytes[1], bytes[2], bytes[3]});
        } else if (type == 0x59 && data.size() >= 2) {
            InsertByTick(m_song.key_signatures, {m_tick, int8_t(bytes[0]), bytes[1]});
        }
    }

    LMidiSequence& m_song;
    std::string_view m_chunk;
    size_t m_position = 0;
    int32_t m_tick = 0;
    uint8_t m_status = 0;
};

// All notes in one chunk: each channel becomes a track.
LTaskResult LoadFormat0(LTaskProgress& progress, std::string_view file, LMidiSequence& song)
{
    std::string_view chunk;
    if (!TakeTrackChunk(file, chunk))
        return LTaskResult::Failed;
    song.tracks.resize(1);
    for (LMidiParser parser(song, chunk); !parser.IsAtEnd();) {
        progress.SetProgress(parser.Progress());
        if (progress.IsCancelled())
            return LTaskResult::Cancelled;
        LMidiEvent event;
        // The name is looked up anew for each event, because resize may move the tracks.
        if (!parser.ReadEvent(event, song.tracks[0].name))
            continue;
        const size_t channel = event.status & 0x0F;
        // The channel is the index of its track, so a first event on channel 9 makes ten tracks,
        // and those without events stay empty.
        if (channel >= song.tracks.size())
            song.tracks.resize(channel + 1);
        song.tracks[channel].events.push_back(event);
    }
    song.name = song.tracks[0].name;
    return LTaskResult::Done;
}

// A chunk without notes, such as that of the tempos, makes no track.
LTaskResult LoadFormat1(LTaskProgress& progress, std::string_view file, int chunk_count, LMidiSequence& song)
{
    // Takes away the empty track that a new song has; a file without notes leaves none.
    song.tracks.clear();
    std::string_view chunk;
    // Fewer chunks than stated are accepted if the file ends after a whole one. Anything else in
    // place of a track chunk fails.
    for (int i = 0; i < chunk_count && !file.empty(); i++) {
        progress.SetProgress(double(i) / chunk_count);
        if (!TakeTrackChunk(file, chunk))
            return LTaskResult::Failed;
        LMidiTrack track;
        LMidiEvent event;
        for (LMidiParser parser(song, chunk); !parser.IsAtEnd();)
            if (parser.ReadEvent(event, track.name))
                track.events.push_back(event);
        // The first chunk names the song even when it has no notes and makes no track.
        if (i == 0)
            song.name = track.name;
        if (!track.events.empty())
            song.tracks.push_back(std::move(track));
        if (progress.IsCancelled())
            return LTaskResult::Cancelled;
    }
    return LTaskResult::Done;
}

} // namespace

LTaskResult LMidiSequence::Load(LTaskProgress& progress, std::string_view file)
{
    *this = {};
    if (file.size() < kHeaderSize || !file.starts_with("MThd") || ReadBig32(Bytes(file) + 4) != 6)
        return LTaskResult::Failed;
    const uint32_t format = ReadBig16(Bytes(file) + 8);
    const int chunk_count = int(ReadBig16(Bytes(file) + 10));
    const uint32_t ticks = ReadBig16(Bytes(file) + 12);
    if (format > 1 || ticks == 0 || ticks >= 0x8000) // from there on they are parts of film pictures
        return LTaskResult::Failed;
    division = int32_t(ticks);
    file.remove_prefix(kHeaderSize);
    return format == 0 ? LoadFormat0(progress, file, *this) : LoadFormat1(progress, file, chunk_count, *this);
}

LTaskResult LMidiSequence::LoadFile(LTaskProgress& progress, const std::string& path)
{
    char sign[4];
    std::string file;
    LFile start = LOpenToRead(path);
    // Four bytes are enough to turn down another kind of file before the whole of it is read.
    const bool is_midi = start.Read(sign, sizeof sign) == sizeof sign && std::string_view(sign, sizeof sign) == "MThd";
    return is_midi && LReadFileBytes(path, file) ? Load(progress, file) : LTaskResult::Failed;
}
