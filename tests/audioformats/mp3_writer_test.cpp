/*
 * Checks the MP3 output from outside: tones go in through Write and Finish, and the file that
 * comes out is judged by mp3val, ffprobe, mpg123, mutagen and the program's own reader. A file
 * counts once Finish has returned true; a writer that is dropped before that, or fails, must leave
 * what was at its path. Further tests choose sample rates without writing, hide the encoder
 * library, and store settings and load them again.
 */
#include "audioformats/mp3_writer.h"

#include "audioformats/mp3_encoder.h"
#include "audioformats/mp3_source.h"
#include "foundation/settings/settings.h"
#include "foundation/system/components.h"
#include "support/command.h"
#include "support/small_volume.h"
#include "support/sound_checks.h"
#include "support/temporary_folder.h"

#include <cerrno>
#include <cmath>
#include <dlfcn.h>
#include <filesystem>
#include <fstream>
#include <gmock/gmock.h>
#include <sys/mount.h>

namespace {

// Interleaved samples with another sine in each channel, so that swapped channels would show. The
// angle grows by 0.02 a frame in channel 0 and by 0.05 in channel 1, at 44,100 Hz about 140 and
// 351 Hz.
std::vector<float> Tones(int channels, int64_t frames)
{
    std::vector<float> samples(size_t(frames) * channels);
    for (int64_t i = 0; i < int64_t(samples.size()); i++)
        samples[i] = 0.4f * float(std::sin(double(i / channels) * (0.02 + 0.03 * double(i % channels))));
    return samples;
}

// Doesn't touch constant_bit_rate, so it relies on new settings starting with a constant rate.
MP3EncoderSettings Constant(uint16_t bit_rate)
{
    MP3EncoderSettings settings;
    settings.cbr_bit_rate = bit_rate;
    return settings;
}

MP3EncoderSettings Variable(uint16_t lowest, uint16_t highest)
{
    MP3EncoderSettings settings;
    settings.constant_bit_rate = false;
    settings.vbr_min_bit_rate = lowest;
    settings.vbr_max_bit_rate = highest;
    return settings;
}

} // namespace

TEST(MP3Writer, ChoosesARateThatTheBitRateAllows)
{
    struct Case {
        MP3EncoderSettings settings;
        std::vector<std::pair<int, int>> rates;
    };
    // MPEG-1 alone has 192 kbit/s and more, and it starts at 32,000 Hz, so at 224 a source of
    // 8,000 Hz has to go up to 44,100. The nearest rate isn't always taken: 47,000 becomes 44,100.
    // A variable rate needs both its limits in one table, and 8 kbit/s exists only below 32,000
    // Hz, so 8 to 128 brings 44,100 down to 22,050.
    for (const Case& c : {
             Case{Constant(224), {{96000, 48000}, {88200, 48000}, {47000, 44100}, {44100, 44100}, {33000, 44100},
                                     {32000, 32000}, {24000, 44100}, {8000, 44100}}},
             {Constant(192), {{22050, 44100}}},
             {Constant(128), {{24000, 24000}, {12000, 22050}, {6000, 22050}, {25000, 32000}}},
             {Constant(64), {{12000, 11025}, {6000, 8000}, {16000, 16000}, {17000, 22050}}},
             {Variable(8, 128), {{44100, 22050}}},
             {Variable(32, 320), {{44100, 44100}, {16000, 44100}}},
         }) {
        for (const auto& [from, to] : c.rates)
            EXPECT_EQ(LMP3Encoder::SampleRateFor(c.settings, from), to) << from;
    }
}

