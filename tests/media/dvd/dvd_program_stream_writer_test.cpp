/*
 * Tests the program streams for DVDs by playing them back on paper. Packets from real encoders or
 * made-up ones go through a DvdProgramStreamWriter, and Walk takes the packs apart again, noting
 * for each byte of video when it arrives. CheckPlayersBuffer compares that with the decoding times
 * of the packets that went in, so it needs the same list in the same order. Other tests look at
 * how packs are filled, how a film is divided into files, what the navigation packs say, and what
 * remains after a failure.
 */
#include "media/dvd/dvd_program_stream_writer.h"

#include "foundation/big_endian.h"
#include "foundation/files/file.h"
#include "media/encoders/dvd_video_encoder.h"
#include "media/encoders/ffmpeg_audio_encoder.h"
#include "media/noise.h"
#include "support/command.h"
#include "support/small_volume.h"
#include "support/temporary_folder.h"

#include <gmock/gmock.h>

namespace {

// 200 ms in 90 kHz: what has the time 0 in a packet has 18,000 in the stream.
constexpr int64_t kDelay = 18000;

struct Stream {
    int number;
    EncodedPacket packet;
};

// Decoding runs one picture ahead of display, so the first dts is -1, which the delay turns into
// 14,400. Each picture is filled with a byte of its own, which makes lost or exchanged data show
// up in comparisons.
EncodedPacket MakePicture(int64_t number, size_t size, bool is_key_frame)
{
    EncodedPacket packet;
    packet.pts = number;
    packet.dts = number - 1;
    packet.timeBase = {1, 25};
    packet.flags = is_key_frame ? EncodedPacket::kKeyFrame : EncodedPacket::kPPicture;
    packet.data.assign(size, uint8_t(number + 1));
    return packet;
}

uint64_t ReadClock(const uint8_t* pack)
{
    uint64_t bits = 0;
    for (int i = 4; i < 10; i++)
        bits = bits << 8 | pack[i];
    // Marker bits separate the parts of the 33-bit base, hence the uneven shifts. The 9 bits below
    // it count 27 MHz ticks, 300 to each step of the base.
    const uint64_t base = (bits >> 43 & 7) << 30 | (bits >> 27 & 0x7FFF) << 15 | (bits >> 11 & 0x7FFF);
    return base * 300 + (bits >> 1 & 0x1FF);
}

// What a player gets, byte by byte and with the moment when it arrives.
struct Walk {
    explicit Walk(const std::string& files)
    {
        EXPECT_EQ(files.size() % 2048, 0u);
        uint64_t clock = 0;
        for (size_t start = 0; start + 2048 <= files.size(); start += 2048) {
            const auto* const pack = reinterpret_cast<const uint8_t*>(&files[start]);
            EXPECT_EQ(ReadBig32(pack), 0x1BAu) << start;
            const uint64_t own_clock = ReadClock(pack);
            EXPECT_GE(own_clock, clock) << start;
            // 43,885 ticks for 2048 bytes are about 10.08 Mbit/s. The next pack may not begin
            // before this one is through at that rate, and what is in a pack counts as arrived
            // only at its end.
            clock = own_clock + 43885;
            if (ReadBig32(pack + 14) == 0x1BB)
                nav_packs.push_back(start / 2048);
            else
                ReadPackets(pack, clock);
        }
    }

    void ReadPackets(const uint8_t* pack, uint64_t clock)
    {
        // The packets must fill the pack to its last byte: the loop ends only at 2048, and a gap
        // would be read as a start code and fail. The first 14 bytes are the pack's own header.
        for (size_t place = 14; place < 2048;) {
            const uint32_t stream = ReadBig32(pack + place);
            const size_t size = ReadBig16(pack + place + 4);
            ASSERT_TRUE(place + 6 + size <= 2048 && (stream == 0x1E0 || stream == 0x1BD || stream == 0x1BE));
            // Padding has just a start code and a length before its content. The other packets
            // have 9 bytes and then as many as the ninth says.
            const size_t data = stream == 0x1BE ? 6 : 9 + pack[place + 8];
            if (stream == 0x1E0) {
                video.append(reinterpret_cast<const char*>(pack + place + data), size + 6 - data);
                // Only the new bytes get this clock; those that were there keep theirs.
                arrivals.resize(video.size(), clock);
            } else if (stream == 0x1BD) {
                sound_size += size + 6 - data - 4;
            }
            place += 6 + size;
        }
    }

