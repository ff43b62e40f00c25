#include "media/bluray/ts_muxer.h"

#include "foundation/files/paths.h"
#include "media/time_stamps.h"

#include <algorithm>

// Films begin ten minutes after the clock's zero, so that no time lies before that.
static constexpr int64_t kFilmStart = 600 * 90'000;

static constexpr int64_t kLead = 45'000;          // time stamps from a picture's first packet to its decoding
static constexpr int64_t kTablesEvery = 45'000;   // time stamps
static constexpr int64_t kClockEvery = 2'430'000; // ticks; players allow for 100 ms
static constexpr int64_t kPacketTicks = 846;      // at 48 Mbit/s
static constexpr uint32_t kPacketsTogether = 32;  // a disc has them in units of three sectors

static constexpr uint8_t kPictures = 0xE0; // kinds of data, as their headers tell
static constexpr uint8_t kPrivateStream = 0xBD;

TsMuxer::TsMuxer(OutputFileSink& sink, const std::string& path, const VideoOutputSettings& settings, BlurayClip* clip)
    : m_sink(sink)
    , m_path(path)
    , m_settings(settings.m2ts)
    , m_clip(clip)
    , m_start(kFilmStart + settings.disc_file.start_time * 90)
{
}

bool TsMuxer::WritePacket(const EncodedPacket& packet, int stream)
{
    if (packet.data.empty() || m_sink.HasFailed())
        return false;
    if (stream != kVideo && stream != kAudio)
        return true; // subtitles are for DVDs
    const int64_t time = m_start + FindTimeStamp(packet.pts, packet.timeBase);
    const int64_t decoding_time =
        packet.dts == EncodedPacket::kNoTime ? time : m_start + FindTimeStamp(packet.dts, packet.timeBase);
    const bool is_first = m_packet_count == 0;
    if (is_first)
        m_clock = m_next_clock_packet = (decoding_time - kLead) * kClockTicksPerTimeStamp;
    WaitUntil((decoding_time - kLead) * kClockTicksPerTimeStamp);
    const bool is_key_frame = stream == kVideo && packet.flags & EncodedPacket::kKeyFrame;
    if (is_key_frame)
        MakeRoomForStart();
    if (is_first || is_key_frame || decoding_time > m_last_tables + kTablesEvery) {
        AddTables();
        m_last_tables = decoding_time;
    }
    if (stream == kVideo)
        AddPicture(packet, time, decoding_time);
    else
        AddSound(packet, time);
    m_last_time = std::max(m_last_time, time);
    m_last_decoding_time = decoding_time;

    constexpr size_t kBlock = 1 << 18;
    return m_bytes.size() < kBlock || WriteOut();
}

// The player sets its clock by ours, so that one must be heard of in a pause, too.
void TsMuxer::WaitUntil(int64_t clock)
{
    while (m_next_clock_packet < clock) {
        m_clock = std::max(m_clock, m_next_clock_packet);
        AddClockWhenDue();
    }
    m_clock = std::max(m_clock, clock);
}

// Players that go to a key frame read from the beginning of its unit. Unless they find the tables there, too, they lose
// the picture, and show those that follow on top of what was seen before.
void TsMuxer::MakeRoomForStart()
{
    constexpr uint32_t kStart = 5; // three tables, the clock and the picture's first packet
    while (m_settings.bdav && m_packet_count % kPacketsTogether > kPacketsTogether - kStart)
        Add(ts::MakeNullPacket());
}

void TsMuxer::AddTables()
{
    constexpr uint8_t kBlurayDisc[] = {5, 4, 'H', 'D', 'M', 'V', 0x88, 4, 0x0F, 0xFF, 0xFC, 0xFC};
    static constexpr uint8_t kHighProfile[] = {0x28, 4, 100, 0, 41, 0xBF};
    static constexpr uint8_t kStereo96kHz[] = {5, 8, 'H', 'D', 'M', 'V', 0, 0x80, 0x34, 0xC0};
    constexpr ts::Program kPrograms[] = {{0, ts::kSitPid}, {1, ts::kPmtPid}};
    static constexpr ts::Stream kBlurayStreams[] = {
        {0x1B, ts::kVideoPid, kHighProfile}, {0x80, ts::kAudioPid, kStereo96kHz}};
    static constexpr ts::Stream kPlainStreams[] = {{0x81, ts::kAudioPid}, {0x02, ts::kVideoPid}};

    ts::Packet tables[] = {ts::MakePat(kPrograms),
        m_settings.bdav ? ts::MakePmt(kBlurayDisc, kBlurayStreams) : ts::MakePmt({}, kPlainStreams), ts::MakeSit()};
    ts::SetCounter(tables[0], m_table_counter);
    ts::SetCounter(tables[1], m_table_counter);
    ts::SetCounter(tables[2], ++m_table_counter);
    for (const ts::Packet& table : tables)
        Add(table);
}