TEST(MP3Writer, MakesFilesThatAllPlayersAccept)
{
    const TemporaryFolder folder;
    const std::string path = folder / "song.mp3";
    MP3EncoderSettings protected_joint = Constant(128), forced = Constant(160), to_mono = Constant(64);
    protected_joint.error_protection = true;
    protected_joint.channel_mode = MP3EncoderSettings::kJoint;
    forced.channel_mode = MP3EncoderSettings::kForceJoint;
    to_mono.channel_mode = MP3EncoderSettings::kMono;
    struct Case {
        const char* name;
        MP3EncoderSettings settings;
        uint8_t channels;
        const char* found; // by ffprobe: rate, channels, and the bit rate where it is constant
        int32_t sample_rate = 44100;
    };
    // One channel is expected to get twice the rate that is set, 128 giving 256000 and 64 giving
    // 128000, but 320 stays, as the format has nothing higher.
    for (const Case& c : {
             Case{"as it is at first", {}, 2, "44100,2,224000"},
             {"one channel", Constant(128), 1, "44100,1,256000"},
             {"another rate", Constant(224), 2, "48000,2,224000", 48000},
             {"a lower rate", Constant(160), 2, "32000,2,160000", 32000},
             {"surround is mixed before", Constant(320), 6, "44100,2,320000"},
             {"protected", protected_joint, 2, "44100,2,128000"},
             {"forced", forced, 2, "44100,2,160000"},
             {"mixed to one", to_mono, 2, "44100,1,128000"},
             {"one channel at the highest", Constant(320), 1, "44100,1,320000"},
             {"variable", Variable(32, 320), 2, "44100,2,"},
             {"low", Constant(16), 2, "22050,2,16000"},
         }) {
        SCOPED_TRACE(c.name);
        const LPtr<LSoundWriter> writer = LCreateMP3Output(path, c.settings, c.sample_rate, c.channels, LAudioTags());
        ASSERT_EQ(writer->GetError(), 0);
        // The writer may settle on other values than it was asked for: six channels come out as
        // two, and 44,100 Hz at 16 kbit/s as 22,050. The tones have to fit what it reports.
        const int channels = writer->GetChannels(), rate = writer->GetSampleRate();
        // The odd 77 keep the length from being a multiple of the 1,152 frames in an MPEG-1
        // packet, so the padding at the end must be accounted for.
        const int64_t frames = 30 * rate + 77;
        const std::vector<float> samples = Tones(channels, frames);
        // A single frame and then the rest: the writer has to join pieces that don't fill a
        // packet. The second pointer moves on by one sample for each channel.
        writer->Write(samples.data(), 1);
        writer->Write(samples.data() + channels, frames - 1);
        EXPECT_EQ(writer->GetFramesWritten(), frames);
        ASSERT_TRUE(writer->Finish());

        EXPECT_THAT(OutputOf("mp3val " + path), testing::Not(testing::HasSubstr("WARNING")));
        const std::string found =
            OutputOf("ffprobe -v error -of csv=p=0 -show_entries stream=sample_rate,channels,bit_rate " + path);
        EXPECT_THAT(found, testing::StartsWith(c.found));
        const double seconds =
            std::stod(OutputOf("ffprobe -v error -of csv=p=0 -show_entries format=duration " + path));
        EXPECT_NEAR(seconds, double(frames) / rate, 0.1);
        if (rate > 24000) { // smaller frames have no room for the length
            EXPECT_EQ(LOpenMP3Source(path, false)->GetLength(), frames);
            // In "44100,2,224000" the character at 6 is the number of channels, which holds while
            // the rate has five digits. Two channels make 4 bytes a frame, since mpg123 puts out
            // 16 bits.
            const size_t sample_size = sizeof(int16_t) * (found[6] - '0');
            EXPECT_EQ(OutputOf("mpg123 -q -s " + path).size() / sample_size, frames);
        }
    }
}

TEST(MP3Writer, KeepsTheSound)
{
    const TemporaryFolder folder;
    for (uint8_t channels : {1, 2}) {
        const LPtr<LSoundWriter> writer =
            LCreateMP3Output(folder / "a.mp3", Constant(192), 44100, channels, LAudioTags());
        const std::vector<float> samples = Tones(channels, 60000);
        writer->Write(samples.data(), 60000);
        ASSERT_TRUE(writer->Finish());
        const LSoundSource source = LOpenMP3Source(folder / "a.mp3", false);
        // 60,000 frames fill 52 packets of 1,152 and a bit of another, so an exact length shows
        // that the encoder's delay and padding are cut off again.
        ASSERT_EQ(source->GetLength(), 60000);
        EXPECT_LT(SoundDifference(ReadSound(source, 60000), samples, 0, channels), 0.05);
    }
}

TEST(MP3Writer, GivesTitlesToPlayers)
{
    const TemporaryFolder folder;
    LAudioTags tags;
    // The disc lies outside the 16-bit range of Unicode, so it would be lost if characters were
    // cut to two bytes.
    tags.Set("TITLE", "Песня 💿");
    tags.Set("ARTIST", "歌手");
    tags.Set("ALBUM", "Größte Hits");
    tags.Set("GENRE", "Jazz");
    tags.Set("TRACKNUMBER", "7/12");
    const LPtr<LSoundWriter> writer = LCreateMP3Output(folder / "a.mp3", {}, 44100, 2, tags);
    writer->Write(Tones(2, 44100).data(), 44100);
    ASSERT_TRUE(writer->Finish());
    EXPECT_EQ(OutputOf("/usr/bin/python3 -c \"import mutagen.id3, sys; tags = mutagen.id3.ID3(sys.argv[1]);"
                       "print(*(tags[id].text[0] for id in ['TIT2', 'TPE1', 'TALB', 'TRCK']), tags['TCON'].genres[0], "
                       "sep='|')\" " +
                       folder / "a.mp3"),
        "Песня 💿|歌手|Größte Hits|7/12|Jazz\n");
    EXPECT_THAT(OutputOf("mp3val " + folder / "a.mp3"), testing::Not(testing::HasSubstr("WARNING")));
    EXPECT_EQ(LOpenMP3Source(folder / "a.mp3", false)->GetLength(), 44100);
}

