/*
 * Feeds noisy pictures to the MPEG-2 encoders and checks what comes out: the order and times of
 * packets, where groups begin, and how many bits are used. EncodeNoise drives an encoder from the
 * first picture to Flush, and Ask hands the packets to ffprobe, so that another program judges the
 * stream. Films of two passes need two encoders one after the other, which share one PassStats.
 * Packets come in the order of decoding, which is why tests look at their pts and not at their
 * place.
 */
#include "media/encoders/dvd_video_encoder.h"

#include "foundation/threads/thread.h"
#include "media/ffmpeg_codecs.h"
#include "media/noise.h"
#include "support/command.h"
#include "support/temporary_folder.h"

#include <algorithm>
#include <cmath>
#include <fstream>
#include <gmock/gmock.h>
#include <list>

namespace {

constexpr int kSnow = 256; // strength of noise

// The encoder must be open already. The first pictures_of_snow pictures get the strength of snow
// and the others the given one. Failures are reported here, and the packets that did come are
// returned nevertheless.
std::vector<EncodedPacket> EncodeNoise(
    LVideoEncoder& encoder, const LVideoDescription& film, int pictures, int strength = 60, int pictures_of_snow = 0)
{
    std::vector<EncodedPacket> packets;
    EncodedPacket packet;
    const auto take = [&] {
        while (encoder.GetPacket(packet))
            packets.push_back(std::move(packet));
    };
    for (int i = 0; i < pictures; i++) {
        LVideoFrame frame;
        // Times are whole milliseconds, rounded anew for each picture so that errors don't add up:
        // at 25 pictures a second the third has 80, at 29.97 it has 67.
        MakeNoisyFrame(
            frame, film.format, std::lround(i * 1000 / film.frameRate), i < pictures_of_snow ? kSnow : strength);
        EXPECT_TRUE(encoder.Encode(frame)) << encoder.GetFailureReason();
        take();
    }
    EXPECT_TRUE(encoder.Flush());
    // Encoders hold pictures back, so the last packets can be fetched only after Flush.
    take();
    EXPECT_EQ(encoder.GetFailureReason(), "");
    return packets;
}

// The packets are written one behind the other without a container, as a plain MPEG-2 stream. What
// comes back is the text that ffprobe prints, with commas between the values.
std::string Ask(const std::vector<EncodedPacket>& packets, const std::string& what)
{
    const TemporaryFolder folder;
    std::ofstream file(folder / "film.m2v", std::ios::binary);
    for (const EncodedPacket& packet : packets)
        file.write(reinterpret_cast<const char*>(packet.data.data()), packet.data.size());
    // Without this the end of the film could still be in the stream's buffer when ffprobe reads
    // the file.
    file.close();
    return OutputOf("ffprobe -v error -of csv=p=0 " + what + " " + (folder / "film.m2v"));
}

} // namespace

// Players and tables count on groups of the same length, which go on in one stream whoever has encoded them.
TEST(DvdVideoEncoderThreads, MakesOneStream)
{
    for (const bool is_pal : {true, false}) {
        const LVideoDescription film = DescribeDvdFilm(is_pal);
        DvdVideoEncoder encoder;
        ASSERT_TRUE(encoder.Open(film, {.average_bitrate = 6000}));
        const int group = is_pal ? 15 : 18;
        // One picture more than five groups, 76 or 91, so that a sixth group begins with the last
        // one.
        const int count = 5 * group + 1;
        const std::vector<EncodedPacket> packets = EncodeNoise(encoder, film, count);
        ASSERT_EQ(packets.size(), size_t(count));

        std::vector<bool> is_shown(count);
        for (int i = 0; i < count; i++) {
            const EncodedPacket& packet = packets[i];
            EXPECT_EQ(packet.flags & EncodedPacket::kKeyFrame, i % group == 0 ? 1u : 0u) << i;
            if (i % group == 0) {
                EXPECT_EQ(packet.pts, i);
            }
            // Decoding runs one picture ahead of showing. The first packet has dts -1 and pts 0,
            // which leaves room for pictures that are stored before others but shown after them.
            EXPECT_EQ(packet.dts, i - 1);
            // Together with the number of packets this proves that each picture comes once. It has
            // to stop the test, as pts is the index in the next line.
            ASSERT_TRUE(packet.pts >= packet.dts && packet.pts < count && !is_shown[packet.pts]);
            is_shown[packet.pts] = true;
        }
        const double seconds = count / film.frameRate;
        size_t size = 0;
        for (const EncodedPacket& packet : packets)
            size += packet.data.size();
        // For PAL the 76 pictures last 3.04 seconds, so the limit is 9,000,000 + 460,526 bits a
        // second.
        EXPECT_LT(size * 8 / seconds, 9'000'000 + 1'400'000 / seconds); // what waits at the start comes on top

        // The clock of the groups: the sixth begins after 5 groups.
        const std::string groups = Ask(packets, "-show_entries frame_side_data=timecode");
        // 75 pictures at 25 a second are 3 seconds, and so are 90 pictures where the clock counts
        // 30 to a second.
        EXPECT_THAT(groups, testing::HasSubstr("00:00:03:00"));
        EXPECT_THAT(Ask(packets, "-show_entries frame=interlaced_frame"), testing::Not(testing::HasSubstr("1")));
    }
}