void TsMuxer::AddClockWhenDue()
{
    if (m_clock < m_next_clock_packet)
        return;
    m_next_clock_packet = m_clock + kClockEvery;
    Add(ts::MakeClockPacket(m_clock));
}

void TsMuxer::AddPicture(const EncodedPacket& packet, int64_t time, int64_t decoding_time)
{
    AddClockWhenDue(); // not between a key frame's place and its first packet
    if (packet.flags & EncodedPacket::kKeyFrame)
        m_key_frames.push_back({time, m_packet_count});
    if (packet.flags & EncodedPacket::kWantedKeyFrame)
        m_chapters.push_back(uint32_t(time / 2));
    m_time_base = packet.timeBase;
    m_last_picture = std::max(m_last_picture, packet.pts);

    const bool has_two_times = decoding_time != time;
    uint8_t times[2 * kTimeStampSize];
    uint8_t* end = WriteTimeStamp(times, has_two_times ? 3 : 2, time);
    if (has_two_times)
        end = WriteTimeStamp(end, 1, decoding_time);
    AddData(packet, {times, end}, kPictures, ts::kVideoPid, m_video_counter);
}

void TsMuxer::AddSound(const EncodedPacket& packet, int64_t time)
{
    uint8_t times[kTimeStampSize];
    WriteTimeStamp(times, 2, time);
    AddData(packet, times, kPrivateStream, ts::kAudioPid, m_audio_counter);
}

void TsMuxer::AddData(
    const EncodedPacket& packet, std::span<const uint8_t> times, uint8_t kind, uint16_t pid, uint8_t& counter)
{
    constexpr size_t kBeforeLength = 6;
    constexpr size_t kPlainHeader = 9;
    const size_t size = kPlainHeader + times.size() + packet.data.size();
    const size_t length = size - kBeforeLength;
    m_data.resize(kPlainHeader);
    WriteBig32(&m_data[0], 0x100 | kind);
    WriteBig16(&m_data[4], length > 0xFFFF ? 0 : length); // 0 stands for large pictures
    m_data[6] = 0x84;                                     // the data begin with a picture or a piece of sound
    m_data[7] = times.size() > kTimeStampSize ? 0xC0 : 0x80;
    m_data[8] = times.size();
    m_data.insert(m_data.end(), times.begin(), times.end());
    m_data.insert(m_data.end(), packet.data.begin(), packet.data.end());

    for (std::span<const uint8_t> left = m_data; !left.empty();) {
        AddClockWhenDue();
        const bool is_start = left.size() == size;
        Add(ts::TakeData(left, pid, counter++, is_start));
    }
}

void TsMuxer::Add(const ts::Packet& packet)
{
    if (m_settings.bdav) {
        uint8_t arrival[ts::kArrivalTimeSize];
        WriteBig32(arrival, m_clock & 0x3FFFFFFF);
        m_bytes.insert(m_bytes.end(), std::begin(arrival), std::end(arrival));
    }
    m_bytes.insert(m_bytes.end(), packet.begin(), packet.end());
    m_clock += kPacketTicks;
    m_packet_count++;
}

bool TsMuxer::WriteOut()
{
    const bool is_good = m_sink.Write(m_bytes.data(), m_bytes.size());
    m_bytes.clear();
    return is_good;
}

bool TsMuxer::Finish()
{
    if (m_packet_count == 0)
        return false;
    while (m_settings.bdav && m_packet_count % kPacketsTogether != 0)
        Add(ts::MakeNullPacket());
    WriteOut();
    if (m_settings.bdav)
        WriteClipInformation();
    return m_sink.Finish();
}

void TsMuxer::WriteClipInformation()
{
    constexpr uint32_t kHalfASecond = 22'500;
    const BlurayClip clip = {.video_format = EncodeBlurayVideoFormat(m_time_base),
        .begin = uint32_t(m_start / 2),
        .end = uint32_t((m_start + FindTimeStamp(m_last_picture + 1, m_time_base)) / 2),
        .chapters = m_chapters};
    const int64_t seconds = (m_last_decoding_time - m_start + 45'000) / 90'000;
    const ClipInformation information = {.video_format = clip.video_format,
        .packet_count = m_packet_count,
        .bytes_per_second = seconds > 0 ? uint32_t(m_packet_count * uint64_t(192) / seconds) : 0,
        .begin = clip.begin,
        .end = uint32_t(m_last_time / 2) + kHalfASecond,
        .key_frames = m_key_frames};
    const BigEndianTable file = information.MakeFile();
    m_sink.StartFile(LChangeExtension(m_path, ".clpi"));
    m_sink.Write(file.GetBytes().data(), file.GetSize());
    if (m_clip)
        *m_clip = clip;
}