TEST(MP3Writer, LeavesNoHalfFile)
{
    const std::vector<float> samples = Tones(2, 400'000);
    const TemporaryFolder folder;
    std::ofstream(folder / "song.mp3") << "old";
    LPtr<LSoundWriter> given_up = LCreateMP3Output(folder / "song.mp3", {}, 44100, 2, LAudioTags());
    given_up->Write(samples.data(), 400'000);
    // Destroying the writer without Finish means giving up. The hidden files that ls -A lists
    // would show a leftover.
    given_up = nullptr;
    EXPECT_EQ(OutputOf("cd " + folder.Path() + " && ls -A && cat song.mp3"), "song.mp3\nold");

    const LPtr<LSoundWriter> nowhere = LCreateMP3Output(folder / "missing/song.mp3", {}, 44100, 2, LAudioTags());
    EXPECT_EQ(nowhere->GetError(), ENOENT);
    EXPECT_FALSE(nowhere->Finish());

    // 400,000 frames last about 9 seconds, which at 224 kbit/s makes some 254,000 bytes, more than
    // the volume is made for. The error has to show after Write already.
    OnSmallVolume(200'000, [&](const std::string& full) {
        std::ofstream(full + "/song.mp3") << "old";
        LPtr<LSoundWriter> writer = LCreateMP3Output(full + "/song.mp3", {}, 44100, 2, LAudioTags());
        writer->Write(samples.data(), 400'000);
        EXPECT_NE(writer->GetError(), 0);
        EXPECT_FALSE(writer->Finish());
        // The writer has to be gone before the folder is listed, as it may tidy up only then.
        writer = nullptr;
        EXPECT_EQ(OutputOf("ls -A " + full + "; cat " + full + "/song.mp3"), "song.mp3\nold");
    });
}

// A private view of the disk, in which LAME isn't there.
TEST(MP3Writer, FailsWithoutItsEncoder)
{
    // RTLD_NOLOAD finds a library only if it is in memory already. Hiding its file would then
    // change nothing, so the test would prove nothing.
    if (dlopen("libmp3lame.so.0", RTLD_LAZY | RTLD_NOLOAD))
        GTEST_SKIP() << "an earlier test of this process has opened it";
    std::string library;
    ASSERT_TRUE(LGetComponentPath("lame", library));
    OnSmallVolume(100'000, [&](const std::string& folder) {
        // Binding /dev/null over the library leaves its path in place but with nothing in it to
        // load.
        ASSERT_EQ(mount("/dev/null", library.c_str(), nullptr, MS_BIND, nullptr), 0);
        const LPtr<LSoundWriter> writer = LCreateMP3Output(folder + "/song.mp3", {}, 44100, 2, LAudioTags());
        EXPECT_NE(writer->GetError(), 0);
        writer->Write(Tones(2, 1000).data(), 1000);
        EXPECT_FALSE(writer->Finish());
        EXPECT_FALSE(std::filesystem::exists(folder + "/song.mp3"));
    });
}

TEST(MP3EncoderSettings, AreStored)
{
    MP3EncoderSettings settings;
    settings.Load();
    EXPECT_TRUE(settings.constant_bit_rate && settings.high_quality && !settings.error_protection);
    EXPECT_EQ(settings.cbr_bit_rate, 224);
    EXPECT_EQ(settings.channel_mode, MP3EncoderSettings::kAuto);

    settings = Variable(8, 192);
    settings.error_protection = true;
    settings.high_quality = false;
    settings.vbr_quality = 6;
    settings.lowpass = 9;
    settings.Save();
    // The stored text is checked too, because settings that were saved earlier depend on these
    // names and on a false being "0".
    EXPECT_EQ(LSettings::GetString("MP3Encoder", "ConstantBitRate"), "0");
    EXPECT_EQ(LSettings::GetString("MP3Encoder", "VBRQuality"), "6");
    MP3EncoderSettings loaded;
    loaded.Load();
    EXPECT_FALSE(loaded.constant_bit_rate || loaded.high_quality);
    EXPECT_TRUE(loaded.error_protection);
    EXPECT_EQ(loaded.vbr_min_bit_rate, 32) << "the encoder can't go from 8 to 192";
    EXPECT_EQ(loaded.vbr_max_bit_rate, 192);
    EXPECT_EQ(loaded.vbr_quality, 6);
    EXPECT_EQ(loaded.lowpass, 9);
}