    std::vector<size_t> nav_packs;
    std::string video;
    std::vector<uint64_t> arrivals; // of each of its bytes
    size_t sound_size = 0;
};

// Whether each picture is there when the player wants to decode it, and the player always has room for what comes.
void CheckPlayersBuffer(const Walk& walk, const std::vector<Stream>& packets)
{
    size_t end = 0;
    size_t begin_of_waiting = 0;
    for (const auto& [stream, packet] : packets) {
        if (stream != DvdProgramStreamWriter::kVideo)
            continue;
        end += packet.data.size();
        ASSERT_LE(end, walk.video.size());
        // In 27 MHz like the arrivals: at 25 pictures a second, dts 0 gives 18,000 * 300 =
        // 5,400,000.
        const uint64_t decoding = (packet.dts * 90000 * packet.timeBase.num / packet.timeBase.den + kDelay) * 300;
        EXPECT_LE(walk.arrivals[end - 1], decoding) << "picture " << packet.pts << " is late";
        // Just before it is decoded it is there itself, and all that has come since.
        const auto arrived = std::ranges::lower_bound(walk.arrivals, decoding) - walk.arrivals.begin();
        // The binary search relies on arrivals never going down, which Walk checks with the clocks
        // of the packs. A picture leaves the buffer all at once when it is decoded, so what waits
        // begins where the last one ended. The limit is 232 KB and one pack.
        EXPECT_LE(arrived - begin_of_waiting, 232u * 1024 + 2048) << "before picture " << packet.pts;
        begin_of_waiting = end;
    }
}

std::string WriteAll(const TemporaryFolder& folder, const std::vector<Stream>& packets)
{
    const std::string path = folder / "VTS_01_1.VOB";
    OutputFileSink sink(path);
    DvdProgramStreamWriter writer(sink, path, {});
    for (const auto& [stream, packet] : packets)
        EXPECT_TRUE(writer.WritePacket(packet, stream));
    EXPECT_TRUE(writer.Finish()) << sink.GetFailureReason();
    std::string bytes;
    EXPECT_TRUE(LReadFileBytes(path, bytes));
    return bytes;
}

// Real packets of pictures with grain, with the sound somewhat ahead.
std::vector<Stream> EncodeFilm(bool is_pal, int bitrate, int sound_bitrate, int seconds)
{
    const LVideoDescription film = DescribeDvdFilm(is_pal);
    DvdVideoEncoder encoder;
    EXPECT_TRUE(encoder.Open(film, {.average_bitrate = bitrate, .max_bitrate = std::max(bitrate, 9000)}));
    // All the sound is encoded beforehand and waits here until the pictures come near it.
    std::deque<EncodedPacket> sounds;
    EncodedPacket packet;
    if (sound_bitrate > 0) {
        FFmpegAudioEncoder sound;
        EXPECT_TRUE(sound.Open("ac3", {48000, 2, sound_bitrate * 1000}));
        const std::vector<float> silence(48000 * 2 * seconds);
        sound.Write(silence.data(), 48000 * seconds);
        sound.Flush();
        while (sound.GetPacket(packet))
            sounds.push_back(packet);
    }
    std::vector<Stream> packets;
    const auto take = [&] {
        while (encoder.GetPacket(packet)) {
            const double time = double(packet.dts) * packet.timeBase.num / packet.timeBase.den;
            // Sound goes in up to a quarter of a second before the decoding time of the next
            // picture. What is still waiting after the last picture is left out.
            while (!sounds.empty() && double(sounds.front().pts) / 48000 <= time + 0.25) {
                packets.push_back({DvdProgramStreamWriter::kAudio, sounds.front()});
                sounds.pop_front();
            }
            packets.push_back({DvdProgramStreamWriter::kVideo, packet});
        }
    };
    for (int i = 0; i < seconds * film.frameRate; i++) {
        LVideoFrame frame;
        MakeNoisyFrame(frame, film.format, int64_t(i * 1000 / film.frameRate + 0.5), 40 + i % 64);
        EXPECT_TRUE(encoder.Encode(frame));
        take();
    }
    encoder.Flush();
    // The encoder may hold back pictures until it is flushed, so they are fetched once more.
    take();
    return packets;
}

} // namespace

