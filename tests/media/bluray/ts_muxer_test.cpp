/*
 * Tests Blu-ray transport streams from two sides: whole films go through the audio and video
 * output, and made-up pictures go straight into a TsMuxer. Walk replays the resulting bytes as a
 * player would. It rebuilds one clock from the stamps of the packets, checks references and
 * counters against it and collects arrivals, from which CheckPlayersBuffer works out timing and
 * room. ffprobe, ffmpeg and tsinfo give a second opinion on the content. Three units of time meet
 * here: 27 MHz in Walk, 90 kHz in the streams and 45 kHz in the clip's description.
 */
#include "media/bluray/ts_muxer.h"

#include "foundation/files/file.h"
#include "media/noise.h"
#include "media/output/open_film_output.h"
#include "support/command.h"
#include "support/small_volume.h"
#include "support/temporary_folder.h"

#include <cmath>
#include <gmock/gmock.h>
#include <map>
#include <sstream>

namespace {

constexpr int64_t kSecond = 27'000'000;
// 600 seconds are 54,000,000 in the 90 kHz of the stream and 27,000,000 in the 45 kHz of the
// description, the number the tests expect as a clip's begin.
constexpr int64_t kFilmStart = 600 * kSecond;

int64_t ReadTime(const uint8_t* in)
{
    // The 33 bits lie in five bytes as groups of 3, 15 and 15, each with a marker bit after it
    // that the shifts drop. Times 300, the result compares directly with Walk's clock.
    return (int64_t(in[0] >> 1 & 7) << 30 | int64_t(ReadBig16(in + 1) >> 1) << 15 | ReadBig16(in + 3) >> 1) * 300;
}

// A clip as a player gets it, packet by packet.
struct Walk {
    // One picture, or a piece of sound.
    struct Arrival {
        uint16_t pid;
        int64_t clock; // when all of it is there
        int64_t decoding_time;
        size_t size;
    };

    // Each 192 bytes are a stamp of 4 and a transport packet of 188. The checks here are EXPECT,
    // because googletest's ASSERT macros can't be used in a constructor.
    explicit Walk(const std::string& clip)
    {
        EXPECT_EQ(clip.size() % (32 * 192), 0u);
        const auto* const bytes = reinterpret_cast<const uint8_t*>(clip.data());
        // The stamps have only 30 bits and start over about every 39.8 seconds, so the full time
        // needs a starting point. This one works if the first packet comes less than one such
        // round after it.
        int64_t clock = kFilmStart - 2 * kSecond;
        for (size_t i = 0; i < clip.size(); i += 192) {
            // Masking the difference gives the way forward even across a wrap: from a clock ending
            // in 0x3FFFFFF0 to a stamp of 0x10 it is 0x20. A stamp slightly in the past becomes a
            // huge way and fails the check below.
            const int64_t way = (ReadBig32(bytes + i) - clock) & 0x3FFFFFFF;
            clock += way;
            // 188 bytes in 846 ticks are 48 Mbit/s, so packets may not follow each other faster.
            // The first one is left out, as its way only leads from the assumed start.
            if (i > 0) {
                EXPECT_TRUE(way >= 846 && way < kSecond / 10) << "packet " << i / 192;
            }
            ReadPacket(bytes + i + 4, clock);
        }
        // No later reference ends the last stretch, so ReadPacket can't check it.
        EXPECT_LE(clock - last_reference, kSecond / 10);
    }