// Also where there are few processors, or other codecs want them.
TEST(DvdVideoEncoderThreads, MakesTheSameFilmOnEveryComputer)
{
    // Encodes in a thread of its own, so that the same work can be done at different priorities.
    class Encoding : public LThread {
    public:
        explicit Encoding(int passes) : m_passes(passes) {}
        // The thread has to end here: Run uses the members of this class, which are gone by the
        // time the destructor of LThread runs.
        ~Encoding() override { StopAndWait(); }
        std::vector<EncodedPacket> packets;

    private:
        void Run() override
        {
            constexpr int kWithoutNoise = 1;
            const LVideoDescription film = DescribeDvdFilm(true);
            PassStats stats;
            for (int pass = 1; pass <= m_passes; pass++) {
                DvdVideoEncoder encoder;
                // Pass 0 means that there is just one. Otherwise the passes are 1 and 2, and stats
                // lives outside the loop because it carries what the first has learned to the
                // second.
                const int which = m_passes == 1 ? 0 : pass;
                EXPECT_TRUE(encoder.Open(film, {.average_bitrate = 2000, .pass = which, .stats = &stats}));
                // Packets of the first pass are replaced by those of the second, which make the
                // film.
                packets = EncodeNoise(encoder, film, 61, kWithoutNoise);
            }
        }

        const int m_passes;
    };
    for (const int passes : {1, 2}) {
        SCOPED_TRACE(passes);
        Encoding alone(passes), in_background(passes);
        alone.Start();
        alone.StopAndWait();
        // Two codecs seem to be open as long as this list lives. It is made after the first
        // encoding has ended, so that only the second one has to share.
        const std::list<OpenCodecCount> others(2);
        in_background.Start(kNormalPriority - 1);
        in_background.StopAndWait();
        ASSERT_EQ(alone.packets.size(), 61u);
        // Bytes alone are compared; they must not depend on how the work was divided among
        // threads.
        EXPECT_TRUE(
            std::ranges::equal(alone.packets, in_background.packets, {}, &EncodedPacket::data, &EncodedPacket::data));
    }
}