TEST(DvdProgramStreamWriter, FeedsThePlayerInTime)
{
    struct {
        bool is_pal;
        int bitrate, sound_bitrate, seconds;
    } const cases[] = {
        {true, 1150, 96, 4},
        {false, 4000, 192, 4},
        {true, 9000, 384, 4},
        {false, 9516, 384, 4}, // all that a DVD has room for
        {true, 4000, 0, 1},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(std::to_string(c.bitrate) + (c.is_pal ? " PAL" : " NTSC"));
        const TemporaryFolder folder;
        const std::vector<Stream> packets = EncodeFilm(c.is_pal, c.bitrate, c.sound_bitrate, c.seconds);
        const Walk walk(WriteAll(folder, packets));
        CheckPlayersBuffer(walk, packets);

        const std::string vob = folder / "VTS_01_1.VOB";
        EXPECT_EQ(OutputOf("ffmpeg -v error -i " + vob + " -f null - 2>&1"), "");
        EXPECT_THAT(OutputOf("mpeg2dec -s -o null " + vob + " 2>&1"), testing::HasSubstr("frames decoded"));
        // The second dvdauthor call makes the table of contents for the whole disc. grep fails
        // when it finds nothing, which is the result wanted here, so "|| true" makes a success of
        // it.
        EXPECT_EQ(
            OutputOf("cd " + folder.Path() + " && export VIDEO_FORMAT=" + (c.is_pal ? "PAL" : "NTSC") +
                     " && (dvdauthor -o T -t " + vob + " && dvdauthor -o T -T) 2>&1 | grep -E 'WARN|ERR' || true"),
            "");
    }
}