    void ReadPacket(const uint8_t* packet, int64_t clock)
    {
        ASSERT_EQ(packet[0], 0x47);
        const uint16_t pid = ReadBig16(packet + 1) & 0x1FFF;
        const uint8_t* const data = packet + 4 + (packet[3] & 0x20 ? 1 + packet[4] : 0);
        if (pid == ts::kClockPid) {
            // 33 bits in 90 kHz, and 9 more for the ticks between. This full time must equal the
            // clock rebuilt from the short stamps, which also confirms the starting point.
            const int64_t reference =
                (int64_t(ReadBig32(packet + 6)) << 1 | packet[10] >> 7) * 300 + (ReadBig16(packet + 10) & 0x1FF);
            EXPECT_EQ(reference, clock);
            // As long as last_reference is 0 there was none yet, and the limit then means that the
            // first must come by the start of the film.
            EXPECT_LE(clock - last_reference, last_reference == 0 ? kFilmStart : kSecond / 10);
            last_reference = clock;
        }
        if (pid == ts::kNullPid || pid == ts::kClockPid)
            return;
        if (counters.contains(pid)) {
            EXPECT_EQ(packet[3] & 15, (counters[pid] + 1) & 15) << pid;
        }
        counters[pid] = packet[3] & 15;
        if (pid != ts::kVideoPid && pid != ts::kAudioPid)
            return;
        if (packet[1] & 0x40) { // it begins here
            current[pid] = arrivals.size();
            // 0xC0 says that both times are there, the one for decoding 5 bytes after the one for
            // display. Otherwise the display time serves for both.
            arrivals.push_back({pid, 0, ReadTime(data + (data[7] == 0xC0 ? 14 : 9)), 0});
        }
        // Set again with each packet, so it ends up as the time of the last one. Sound and
        // pictures are interleaved, which is why each pid has its own index in current.
        arrivals[current[pid]].clock = clock;
        arrivals[current[pid]].size += packet + 188 - data;
    }

    // Whether everything is there in time, and the player has room for it.
    void CheckPlayersBuffer() const
    {
        // The sum of the sizes in in_player, in bytes. That is a multimap because a picture and a
        // piece of sound can have the same decoding time.
        size_t waiting = 0;
        std::multimap<int64_t, size_t> in_player;
        for (const Arrival& arrival : arrivals) {
            EXPECT_LE(arrival.clock, arrival.decoding_time - kSecond * 13 / 100) << arrival.pid;
            // What is decoded by now leaves first, or it would still count against the room for
            // the new arrival.
            while (!in_player.empty() && in_player.begin()->first <= arrival.clock) {
                waiting -= in_player.begin()->second;
                in_player.erase(in_player.begin());
            }
            in_player.emplace(arrival.decoding_time, arrival.size);
            waiting += arrival.size;
            EXPECT_LE(waiting * 8, 30'000'000u);
        }
    }

