/*
 * Lays out pictures, sound and subpictures as packs of a DVD program stream and decides when each
 * pack leaves. Pictures and sound collect in m_video and m_audio until there is enough for a pack;
 * AddPack stamps it with m_clock and gathers it in m_packs. A key frame that follows other
 * pictures closes the VOBU gathered so far, which goes to the sink only then, led by the
 * navigation pack whose place OpenVobu kept. m_clock only moves forward, by the time each pack
 * takes and by waits for room in the player's buffer or for data to be due. Finish must come last,
 * as it writes what still waits.
 */
#include "media/dvd/dvd_program_stream_writer.h"

#include "foundation/files/paths.h"
#include "foundation/texts/format.h"
#include "media/time_stamps.h"

#include <algorithm>

using dvd::PacketHeader;

static constexpr int64_t kStartTime = 18'000; // so that the first picture is there when it is to be shown
static constexpr int64_t kMostAhead = 63'000; // 0.7 s
static constexpr uint8_t kVideoBuffer = 232;  // KB
static constexpr uint8_t kPrivateBuffer = 58; // KB
static constexpr uint8_t kAc3 = 0x80;         // in private stream 1
static constexpr uint8_t kSubPicture = 0x20;
static constexpr int kMostParts = 9;      // that a title has
static constexpr size_t kSoundHeader = 7; // bytes with which a piece of AC-3 begins

DvdProgramStreamWriter::DvdProgramStreamWriter(OutputFileSink& sink, const std::string& first_path, const Names& names)
    : m_sink(sink), m_folder(LGetFolderFromPath(first_path)), m_names(names)
{
}

bool DvdProgramStreamWriter::Names::StartPart(OutputFileSink& sink, const std::string& folder, int part) const
{
    if (part > kMostParts)
        sink.Fail("The film is too long for a DVD with this bitrate.");
    return sink.StartFile(LMakePath(folder, LFormat(mask, vob_number, part)));
}

static int64_t FindTime(int64_t time, LRational time_base)
{
    return FindTimeStamp(time, time_base) + kStartTime;
}

bool DvdProgramStreamWriter::WritePacket(const EncodedPacket& packet, int stream)
{
    if (packet.data.empty() || m_sink.HasFailed())
        return false;
    // True only for the first packet, of whatever stream. Later VOBUs are opened by WritePicture
    // as soon as it has closed the one before.
    if (m_packs.empty())
        OpenVobu();
    if (stream == kVideo)
        WritePicture(packet);
    else if (stream == kAudio)
        WriteSound(packet);
    else
        WriteSubPicture(packet, stream - kFirstSubPicture);
    return !m_sink.HasFailed();
}

void DvdProgramStreamWriter::WritePicture(const EncodedPacket& packet)
{
    const bool is_key_frame = packet.flags & EncodedPacket::kKeyFrame;
    const int64_t time = FindTime(packet.pts, packet.timeBase);
    const int64_t decoding_time = FindTime(packet.dts, packet.timeBase);
    if (is_key_frame && m_has_video) {
        // The rest of the old pictures must go out before the VOBU closes, so that the new one
        // begins with its key frame. Waiting sound is not flushed and moves on into the next VOBU.
        if (!m_video.empty())
            WriteVideoPack({dvd::kVideoStream}, m_video.size());
        CloseVobu(time);
        OpenVobu();
    }
    if (is_key_frame || !m_has_video) {
        m_vobu.start_time = time;
        m_vobu.first_picture = m_pictures;
    }
    if (!m_has_video) {
        m_vobu.vob_start_time = time;
        m_time_base = packet.timeBase;
        m_last_time = packet.pts;
    }
    m_pictures++;
    m_last_time = std::max(m_last_time, packet.pts);
    m_video.insert(m_video.end(), packet.data.begin(), packet.data.end());
    m_last_decoding_time = decoding_time;
    // Notes where the picture ends in m_video. The last entry's end is thus the size of m_video,
    // and WriteVideoPack relies on that.
    m_waiting_pictures.push_back({m_video.size(), decoding_time, !(packet.flags & EncodedPacket::kBPicture)});

    PacketHeader header = {dvd::kVideoStream};
    if (is_key_frame) {
        header.pts = time;
        header.dts = decoding_time;
        if (m_has_video)
            header.stuffing = 1;
        else
            header.buffer_kilobytes = kVideoBuffer;
    }
    m_has_video = true;
    // Only the first pack carries the times. The plain header after it is made anew, so the room
    // is asked for again in each round.
    while (m_video.size() >= dvd::GetRoom(header.GetSize())) {
        WriteVideoPack(header, dvd::GetRoom(header.GetSize()));
        header = {dvd::kVideoStream};
    }
    // What is left waits for the next picture, but not the times.
    if (header.pts && !m_video.empty())
        WriteVideoPack(header, m_video.size());
}