// The end of a group leaves up to 5 bytes in its pack, for which no packet is small enough.
TEST(DvdProgramStreamWriter, FillsEveryPack)
{
    // Of 2048 bytes, 14 for the pack and 9 for the packet leave 2025 for data. The sizes go past
    // that in single steps: at 2022, for instance, 3 bytes remain, while even an empty padding
    // packet takes 6.
    for (size_t rest = 2016; rest <= 2026; rest++) {
        const TemporaryFolder folder;
        const std::vector<Stream> packets = {
            {1, MakePicture(0, 10'000, true)}, {1, MakePicture(1, 2025 * 3 + rest, false)},
            {1, MakePicture(2, 100, true)}, {1, MakePicture(3, rest - 4, false)}, // with the end code
        };
        const Walk walk(WriteAll(folder, packets));
        std::string expected;
        for (const auto& [stream, packet] : packets)
            expected.append(packet.data.begin(), packet.data.end());
        EXPECT_EQ(walk.video, expected + std::string("\0\0\1\xB7", 4)) << rest;
        // One for each key frame, as these begin the groups.
        EXPECT_EQ(walk.nav_packs.size(), 2u);
    }
}

// A long film goes on in further files beside the first one, and the packs are counted through.
TEST(DvdProgramStreamWriter, SplitsLongFilms)
{
    const TemporaryFolder folder;
    const std::string path = folder / "VTS_07_1.VOB";
    std::vector<size_t> vobus;
    for (const bool finish : {false, true}) {
        OutputFileSink sink(path);
        DvdProgramStreamWriter writer(sink, path, {7, "VTS_%.2d_%.1d.VOB"});
        // A group has 60,000 + 14 * 5000 = 130,000 bytes of video. Ten groups in three files mean
        // that one file has at least four, or 520,000 bytes. So the size set here is where a file
        // ends with its group, and files may become somewhat larger.
        writer.SetLargestFile(500'000);
        for (int i = 0; i < 150; i++)
            EXPECT_TRUE(writer.WritePacket(MakePicture(i, i % 15 == 0 ? 60'000 : 5000, i % 15 == 0), 1));
        if (finish) {
            EXPECT_TRUE(writer.Finish());
        } else {
            // The writer still exists here and has taken the whole film, but nothing may be
            // visible before Finish. The second round then writes to the same path.
            EXPECT_EQ(OutputOf("ls " + folder.Path()), "");
        }
    }
    EXPECT_EQ(OutputOf("ls " + folder.Path()), "VTS_07_1.VOB\nVTS_07_2.VOB\nVTS_07_3.VOB\n");
    std::string all;
    for (int part = 1; part <= 3; part++) {
        std::string bytes;
        ASSERT_TRUE(LReadFileBytes(folder / ("VTS_07_" + std::to_string(part) + ".VOB"), bytes));
        // A navigation pack comes first in each part, so no group is divided between two files.
        EXPECT_EQ(bytes.substr(14, 4), std::string("\0\0\1\xBB", 4));
        all += bytes;
    }
    const Walk walk(all);
    ASSERT_EQ(walk.nav_packs.size(), 10u);
    for (size_t i = 0; i < 10; i++) {
        const auto* const pack = reinterpret_cast<const uint8_t*>(&all[walk.nav_packs[i] * 2048]);
        const auto field = [&](size_t place) { return ReadBig32(pack + place); };
        EXPECT_EQ(field(dvd::nav::kPciSector), walk.nav_packs[i]);
        EXPECT_EQ(field(dvd::nav::kDsiSector), walk.nav_packs[i]);
        EXPECT_EQ(field(dvd::nav::kClock), ReadClock(pack) / 300);
        // In 90 kHz a picture takes 3600, so group 1 lasts from 72,000 to 126,000.
        EXPECT_EQ(field(dvd::nav::kStartTime), i * 15 * 3600 + kDelay);
        EXPECT_EQ(field(dvd::nav::kEndTime), (i + 1) * 15 * 3600 + kDelay);
        // 60,000 bytes at 2025 a pack need 30 packs. They follow the navigation pack, which is
        // sector 0 of its group.
        EXPECT_EQ(field(dvd::nav::kReferenceEnds), 30u); // 60,000 bytes
        const uint32_t length = (i < 9 ? walk.nav_packs[i + 1] : all.size() / 2048) - walk.nav_packs[i];
        EXPECT_EQ(field(dvd::nav::kEndAddress), length - 1);
        // The distance to the next navigation pack, with the top bit set. The last group has none
        // after it and gets a fixed value instead.
        EXPECT_EQ(field(dvd::nav::kNextVideo), i < 9 ? length | 0x80000000 : 0xBFFFFFFF);
    }
}

// Players don't look for a tenth file.
TEST(DvdProgramStreamWriter, RefusesWhatIsTooLong)
{
    const TemporaryFolder folder;
    {
        const std::string path = folder / "VTS_01_1.VOB";
        OutputFileSink sink(path);
        DvdProgramStreamWriter writer(sink, path, {1, "VTS_%.2d_%.1d.VOB"});
        writer.SetLargestFile(20'000);
        int written = 0;
        // Each picture begins a group and is larger than a file should be, so the tenth would need
        // a tenth file. The 100 only keeps the loop from running on if nothing is refused.
        while (written < 100 && writer.WritePacket(MakePicture(written, 30'000, true), 1))
            written++;
        EXPECT_EQ(written, 9); // each in a file of its own
        EXPECT_FALSE(writer.Finish());
        EXPECT_THAT(sink.GetFailureReason(), testing::HasSubstr("too long"));
    }
    EXPECT_EQ(OutputOf("ls -A " + folder.Path()), "");
}

TEST(DvdProgramStreamWriter, TellsOfAFullDisk)
{
    OnSmallVolume(300'000, [](const std::string& full) {
        {
            OutputFileSink sink(full + "/a.VOB");
            DvdProgramStreamWriter writer(sink, full + "/a.VOB", {});
            int written = 0;
            // About six pictures fit. The test leaves room up to ten, since a write may fail later
            // than the picture that was too much.
            while (written < 100 && writer.WritePacket(MakePicture(written, 50'000, written % 2 == 0), 1))
                written++;
            EXPECT_LT(written, 10);
            EXPECT_FALSE(writer.Finish());
            EXPECT_THAT(sink.GetFailureReason(), testing::HasSubstr("No space left"));
        }
        // Looked at only after the block above, when writer and sink are gone and have had their
        // chance to clean up.
        EXPECT_EQ(OutputOf("ls -A " + full), "");
    });
}