// A disc is planned with the bitrate, and whoever chooses a high one wants to see it.
TEST(DvdVideoEncoderThreads, UsesTheBitrateThatItIsGiven)
{
    const LVideoDescription film = DescribeDvdFilm(true);
    constexpr int kSeconds = 12;
    DvdVideoEncoder encoder;
    ASSERT_TRUE(encoder.Open(film, {.average_bitrate = 8000}));
    size_t size = 0;
    for (const EncodedPacket& packet : EncodeNoise(encoder, film, kSeconds * 25, 8))
        size += packet.data.size();
    // In 12 seconds these are 12,000,000 bytes, give or take 750,000.
    EXPECT_NEAR(double(size) * 8 / kSeconds, 8'000'000, 500'000);
}

// Between the recordings of an old video tape is snow. Players stop where more comes than they can read, and what
// follows the snow would come too late, too.
TEST(DvdVideoEncoder, MakesNoMoreOfSnowThanPlayersRead)
{
    constexpr int kCount = 16;
    // The buffer holds 224 KiB, which are 1,835,008 bits. In the time of one PAL picture at most
    // 360,000 bits flow into it.
    constexpr int64_t kBuffer = 1'835'008, kMostInPictureTime = 9'000'000 / 25; // bits
    for (const int passes : {1, 2}) {
        SCOPED_TRACE(passes);
        PassStats stats;
        std::vector<EncodedPacket> packets;
        for (int pass = 1; pass <= passes; pass++) {
            DvdVideoEncoder encoder;
            ASSERT_TRUE(encoder.Open(DescribeDvdFilm(true), {.pass = passes == 1 ? 0 : pass, .stats = &stats}));
            packets = EncodeNoise(encoder, DescribeDvdFilm(true), kCount, kSnow);
        }
        // Plays the part of the player's buffer: each picture is taken out as a whole, then the
        // buffer fills for the time of one picture, but never above its size. Below 0 the player
        // would have to wait for data.
        int64_t waiting = Mpeg2Settings().buffer_level;
        for (const EncodedPacket& packet : packets) {
            waiting -= int64_t(packet.data.size()) * 8;
            ASSERT_GE(waiting, 0) << "picture " << packet.pts;
            waiting = std::min(waiting + kMostInPictureTime, kBuffer);
        }
        // Pictures that were made small must still be pictures: ffprobe has to decode all 16.
        EXPECT_THAT(Ask(packets, "-count_frames -show_entries stream=nb_read_frames"), testing::StartsWith("16"));
    }
}

// As at the beginning of many tapes. With "Medium" quality the rest got twice what the disc was planned with.
TEST(DvdVideoEncoder, UsesTheBitrateThatItIsGivenAlsoAfterSnow)
{
    constexpr int kSecondsAfter = 12, kPicturesOfSnow = 15;
    DvdVideoEncoder encoder;
    ASSERT_TRUE(encoder.Open(DescribeDvdFilm(true), {.average_bitrate = 1150, .max_bitrate = 4000}));
    size_t size = 0;
    for (const EncodedPacket& packet :
        EncodeNoise(encoder, DescribeDvdFilm(true), kPicturesOfSnow + kSecondsAfter * 25, 8, kPicturesOfSnow))
        size += packet.pts < kPicturesOfSnow ? 0 : packet.data.size();
    // The film was opened with 1,150,000 bits a second, so the rest may exceed that by about an
    // eighth.
    EXPECT_LT(double(size) * 8 / kSecondsAfter, 1'300'000);
}

// Chapters begin with a key frame, wherever they are. From there on groups are as long as before.
TEST(DvdVideoEncoderThreads, BeginsAGroupWhereItIsAskedTo)
{
    const LVideoDescription film = DescribeDvdFilm(true);
    for (const int passes : {1, 2}) {
        PassStats stats;
        for (int pass = 1; pass <= passes; pass++) {
            DvdVideoEncoder encoder;
            ASSERT_TRUE(encoder.Open(film, {.pass = passes == 1 ? 0 : pass, .stats = &stats}));
            std::vector<int64_t> key_frames;
            std::vector<int64_t> shown;
            EncodedPacket packet;
            const auto take = [&] {
                while (encoder.GetPacket(packet)) {
                    shown.push_back(packet.pts);
                    if (packet.flags & EncodedPacket::kKeyFrame)
                        key_frames.push_back(packet.pts);
                }
            };
            for (int i = 0; i < 200; i++) {
                LVideoFrame frame;
                MakeNoisyFrame(frame, film.format, i * 40);
                // 20 and 99 fall inside a group, 60 comes ten pictures after a group began, and 61
                // follows directly on another wish.
                if (i == 20 || i == 60 || i == 61 || i == 99)
                    frame.SetFlags(LVideoFrame::kWantsKeyFrame);
                ASSERT_TRUE(encoder.Encode(frame));
                take();
            }
            encoder.Flush();
            take();
            EXPECT_EQ(encoder.GetFailureReason(), "");
            // The group of 15 is cut short at 20, and counting starts again there: 35, 50. The
            // wish at 61, right behind the one at 60, is met at 64, from where it goes on with 79
            // and 94.
            EXPECT_THAT(
                key_frames, testing::ElementsAre(0, 15, 20, 35, 50, 60, 64, 79, 94, 99, 114, 129, 144, 159, 174, 189));
            // Packets come in decoding order, so the times must be sorted before the last one can
            // be looked at.
            std::ranges::sort(shown);
            ASSERT_EQ(shown.size(), 200);
            EXPECT_EQ(shown.back(), 199);
        }
    }
}

TEST(DvdVideoEncoder, CodesInterlacedFilmsAsSuch)
{
    const LVideoDescription film = DescribeDvdFilm(true, true);
    FFmpegMpeg2Encoder encoder;
    ASSERT_TRUE(encoder.Open(film, {.is_interlaced = true}));
    const std::string facts = Ask(EncodeNoise(encoder, film, 5),
        "-show_entries stream=display_aspect_ratio:frame=interlaced_frame,top_field_first");
    // ffprobe prints two values for each picture. One that isn't interlaced would show up as "0,",
    // while "1,1" stands for interlaced with the top field first.
    EXPECT_THAT(facts, testing::AllOf(testing::StartsWith("1,1"), testing::Not(testing::HasSubstr("0,"))));
    EXPECT_THAT(facts, testing::HasSubstr("16:9"));
}

TEST(DvdVideoEncoder, TakesOnlyWhatPlayersKnow)
{
    // The size has to fit the rate: 576 lines go with 25 pictures a second and 480 lines with
    // 30000/1001. The bitrate may be 9800 but not 9801.
    struct {
        int width, height;
        double rate;
        int max_bitrate;
        bool is_good;
    } const cases[] = {
        {720, 576, 25, 9800, true},
        {720, 576, 25, 9801, false},
        {720, 576, 30000 / 1001.0, 9000, false},
        {720, 480, 30000 / 1001.0, 9000, true},
        {720, 480, 25, 9000, false},
        {704, 576, 25, 9000, false},
    };
    for (const auto& c : cases) {
        LVideoDescription film;
        film.format = LImageFormat(LPixelFormat::YUV420, c.width, c.height);
        film.frameRate = c.rate;
        DvdVideoEncoder encoder;
        EXPECT_EQ(encoder.Open(film, {.max_bitrate = c.max_bitrate}), c.is_good) << c.width << " " << c.rate;
        // A reason is there exactly when Open has refused the film.
        EXPECT_EQ(encoder.GetFailureReason().empty(), c.is_good);
    }
    FFmpegMpeg2Encoder for_others;
    LVideoDescription film;
    film.format = LImageFormat(LPixelFormat::YUV420, 704, 576);
    // The size that was refused above is accepted once the film isn't meant for a DVD.
    EXPECT_TRUE(for_others.Open(film, {.is_dvd = false}));
    EXPECT_EQ(FindTimeBase(30000 / 1001.0), (LRational{1001, 30000}));

    DvdVideoEncoder encoder;
    ASSERT_TRUE(encoder.Open(DescribeDvdFilm(false), {}));
    LVideoFrame frame;
    // The picture has the size of PAL, but the encoder was opened for NTSC. What Encode and Flush
    // return isn't looked at; the failure must be known once both have been called.
    MakeNoisyFrame(frame, DescribeDvdFilm(true).format, 0);
    EncodedPacket packet;
    encoder.Encode(frame);
    encoder.Flush();
    EXPECT_FALSE(encoder.GetPacket(packet));
    EXPECT_NE(encoder.GetFailureReason(), "");
}

// A film that is given up in the middle leaves no thread behind, and a picture that comes twice is left out.
TEST(DvdVideoEncoderThreads, CanBeLeftAtAnyTime)
{
    const LVideoDescription film = DescribeDvdFilm(true);
    // Nothing at all, a group that has just begun, and more than two groups of 15. The encoder is
    // destroyed without Flush, while pictures may still be in work.
    for (const int pictures : {0, 1, 40}) {
        DvdVideoEncoder encoder;
        ASSERT_TRUE(encoder.Open(film, {}));
        for (int i = 0; i < pictures; i++) {
            LVideoFrame frame;
            MakeNoisyFrame(frame, film.format, i * 40);
            EXPECT_TRUE(encoder.Encode(frame));
        }
    }
    DvdVideoEncoder encoder;
    ASSERT_TRUE(encoder.Open(film, {}));
    // Both have the time 0. Encode takes the second without complaint, but one packet comes out.
    for (int i = 0; i < 2; i++) {
        LVideoFrame frame;
        MakeNoisyFrame(frame, film.format, 0);
        EXPECT_TRUE(encoder.Encode(frame));
    }
    encoder.Flush();
    EncodedPacket packet;
    EXPECT_TRUE(encoder.GetPacket(packet));
    EXPECT_FALSE(encoder.GetPacket(packet));
}