void DvdProgramStreamWriter::WriteVideoPack(PacketHeader header, size_t byte_count)
{
    // A pack has the ends of some pictures, and perhaps the start of another.
    size_t done = 0;
    WaitForRoom(byte_count);
    // The picture that holds the pack's last byte. There is one as long as byte_count is not more
    // than m_video holds.
    const auto last = std::ranges::find_if(m_waiting_pictures, [&](const Picture& p) { return p.end >= byte_count; });
    WaitUntilDue(last->decoding_time);
    const uint32_t address = m_packs.size() / dvd::kPackSize;
    // Shares the pack's bytes out among the pictures. With 2000 bytes and pictures that end at
    // 500, 1800 and 4000, the player's buffer gets entries of 500, 1300 and 200 bytes, and the
    // third picture then ends at 2000 in what is left. A reference picture is noted in the pack
    // where it ends, while the VOBU has places for it.
    for (Picture& picture : m_waiting_pictures) {
        const size_t end = std::min(picture.end, byte_count);
        if (end > done) {
            m_in_player.emplace_back(picture.decoding_time, end - done);
            m_bytes_in_player += end - done;
        }
        done = std::max(done, end);
        if (picture.end <= byte_count && picture.is_reference && m_references < m_vobu.reference_ends.size())
            m_vobu.reference_ends[m_references++] = address;
    }
    AddPack(header, {m_video.data(), byte_count});
    m_video.erase(m_video.begin(), m_video.begin() + byte_count);
    std::erase_if(m_waiting_pictures, [&](const Picture& picture) { return picture.end <= byte_count; });
    for (Picture& picture : m_waiting_pictures)
        picture.end -= byte_count;
}

// The player takes a picture out of its buffer when it decodes it.
void DvdProgramStreamWriter::WaitForRoom(size_t byte_count)
{
    const auto leave = [&] {
        m_bytes_in_player -= m_in_player.front().second;
        m_in_player.pop_front();
    };
    // Pictures whose decoding time has passed are gone from the buffer already and cost no
    // waiting.
    while (!m_in_player.empty() && m_in_player.front().first * kClockTicksPerTimeStamp <= m_clock)
        leave();
    // If the pack still does not fit into 232 KB, the clock jumps to the moment the oldest entry
    // is decoded, and so on until it fits or the buffer is empty.
    while (!m_in_player.empty() && m_bytes_in_player + byte_count > kVideoBuffer * 1024) {
        m_clock = std::max(m_clock, m_in_player.front().first * kClockTicksPerTimeStamp);
        leave();
    }
}

void DvdProgramStreamWriter::WaitUntilDue(int64_t time)
{
    // Data leave no earlier than 0.7 s before their time. For time 18,000 the limit is -45,000, so
    // the film's beginning does not wait; for 108,000 it is 45,000.
    m_clock = std::max(m_clock, (time - kMostAhead) * kClockTicksPerTimeStamp);
}

void DvdProgramStreamWriter::WriteSound(const EncodedPacket& packet)
{
    // The start is noted before the data are added, so it is the offset of this piece's first byte
    // in m_audio.
    m_waiting_sounds.push_back({m_audio.size(), FindTime(packet.pts, packet.timeBase)});
    m_audio.insert(m_audio.end(), packet.data.begin(), packet.data.end());
    constexpr size_t kMostRoom = dvd::GetRoom(19);
    while (m_audio.size() > kMostRoom)
        WriteAudioPack();
}

void DvdProgramStreamWriter::WriteAudioPack()
{
    // Which sound it is, how many of its pieces begin in this pack, and where the first one does.
    std::array<uint8_t, 4> head = {kAc3};
    PacketHeader header = {.stream = dvd::kPrivateStream1, .pts = 0, .stuffing = 1, .private_head = head};
    if (!m_has_audio)
        header.buffer_kilobytes = kPrivateBuffer;
    // The size is found with a time in the header, even if none is sent in the end. With room for
    // 2000 bytes and a piece that starts at 1996, its 7 header bytes would be cut, so the pack
    // ends at 1996.
    size_t byte_count = std::min(m_audio.size(), dvd::GetRoom(header.GetSize()));
    // Where a piece's own header is cut in two, readers give it the time of the next one.
    for (const Sound& sound : m_waiting_sounds)
        if (sound.start < byte_count && sound.start + kSoundHeader > byte_count)
            byte_count = sound.start;
    header.pts.reset();
    // Only the first piece that begins here gives the pack its time and position. The position
    // counts from 1, so a piece at the very start is told as 1, and 0 is left for a pack in which
    // none begins.
    while (!m_waiting_sounds.empty() && m_waiting_sounds.front().start < byte_count) {
        if (head[1]++ == 0) {
            header.pts = m_waiting_sounds.front().time;
            WriteBig16(&head[2], m_waiting_sounds.front().start + 1);
            WaitUntilDue(*header.pts);
        }
        m_waiting_sounds.pop_front();
    }
    // 0 can stand for no sound yet, because the navigation pack takes sector 0 of each VOBU.
    if (m_vobu.first_sound == 0)
        m_vobu.first_sound = m_packs.size() / dvd::kPackSize;
    AddPack(header, {m_audio.data(), byte_count});
    m_audio.erase(m_audio.begin(), m_audio.begin() + byte_count);
    for (Sound& sound : m_waiting_sounds)
        sound.start -= byte_count;
    m_has_audio = true;
}