    int64_t last_reference = 0;
    std::map<uint16_t, uint8_t> counters;
    std::map<uint16_t, size_t> current;
    std::vector<Arrival> arrivals;
};

struct Film {
    int frame_rate = 3; // as the settings number them
    int bitrate = 10'000;
    int pictures = 25;
    int chapter = 0; // its picture
    bool has_grain = true;
    bool has_sound = true;
};

VideoOutputSettings BluraySettings(const Film& film = {})
{
    VideoOutputSettings settings;
    settings.format = VideoFormat::M2ts;
    settings.m2ts.frame_rate = film.frame_rate;
    settings.m2ts.video = {.use_quality_scale = false, .bitrate = film.bitrate};
    return settings;
}

// Writes a film through the same output that the program opens for sound and pictures. The writers
// get the address of the local clip, so it is returned only after both have finished.
BlurayClip MakeClip(const std::string& path, const Film& film)
{
    BlurayClip clip;
    LVideoDescription small; // the bitrate counts, not the size
    small.format = LImageFormat(LPixelFormat::YUV420, 640, 360);
    LNullTaskProgress progress;
    const LFilmWriters output = OpenAudioVideoOutput(progress, {.path = path,
                                                                   .settings = BluraySettings(film),
                                                                   .extras = {.clip = &clip},
                                                                   .pictures = small,
                                                                   .sample_rate = film.has_sound ? 96'000 : 0,
                                                                   .channels = 2});
    const LVideoDescription& description = output.video->GetDescription();
    const std::vector<float> sound(96'000 / 20 * 2, 0.1f); // 50 ms
    int64_t sound_written = 0;
    for (int i = 0; i < film.pictures; i++) {
        const int64_t time = std::lround(i * 1000 / description.frameRate);
        LVideoFrame frame;
        MakeNoisyFrame(frame, description.format, time, 40);
        if (!film.has_grain)
            frame.GetImage().FillColor(0xFF000000);
        if (i == film.chapter)
            frame.SetFlags(LVideoFrame::kWantsKeyFrame);
        // Keeps the sound ahead of the pictures, in milliseconds: before the one at 80 ms, blocks
        // are written until there are 100.
        for (; film.has_sound && sound_written <= time; sound_written += 50)
            output.sound->Write(sound.data(), 96'000 / 20);
        EXPECT_TRUE(output.video->Write(frame)) << output.video->GetFailureReason();
    }
    EXPECT_TRUE(!film.has_sound || output.sound->Finish());
    EXPECT_TRUE(output.video->Finish()) << output.video->GetFailureReason();
    return clip;
}

std::string ReadFile(const std::string& path)
{
    std::string bytes;
    EXPECT_TRUE(LReadFileBytes(path, bytes));
    return bytes;
}

// As ffprobe tells of a clip's packets, each in a line.
std::vector<int64_t> FindKeyFrames(const std::string& packets)
{
    // A matching line is like "video,54000000,K__", where stoll stops at the second comma. Lines
    // about streams begin with the name of a codec and are passed over.
    std::vector<int64_t> times;
    std::istringstream lines(packets);
    for (std::string line; std::getline(lines, line);)
        if (line.starts_with("video,") && line.find(",K") != line.npos)
            times.push_back(std::stoll(line.substr(6)));
    return times;
}

EncodedPacket MakePicture(int64_t number, size_t size, bool is_key_frame = true)
{
    EncodedPacket packet;
    packet.pts = packet.dts = number;
    packet.timeBase = {1, 25};
    packet.flags = is_key_frame ? EncodedPacket::kKeyFrame : 0;
    packet.data.assign(size, 1);
    return packet;
}

} // namespace

TEST(TsMuxer, FeedsThePlayerInTime)
{
    constexpr double kPictureTimes[] = {0, 3753.75, 0, 3600, 3003}; // by frame rate, in 90,000ths of a second
    const Film films[] = {
        {.frame_rate = 1, .bitrate = 2000, .pictures = 40, .chapter = 31},
        {.frame_rate = 3, .bitrate = 35'000, .pictures = 30, .chapter = 7},
        {.frame_rate = 4, .bitrate = 20'000, .pictures = 30, .chapter = 28},
        {.pictures = 80, .has_grain = false},
        {.pictures = 1},
        {.frame_rate = 4, .pictures = 31, .has_sound = false},
    };
    for (const Film& film : films) {
        SCOPED_TRACE(std::to_string(film.bitrate) + " kbit/s, " + std::to_string(film.pictures) + " pictures");
        const TemporaryFolder folder;
        const std::string path = folder / "00001.m2ts";
        const BlurayClip clip = MakeClip(path, film);
        const Walk walk(ReadFile(path));
        walk.CheckPlayersBuffer();
        EXPECT_EQ(std::ranges::count(walk.arrivals, ts::kVideoPid, &Walk::Arrival::pid), film.pictures);

        const double picture = kPictureTimes[film.frame_rate];
        EXPECT_EQ(clip.begin, 27'000'000u);
        // Half of 90 kHz is 45 kHz: 80 pictures of 3600 end at 27,144,000. The tolerance is for
        // uneven halves like the 1501.5 of a picture at frame rate 4.
        EXPECT_NEAR(clip.end, 27'000'000 + film.pictures * picture / 2, 1);
        ASSERT_EQ(clip.chapters.size(), 1u);
        EXPECT_NEAR(clip.chapters[0], 27'000'000 + film.chapter * picture / 2, 1);
        // With -count_frames ffprobe decodes everything. FFmpeg's messages begin like "[h264 @ ",
        // so the search below finds them in the joined output.
        const std::string found = OutputOf("ffprobe -v error -count_frames -show_entries packet=codec_type,pts,flags:"
                                           "stream=codec_name,profile,level,sample_rate,channels -of csv=p=0 " +
                                           path + " 2>&1");
        EXPECT_EQ(found.find(" @ "), found.npos) << "complaints of the decoder";
        const std::vector<int64_t> key_frames = FindKeyFrames(found);
        EXPECT_TRUE(std::ranges::any_of(key_frames, [&](int64_t time) { return time / 2 == clip.chapters[0]; }));
        EXPECT_GE(int(key_frames.size()), film.pictures / 25);

        EXPECT_THAT(found, testing::HasSubstr("h264,High,41"));
        // A film without sound must still show a pcm_bluray stream.
        EXPECT_THAT(found, testing::HasSubstr(film.has_sound ? "pcm_bluray,unknown,96000,2" : "pcm_bluray"));

        // An interlaced stream of whole pictures: no television takes them for fields.
        const std::string headers =
            OutputOf("ffmpeg -i " + path + " -map 0:v -c copy -frames:v 1 -bsf:v trace_headers -f null - 2>&1");
        EXPECT_THAT(headers,
            testing::ContainsRegex(film.frame_rate == 1 ? "frame_mbs_only_flag +1" : "frame_mbs_only_flag +0"));
        // The trace shows a value's bits, and the pattern matches wherever one of them is 1, as in
        // 0011. Only 0000, a whole frame, gets through.
        EXPECT_THAT(headers, testing::Not(testing::ContainsRegex(" pic_struct +0*1")));
    }
}

TEST(TsMuxer, TellsWhatItsStreamsAre)
{
    for (const bool is_bluray : {true, false}) {
        const TemporaryFolder folder;
        const std::string path = folder / "film.m2ts";
        VideoOutputSettings settings = BluraySettings();
        settings.m2ts.bdav = is_bluray;
        OutputFileSink sink(path);
        TsMuxer muxer(sink, path, settings, nullptr);
        EXPECT_TRUE(muxer.WritePacket(MakePicture(0, 1000), ContainerWriter::kVideo) && muxer.Finish());
        EXPECT_EQ(OutputOf("ls " + folder.Path()), is_bluray ? "film.clpi\nfilm.m2ts\n" : "film.m2ts\n");

        const std::string bytes = ReadFile(path);
        // With bdav a stamp precedes each packet. The copy for tsinfo leaves it out, so that both
        // kinds are read as plain packets of 188 bytes.
        const size_t prefix = is_bluray ? 4 : 0;
        LFile plain;
        EXPECT_TRUE(plain.Open(folder / "plain.ts", O_WRONLY | O_CREAT));
        for (size_t i = prefix; i < bytes.size(); i += 188 + prefix)
            EXPECT_TRUE(plain.Write(&bytes[i], 188));
        const std::string tables = OutputOf("tsinfo " + (folder / "plain.ts") + " 2>&1");
        std::vector<std::string> expected = {"Program 1 -> PID 0100", "PCR PID 1001",
            "PID 1100 (4352) -> Stream type 81", "PID 1011 (4113) -> Stream type 02"};
        if (is_bluray)
            expected = {"Program 1 -> PID 0100", "PCR PID 1001",
                "Program info (12 bytes): 05 04 48 44 4d 56 88 04 0f ff fc fc", "PID 1011 (4113) -> Stream type 1b",
                "ES info (6 bytes): 28 04 64 00 29 bf", "PID 1100 (4352) -> Stream type 80",
                "ES info (10 bytes): 05 08 48 44 4d 56 00 80 34 c0"};
        for (const std::string& line : expected)
            EXPECT_THAT(tables, testing::HasSubstr(line));
        EXPECT_THAT(tables, testing::Not(testing::HasSubstr("###"))); // its complaints
    }
}

// Players can go to each key frame, also to the first one, and find its picture there, with what it takes to read it.
TEST(TsMuxer, MapsItsKeyFrames)
{
    const TemporaryFolder folder;
    const std::string path = folder / "00002.m2ts";
    VideoOutputSettings settings = BluraySettings();
    settings.disc_file.start_time = 90'000;
    OutputFileSink sink(path);
    TsMuxer muxer(sink, path, settings, nullptr);
    constexpr int kSeconds = 30;
    // The key frames alone fill over 160,000 packets. That is more than the 131,072 that the 17
    // bits of a fine entry can count, so the map can't do with one coarse entry.
    for (int i = 0; i < kSeconds * 25; i++)
        ASSERT_TRUE(muxer.WritePacket(MakePicture(i, i % 25 == 0 ? 1'000'000 : 100, i % 25 == 0), 1));
    ASSERT_TRUE(muxer.Finish());
    const std::string clip = ReadFile(path);
    const std::string file = ReadFile(folder / "00002.clpi");
    const auto read = [&](size_t place) { return ReadBig32(reinterpret_cast<const uint8_t*>(&file[place])); };

    EXPECT_EQ(read(40 + 16), clip.size() / 192);
    EXPECT_EQ(file.substr(246 + 18, 2), "\x43\x30"); // interlaced, 25 a second, 16:9
    EXPECT_EQ(read(220 + 18), (600'000 + 90'000) * 45u);
    const size_t counts = 308 + 10;
    const size_t map = 308 + 24;
    // The counts aren't aligned to bytes: 16 bits for the coarse entries begin 14 bits into this
    // word, and 18 bits for the fine ones follow.
    const uint32_t coarse_count = (read(counts) & 0x3FFFF) >> 2;
    ASSERT_EQ(read(counts + 2) & 0x3FFFF, uint32_t(kSeconds));
    int coarse = -1;
    for (int i = 0; i < kSeconds; i++) {
        // The upper 18 bits of a coarse entry are the index of its first fine entry. Picture i
        // belongs to the last coarse entry that doesn't begin after it.
        while (coarse + 1 < int(coarse_count) && read(map + (coarse + 1) * 8) >> 14 <= uint32_t(i))
            coarse++;
        ASSERT_GE(coarse, 0);
        const uint64_t upper_time = read(map + coarse * 8) & 0x3FFE;
        const uint32_t upper_packet = read(map + 4 + coarse * 8) & ~0x1FFFF;
        const uint32_t fine = read(map + coarse_count * 8 + i * 4);
        const uint64_t time = (690 + i) * 90'000;
        // The coarse entry gives the time from bit 20 up and the fine one from bit 9. The lowest 9
        // bits are lost, so 62,100,000 is found as 62,099,968.
        EXPECT_EQ(upper_time << 19 | uint64_t(fine >> 17) << 9, time & ~0x1FF);
        const size_t packet = upper_packet | (fine & 0x1FFFF);
        ASSERT_LT(packet, clip.size() / 192);
        const auto* const bytes = reinterpret_cast<const uint8_t*>(&clip[packet * 192 + 4]);
        EXPECT_EQ(ReadBig16(bytes + 1), 0x4000u | ts::kVideoPid) << i;
        EXPECT_EQ(ReadTime(bytes + 13) / 300, int64_t(time));
        // For packet 100 the search begins at 96. It looks for a start of pid 0, with an explicit
        // length because the text ends in a zero byte. A key frame in the first place of its unit
        // would fail, with nothing before it.
        bool has_tables = false; // before it in the unit that players read
        for (size_t before = packet / 32 * 32; before < packet; before++)
            has_tables |= clip.compare(before * 192 + 4, 3, "\x47\x40\0", 3) == 0;
        EXPECT_TRUE(has_tables) << i;
    }
}

// A player can't use a clip without its description, so there are both or neither.
TEST(TsMuxer, LeavesNothingOnAFullDisk)
{
    // 307,200 bytes are exactly 50 units of 32 packets. Six pictures of 48,000 bytes need at least
    // 49 of them, and twenty need far more than there are.
    OnSmallVolume(307'200, [](const std::string& full) {
        for (const int pictures : {20, 6}) { // of 6 only the description has no room
            OutputFileSink sink(full + "/a.m2ts");
            TsMuxer muxer(sink, full + "/a.m2ts", BluraySettings(), nullptr);
            // The results are ignored, as the disk may fill up in one of these calls or only in
            // Finish, which must report it either way.
            for (int i = 0; i < pictures; i++)
                muxer.WritePacket(MakePicture(i, 48'000), 1);
            EXPECT_FALSE(muxer.Finish());
            EXPECT_THAT(sink.GetFailureReason(), testing::HasSubstr(pictures == 6 ? "a.clpi" : "a.m2ts"));
            EXPECT_THAT(sink.GetFailureReason(), testing::HasSubstr("No space left"));
        }
        EXPECT_EQ(OutputOf("ls -A " + full), "");
    });
}