void DvdProgramStreamWriter::WriteSubPicture(const EncodedPacket& packet, int number)
{
    const uint8_t head[] = {uint8_t(kSubPicture + number)};
    PacketHeader header = {.stream = dvd::kPrivateStream1,
        .pts = FindTime(packet.pts, packet.timeBase),
        .buffer_kilobytes = kPrivateBuffer,
        .private_head = head};
    // Only the first pack has the time and the buffer size. Later headers lack them, so the room
    // is asked for again each time. Nothing waits here: the packs leave at the current clock.
    for (std::span<const uint8_t> left = packet.data; !left.empty();) {
        const std::span<const uint8_t> part = left.first(std::min(left.size(), dvd::GetRoom(header.GetSize())));
        AddPack(header, part);
        left = left.subspan(part.size());
        header.pts.reset();
        header.buffer_kilobytes = 0;
    }
}

void DvdProgramStreamWriter::AddPack(const PacketHeader& header, std::span<const uint8_t> data)
{
    const dvd::Pack pack = dvd::MakePack(m_clock, header, data);
    m_packs.insert(m_packs.end(), pack.begin(), pack.end());
    m_clock += dvd::kPackTicks;
}

void DvdProgramStreamWriter::OpenVobu()
{
    // The navigation pack comes first in the VOBU and so has the earliest clock, but its content
    // is known only at the end. Its place stays blank until CloseVobu fills it.
    m_vobu.clock = m_clock;
    m_vobu.vob_id = m_names.vob_number;
    m_clock += dvd::kPackTicks;
    m_packs.resize(dvd::kPackSize);
    m_references = 0;
}

void DvdProgramStreamWriter::CloseVobu(int64_t end_time)
{
    m_vobu.sector_count = m_packs.size() / dvd::kPackSize;
    m_vobu.end_time = end_time;
    const dvd::Pack pack = dvd::MakeNavPack(m_vobu, m_time_base);
    std::ranges::copy(pack, m_packs.begin());
    // Must be noted before the write, while the file's size is still the place where this
    // navigation pack will be.
    m_nav_packs.push_back(m_sink.GetFileSize());
    m_sink.Write(m_packs.data(), m_packs.size());

    // Positions go on from here: a VOBU at sector 0 with 300 sectors puts the next at 300, with
    // 300 as the previous count. What is not set here starts afresh.
    dvd::Vobu next;
    next.sector = m_vobu.sector + m_vobu.sector_count;
    next.previous_sector_count = m_vobu.sector_count;
    next.vob_start_time = m_vobu.vob_start_time;
    m_packs.clear();
    const bool is_full = m_sink.GetFileSize() > m_largest_file && m_names.HasParts();
    if (is_full && !m_vobu.is_last) {
        // The noted places belong to the file that is being left, so they are filled in before the
        // next part starts. After the last VOBU no part follows, and Finish calls CloseFile
        // itself.
        CloseFile(end_time);
        m_names.StartPart(m_sink, m_folder, ++m_part);
    }
    m_vobu = next;
}

// Every navigation pack tells when the film ends.
void DvdProgramStreamWriter::CloseFile(int64_t end_time)
{
    uint8_t time[4];
    WriteBig32(time, end_time);
    for (const int64_t place : m_nav_packs)
        m_sink.WriteAt(place + dvd::nav::kVobEndTime, time, sizeof time);
    m_nav_packs.clear();
}

bool DvdProgramStreamWriter::Finish()
{
    constexpr uint8_t kSequenceEnd[] = {0, 0, 1, 0xB7};
    if (!m_has_video)
        return false;
    while (!m_audio.empty())
        WriteAudioPack();
    m_video.insert(m_video.end(), std::begin(kSequenceEnd), std::end(kSequenceEnd));
    // The end code counts as a picture of its own, so that WriteVideoPack finds an entry for its
    // bytes. It is due with the last picture and is no reference.
    m_waiting_pictures.push_back({m_video.size(), m_last_decoding_time, false});
    // With the end code, the rest may be a little more than one pack holds.
    while (!m_video.empty())
        WriteVideoPack({dvd::kVideoStream}, std::min(m_video.size(), dvd::GetRoom(dvd::kPlainHeaderSize)));

    // The film ends one picture after the last one shown. At 25 pictures a second and a last time
    // of 249, that is 10 s, or 900,000 + 18,000 = 918,000.
    const int64_t end_time = FindTime(m_last_time + 1, m_time_base);
    // Must be set before CloseVobu, which puts it into the navigation pack and starts no further
    // part because of it.
    m_vobu.is_last = true;
    CloseVobu(end_time);
    CloseFile(end_time);
    return m_sink.Finish();
}
