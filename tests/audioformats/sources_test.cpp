/*
 * Opens files of many formats through LOpenAudioFileSource and compares rate, length and sound
 * with what the encoders were given. AudioFiles runs one test for each row of kFiles;
 * OtherAudioFiles holds single cases such as cut, joined, damaged or vanishing files, and the
 * messages for those that can't be opened. In nearly all of them a shell line makes the file in a
 * folder of the test's own, the file is opened with a progress that records errors, and the source
 * is then asked for length, missing frames or samples. Some tests change the process itself, by
 * swapping descriptors or hiding libraries.
 */
#include "audioformats/open_audio_file.h"

#include "audioformats/raw_audio.h"
#include "foundation/system/components.h"

#include "support/command.h"
#include "support/recording_progress.h"
#include "support/small_volume.h"
#include "support/sound_checks.h"
#include "support/temporary_folder.h"
#include "wave_bytes.h"

#include <dlfcn.h>
#include <fcntl.h>
#include <filesystem>
#include <fstream>
#include <gmock/gmock.h>
#include <random>
#include <sys/mount.h>
#include <unistd.h>

using testing::ElementsAre;

namespace {

// A file that a shell line makes of in.wav: three seconds of stereo tones, 48,000 Hz, 16 bits.
struct File {
    const char* name;
    const char* command;
    // Also decides how strict the test is: with 0 the number of samples must agree exactly,
    // otherwise only an average is compared.
    double noise = 0; // how far its samples are from those of in.wav on average; 0: the same 16 bits come out
    SoundTolerance tolerance = {};
    int late = 0; // frames that the encoder has put in front, where the format can't say so
};

// The two sides sweep in opposite directions, so swapped or mixed channels would show.
constexpr const char* kInput =
    "sox -n -r 48000 -b 16 in.wav synth 3 sine 200-2000 sine 1500-300 gain -6 fade 0.1 3 0.1";

// Every reader adds its files here.
constexpr File kFiles[] = {
    {"WAVE.WAV", "cp in.wav WAVE.WAV"},
    {"plain.raw", "sox in.wav plain.raw"}, // in the format that is stored
    {"apple.aiff", "ffmpeg -i in.wav apple.aiff"},
    {"swapped.aifc", "ffmpeg -i in.wav -c:a pcm_s16le swapped.aifc"},
    {"packed.aif", "ffmpeg -i in.wav -c:a adpcm_ima_qt -f aiff packed.aif", 0.01, {.difference = 0.01}},
    {"sun.au", "sox in.wav sun.au"},
    {"real.au", "ffmpeg -i in.wav -c:a pcm_f32be real.au", 1e-4},
    {"blaster.voc", "ffmpeg -i in.wav -c:a pcm_s16le blaster.voc"},
    {"free.oga", "ffmpeg -i in.wav -c:a flac free.oga"},
    {"free.flac", "flac -s in.wav -o free.flac"},
    {"alac.m4a", "ffmpeg -i in.wav -c:a alac alac.m4a"},
    {"pack.wv", "ffmpeg -i in.wav pack.wv"},
    {"pcm.caf", "ffmpeg -i in.wav pcm.caf"},
    {"true.tta", "ffmpeg -i in.wav true.tta"},
    {"aac.m4a", "ffmpeg -i in.wav aac.m4a", 0.01, {.difference = 0.03}},
    {"bare.aac", "ffmpeg -i in.wav bare.aac", 0.01, {.difference = 0.03}, 1024},
    {"vorbis.ogg", "ffmpeg -i in.wav vorbis.ogg", 0.01},
    {"opus.opus", "ffmpeg -i in.wav opus.opus", 0.01, {.difference = 0.002}},
    {"mpeg.mp3", "ffmpeg -i in.wav mpeg.mp3", 0.02},
    {"variable.mp3", "lame --quiet -V 2 in.wav variable.mp3", 0.02},
    {"layer2.mp3", "ffmpeg -i in.wav -f mp2 layer2.mp3", 0.02, {.difference = 1e-4}, 481},
    {"mpeg.wav", "ffmpeg -i in.wav -c:a mp3 mpeg.wav", 0.02, {}, 576},
    {"windows.wma", "ffmpeg -i in.wav windows.wma", 0.01, {.shift = 160}},
    {"dolby.ac3", "ffmpeg -i in.wav dolby.ac3", 0.01, {.difference = 0.002}, 256},
    {"musepack.mpc", "mpcenc --silent in.wav musepack.mpc", 0.01},
    {"matroska.mka", "ffmpeg -i in.wav matroska.mka", 0.01, {.shift = 160}},
    {"film.mp4", "ffmpeg -f lavfi -i testsrc2=s=64x48:d=3 -i in.wav film.mp4", 0.01, {.difference = 0.03}},
    {"film.avi", "ffmpeg -f lavfi -i testsrc2=s=64x48:d=3 -i in.wav film.avi", 0.02, {.shift = 160}},
};

// Here late counts samples, not frames, so stereo callers pass twice the frames. The second sound
// must hold at least that many, as the subtraction is unsigned and would wrap round.
double AverageDifference(const std::vector<float>& a, const std::vector<float>& b, size_t late)
{
    double sum = 0;
    const size_t count = std::min(a.size(), b.size() - late);
    for (size_t i = 0; i < count; i++)
        sum += std::abs(a[i] - b[i + late]);
    return sum / double(count);
}

class OtherAudioFiles : public testing::Test {
protected:
    std::string Make(const std::string& command)
    {
        // Going into the folder first lets the commands use bare names, and -y lets a test make
        // the same name again.
        return OutputOf(
            "ffmpeg() { command ffmpeg -v error -nostdin -y \"$@\"; }; cd " + m_folder.Path() + " && " + command);
    }

    TemporaryFolder m_folder;
    RecordingProgress m_progress;
};

// A class of its own, because only the test that goes through the table has a parameter.
class AudioFiles : public OtherAudioFiles, public testing::WithParamInterface<File> {};

} // namespace

TEST_P(AudioFiles, GivesTheSoundThatIsInIt)
{
    const File& file = GetParam();
    // A raw file has no header, so plain.raw can be understood only by the stored format, which
    // must be set before the file is opened.
    LRawAudioFormat{.sample_rate = 48000, .channels = 2}.Store("RawAudio");
    Make(kInput);
    const std::string raw = Make("sox in.wav -t s16 -");
    std::vector<float> original(raw.size() / 2);
    // Dividing by 32767 makes the largest sample 1, the scale that the sources use too.
    std::transform(reinterpret_cast<const int16_t*>(raw.data()),
        reinterpret_cast<const int16_t*>(raw.data() + raw.size()), original.begin(),
        [](int16_t sample) { return sample / 32767.f; });

    Make(file.command);
    LSoundSource source;
    ASSERT_EQ(LOpenAudioFileSource(source, m_folder / file.name, m_progress), LTaskResult::Done);
    EXPECT_EQ(source->GetSampleRate(), 48000);
    ASSERT_EQ(source->GetChannels(), 2);
    const std::vector<float> sound = CheckSoundSource(source, file.tolerance);
    EXPECT_FALSE(source->HasGaps());

    // Both sizes are halved to get frames. The 2,100 allowed are about 44 milliseconds, room for
    // the delay and padding that some formats can't state.
    EXPECT_NEAR(double(sound.size()) / 2, double(original.size()) / 2, 2100);
    if (file.noise > 0) {
        EXPECT_LT(AverageDifference(original, sound, size_t(file.late) * 2), file.noise);
    } else {
        EXPECT_EQ(sound.size(), original.size());
        // A tenth of one 16-bit step, so rounding in floats passes but a single wrong bit doesn't.
        EXPECT_LT(SoundDifference(original, sound, 0, 2), 0.1 / 32767);
    }
}

INSTANTIATE_TEST_SUITE_P(Each, AudioFiles, testing::ValuesIn(kFiles), [](const auto& file) {
    std::string name = file.param.name;
    // GoogleTest allows letters, digits and underscores in such names, so "free.flac" becomes
    // "free_flac".
    std::replace(name.begin(), name.end(), '.', '_');
    return name;
});

// Files state the length that they once had, or that of the first recording in them, or none.
TEST_F(OtherAudioFiles, AreAsLongAsTheSoundInThem)
{
    Make(kInput);
    struct Case {
        const char* name;
        const char* command;
    };
    // The cut files still state their old length, and joined.ogg consists of three recordings, of
    // 1, 3 and 1 seconds. The way through cat keeps FFmpeg from going back to write the length
    // into live.mka.
    for (const Case& c : {
             Case{"cut.mp3", "ffmpeg -i in.wav whole.mp3 && head -c 30000 whole.mp3 > cut.mp3"},
             {"cut.caf", "ffmpeg -i in.wav whole.caf && head -c 200000 whole.caf > cut.caf"},
             {"joined.ogg",
                 "ffmpeg -i in.wav a.ogg && ffmpeg -i in.wav -t 1 b.ogg && cat b.ogg a.ogg b.ogg > joined.ogg"},
             {"short.ogg", "ffmpeg -i in.wav -af atrim=end_sample=577 short.ogg"},
             {"bare.aac", "ffmpeg -i in.wav bare.aac"},
             // Their packets last so many milliseconds or ticks, cut to whole ones.
             {"bare.ac3", "ffmpeg -stream_loop 99 -i in.wav -ar 44100 bare.ac3"},
             {"live.mka", "ffmpeg -stream_loop 9 -i in.wav -ar 44100 -c:a aac -f matroska - | cat > live.mka"},
             {"radio.ts", "ffmpeg -stream_loop 9 -i in.wav -ar 44100 -c:a aac radio.ts"},
         }) {
        SCOPED_TRACE(c.name);
        Make(c.command);
        LSoundSource source;
        ASSERT_EQ(LOpenAudioFileSource(source, m_folder / c.name, m_progress), LTaskResult::Done);
        // FFmpeg decodes the whole file for comparison; two channels of 16 bits make 4 bytes a
        // frame.
        const double frames = double(Make(std::string("ffmpeg -v quiet -i ") + c.name + " -f s16le -").size()) / 4;
        EXPECT_NEAR(double(source->GetLength()), frames, 1100);
    }
}

// Half a song isn't burned as if it were whole.
TEST_F(OtherAudioFiles, TellThatOnlyAPartHasArrived)
{
    for (const std::string name : {"song.m4a", "song.mka"}) {
        SCOPED_TRACE(name);
        // With faststart the index of the m4a stands in front of the sound, so it survives when
        // the second half is cut off.
        Make("ffmpeg -f lavfi -i sine=d=40 -movflags +faststart " + name);
        LSoundSource source;
        ASSERT_EQ(LOpenAudioFileSource(source, m_folder / name, m_progress), LTaskResult::Done);
        EXPECT_EQ(source->GetMissing(), 0);
        std::filesystem::resize_file(m_folder / name, std::filesystem::file_size(m_folder / name) / 2);
        ASSERT_EQ(LOpenAudioFileSource(source, m_folder / name, m_progress), LTaskResult::Done);
        // Half the bytes of an even tone are about 20 of the 40 seconds, give or take one.
        // Together with the missing frames the full length must come out much more closely.
        EXPECT_NEAR(double(source->GetLength()), 20 * 44100, 44100);
        EXPECT_NEAR(double(source->GetLength() + source->GetMissing()), 40 * 44100, 1100);
    }
}

// Their clock began before them, and some state when they end on it.
TEST_F(OtherAudioFiles, AreWholeWhenTheyWereCutOutOfLongerOnes)
{
    for (const std::string type : {"opus", "ogg", "mka", "wma", "m4a"}) {
        SCOPED_TRACE(type);
        Make("ffmpeg -f lavfi -i sine=d=40:r=48000 whole." + type + " && ffmpeg -i whole." + type +
             " -c copy -f segment -segment_time 20 part%d." + type);
        LSoundSource source;
        // The second part starts at 20 seconds on the clock of the whole. Taking that start for a
        // gap, or for part of the length, would give 40 seconds or missing frames.
        ASSERT_EQ(LOpenAudioFileSource(source, m_folder / ("part1." + type), m_progress), LTaskResult::Done);
        EXPECT_NEAR(double(source->GetLength()), 20 * 48000, 4800);
        EXPECT_EQ(source->GetMissing(), 0);
        EXPECT_FALSE(source->HasGaps());
    }
}

// Programs that go on all the same leave the rest of the size that 32 bits hold.
TEST_F(OtherAudioFiles, AreWholeWhereTheirSizeHasWrapped)
{
    // Exactly 2^32 bytes more leave the low 32 bits of the size as they were, so the header that
    // sox wrote for 3 seconds is just what a wrapped one would be.
    constexpr int64_t kMore = int64_t(1) << 32;
    for (const auto& [name, frame_size] : {std::pair("short.au", 4), {"real.au", 8}, {"short.aiff", 4}}) {
        SCOPED_TRACE(name);
        Make(std::string("sox -n -r 96000 -c 2 ") + (frame_size == 8 ? "-e float -b 32 " : "-b 16 ") + name +
             " trim 0 3");
        // The added bytes read as zeros, and take no room on file systems that keep holes.
        std::filesystem::resize_file(m_folder / name, std::filesystem::file_size(m_folder / name) + kMore);
        LSoundSource source;
        ASSERT_EQ(LOpenAudioFileSource(source, m_folder / name, m_progress), LTaskResult::Done);
        // At 4 bytes a frame the added part is 1,073,741,824 frames, so lengths need 64 bits once
        // they are turned into bytes.
        EXPECT_EQ(source->GetLength(), 3 * 96000 + kMore / frame_size);
        EXPECT_EQ(source->GetMissing(), 0);
    }
}

// Albums that were cut between songs go on without a gap.
TEST_F(OtherAudioFiles, EndWithTheLastFrameThatWasEncoded)
{
    Make(kInput);
    // Without an edit list the length can come only from the tag that is added here: its long
    // field is hexadecimal, and 23280 is 144,000, the 3 * 48,000 frames expected below.
    Make("ffmpeg -i in.wav -use_editlist 0 itunes.m4a && /usr/bin/python3 -c \"import mutagen.mp4 as m; "
         "f = m.MP4('itunes.m4a'); f['----:com.apple.iTunes:iTunSMPB'] = b' 00000000 00000400 000001C0 "
         "0000000000023280 00000000'; f.save()\"");
    Make("mpcenc --silent in.wav a.mpc");
    for (const std::string name : {"a.ogg", "a.opus", "a.m4a", "a.mp3", "a.tta", "a.mpc", "itunes.m4a"}) {
        // The two files made above are kept; FFmpeg makes those that aren't there yet.
        Make("[ -e " + name + " ] || ffmpeg -i in.wav " + name);
        LSoundSource source;
        ASSERT_EQ(LOpenAudioFileSource(source, m_folder / name, m_progress), LTaskResult::Done);
        EXPECT_EQ(source->GetLength(), 3 * 48000) << name;
    }

    // FFmpeg's edit lists count milliseconds, and so do all files of this kind.
    for (const int frames : {132'300, 132'001, 131'317, 131'343}) {
        for (const std::string name : {"odd.m4a", "-c:a flac odd.mka"}) {
            Make("ffmpeg -i in.wav -af aresample=44100,atrim=end_sample=" + std::to_string(frames) + " " + name);
            LSoundSource source;
            // One of the names carries options for FFmpeg, so the path begins at "odd".
            const std::string path = m_folder / name.substr(name.find("odd"));
            ASSERT_EQ(LOpenAudioFileSource(source, path, m_progress), LTaskResult::Done);
            EXPECT_EQ(source->GetLength(), frames) << name;
        }
    }
}

// An encoder's variable bit rate is low as long as nothing is heard, which tells nothing of the song.
TEST_F(OtherAudioFiles, HaveTheirExactLengthAlsoWithoutAHeader)
{
    // Silence in front, silence behind, and none. A length estimated from the first packets would
    // come out wrong in one direction or the other.
    for (const char* const effects : {"pad 4 0", "pad 0 4", ""}) {
        SCOPED_TRACE(effects);
        Make(std::string("sox -n -r 44100 -c 2 in.wav synth 16 pinknoise vol 0.5 trim 0 12 ") + effects);
        // The option -t leaves out the header in which LAME states the number of packets.
        Make("lame -t -V 2 in.wav a.mp3");
        LSoundSource source;
        ASSERT_EQ(LOpenAudioFileSource(source, m_folder / "a.mp3", m_progress), LTaskResult::Done);
        // Padding of 4 seconds makes 16 of 12; the empty text adds none. Three packets of 1,152
        // frames are allowed for the encoder's delay and padding.
        EXPECT_NEAR(double(source->GetLength()), (*effects ? 16 : 12) * 44100, 3 * 1152);
    }
}

// Recordings of a radio programme change between mono and stereo; the source keeps the format that it began with.
TEST_F(OtherAudioFiles, MayChangeTheirFormatInTheMiddle)
{
    Make(kInput);
    // The second recording has one channel at half the rate. Its 3 seconds must still count as 3 *
    // 48,000 frames, or the length would fall short by 72,000.
    Make("ffmpeg -i in.wav a.mp3 && ffmpeg -i in.wav -ac 1 -ar 24000 b.mp3 && cat a.mp3 b.mp3 > both.mp3");
    LSoundSource source;
    ASSERT_EQ(LOpenAudioFileSource(source, m_folder / "both.mp3", m_progress), LTaskResult::Done);
    EXPECT_EQ(source->GetSampleRate(), 48000);
    EXPECT_NEAR(double(source->GetLength()), 6 * 48000, 5000);
    const std::vector<float> sound = ReadSound(source, 6 * 48000);

    // The second part is the middle between both sides of the first, somewhat late for the encoder's padding.
    double least = 1;
    // The exact delay isn't known, so shifts up to 6,000 frames are tried and the best one counts.
    // The 10,000 frames compared start one second into each part, away from the fades and the
    // join.
    for (size_t late = 0; late < 6000; late += 4) {
        double difference = 0;
        for (size_t i = 48000; i < 58000; i++)
            difference += std::abs((sound[i * 2] + sound[i * 2 + 1]) / 2 - sound[(i + 3 * 48000 + late) * 2]);
        least = std::min(least, difference / 10000);
    }
    EXPECT_LT(least, 0.03);
}

// Other encoders put one block of sound into a packet, Microsoft's own up to fifteen. Only the first block is no sound.
TEST_F(OtherAudioFiles, OfWindowsBeginWithTheirFirstPacket)
{
    constexpr int kPackets = 30, kBlocks = 8, kBlock = 2048, kPacketSize = 1487;
    // A packet lasts 8 * 2048 = 16,384 frames, so 1487 * 44100 / 16384 gives 4002 whole bytes a
    // second. The three numbers have to agree, as the format states this rate along with the
    // packet size.
    constexpr int kBytesPerSecond = kPacketSize * 44100 / (kBlocks * kBlock);
    const std::string format = Number(0x161, 2) + Number(2, 2) + Number(44100, 4) + Number(kBytesPerSecond, 4) +
                               Number(kPacketSize, 2) + Number(16, 2) + Number(10, 2) + Number(0, 4) + Number(3, 6);
    std::string packets;
    // The first byte of a packet states how many blocks are in it; the rest is zeros.
    for (int i = 0; i < kPackets; i++)
        packets += char(kBlocks) + std::string(kPacketSize - 1, '\0'); // silence takes three bits a block
    std::ofstream(m_folder / "in.wav", std::ios::binary) << Wave(Chunk("fmt ", format) + Chunk("data", packets));
    // Copying moves the packets into a Windows Media file as they are. Encoding anew would put one
    // block into each and miss the case.
    Make("ffmpeg -i in.wav -c copy a.wma");
    LSoundSource source;
    ASSERT_EQ(LOpenAudioFileSource(source, m_folder / "a.wma", m_progress), LTaskResult::Done);
    // 30 * 8 - 1 blocks of 2,048 make 489,472 frames. Dropping the whole first packet instead of
    // its first block would lose 14,336 more.
    EXPECT_EQ(source->GetLength(), (kPackets * kBlocks - 1) * kBlock);
    EXPECT_THAT(m_progress.Errors(), ElementsAre());
}

TEST_F(OtherAudioFiles, OfRawSamplesAreReadAgainAsBefore)
{
    Make("head -c 48000 /dev/urandom > noise.raw");
    const LRawAudioFormat told{.sample_rate = 8000, .codec = LRawAudioFormat::kMuLaw};
    LRawAudioFormat{.sample_rate = 48000, .channels = 2}.Store("RawAudio"); // of another file
    LSoundSource source;
    ASSERT_EQ(LOpenAudioFileSource(source, m_folder / "noise.raw", m_progress), LTaskResult::Done);
    // The stored format has 2 channels of 2 bytes, so 48,000 bytes are 12,000 frames. Below,
    // mu-law with one channel takes one byte a frame and gives 48,000: a format passed along goes
    // before the stored one.
    EXPECT_EQ(source->GetLength(), 12000);
    ASSERT_EQ(LOpenAudioFileSource(source, m_folder / "noise.raw", m_progress, false, told), LTaskResult::Done);
    EXPECT_EQ(source->GetLength(), 48000);
    EXPECT_EQ(source->GetSampleRate(), 8000);
}

TEST_F(OtherAudioFiles, OfTelephonesHaveOneChannel)
{
    Make("sox -n -r 8000 -c 1 -b 16 in.wav synth 2 sine 300 gain -6 && sox in.wav -e ima-adpcm ima.wav && "
         "sox in.wav -e gsm-full-rate gsm.wav");
    // The first two have no header that states a rate, so 8,000 Hz and one channel must come from
    // their kind. The two WAVE files exist already.
    for (const std::string name : {"a.gsm", "a.vox", "ima.wav", "gsm.wav"}) {
        SCOPED_TRACE(name);
        if (name.starts_with("a."))
            Make("sox in.wav " + name);
        LSoundSource source;
        ASSERT_EQ(LOpenAudioFileSource(source, m_folder / name, m_progress), LTaskResult::Done);
        EXPECT_EQ(source->GetSampleRate(), 8000);
        EXPECT_EQ(source->GetChannels(), 1);
        // These codecs work in blocks, so the 2 seconds needn't end at exactly 16,000 frames.
        EXPECT_NEAR(double(source->GetLength()), 16000, 400);
    }
}

TEST_F(OtherAudioFiles, HaveSilenceWhereThereIsNoNumber)
{
    // 0/0 fills the first half second with values that are no number, and 1/0 the second with
    // infinite ones. Either would spoil whatever is calculated from them later.
    Make("ffmpeg -f lavfi -i 'aevalsrc=if(lt(t\\,0.5)\\,0/0\\,1/0):s=8000:d=1' -c:a pcm_f32le none.caf");
    LSoundSource source;
    ASSERT_EQ(LOpenAudioFileSource(source, m_folder / "none.caf", m_progress), LTaskResult::Done);
    EXPECT_THAT(CheckSoundSource(source), testing::Each(0));
}

TEST_F(OtherAudioFiles, MayBeDamagedAnywhere)
{
    Make(kInput);
    std::mt19937 random(1);
    for (const std::string name : {"a.mp3", "a.m4a", "a.ogg", "a.wma", "a.wv", "a.aac"}) {
        Make("ffmpeg -i in.wav " + name);
        const std::string whole = Make("cat " + name);
        for (int i = 0; i < 25; i++) {
            std::string bytes = whole;
            // From 1 to 128 bytes are overwritten. Odd rounds hit the whole file, even ones the
            // first 2,000 bytes, where headers are most likely.
            for (int flips = 1 << i % 8; flips > 0; flips--)
                bytes[random() % (i % 2 ? bytes.size() : 2000)] = char(random());
            std::ofstream(m_folder / name, std::ios::binary) << bytes;
            LSoundSource source;
            // Refusing a damaged file is a good answer. One that is accepted must have some length
            // and bear being read from its start and its middle.
            if (LOpenAudioFileSource(source, m_folder / name, m_progress) != LTaskResult::Done)
                continue;
            EXPECT_GT(source->GetLength(), 0);
            for (LSoundTime place : {LSoundTime(0), source->GetLength() / 2}) {
                source->Seek(place);
                ReadSound(source, 3 * 48000);
            }
        }
    }
}

// Makes all reading from an open file fail, as when a stick is pulled out.
static void Break(const std::string& path)
{
    // Reading from the descriptor of a folder fails, while the descriptor itself stays valid.
    // Putting it in place of the file's keeps the owner's later close in order.
    const int folder = open("/", O_RDONLY | O_CLOEXEC);
    for (const auto& entry : std::filesystem::directory_iterator("/proc/self/fd")) {
        // The link is compared as text, so the path must be absolute and without links in it. An
        // entry that has vanished meanwhile gives an error and an empty path, which doesn't match.
        std::error_code closed;
        if (std::filesystem::read_symlink(entry, closed) == path)
            dup2(folder, std::stoi(entry.path().filename()));
    }
    close(folder);
}

TEST_F(OtherAudioFiles, TellThatReadingHasFailedOnTheWay)
{
    // White noise hardly gets smaller, so the packed files stay long and reading them has to go
    // back to the disk.
    Make("sox -n -r 48000 -b 16 in.wav synth 30 whitenoise gain -6 && ffmpeg -i in.wav long.wv && "
         "ffmpeg -i in.wav long.flac");
    for (const std::string name : {"in.wav", "long.wv", "long.flac"}) {
        SCOPED_TRACE(name);
        LSoundSource source;
        ASSERT_EQ(LOpenAudioFileSource(source, m_folder / name, m_progress), LTaskResult::Done);
        ReadSound(source, 48000);
        EXPECT_EQ(source->GetError(), kSoundHealthy);
        Break(m_folder / name);
        // Reads the remaining 29 seconds, by which time whatever was buffered before the break is
        // used up.
        for (int second = 1; second < 30; second++)
            ReadSound(source, 48000);
        // The return to the start must not clear the error, even if the beginning could be
        // delivered again.
        source->Seek(0);
        ReadSound(source, 48000);
        EXPECT_EQ(source->GetError(), kSoundUnreadable) << "a failure once seen stays seen";
    }
}

// A share may be away for a moment, and be there again when the file is opened anew.
TEST_F(OtherAudioFiles, TellThatReadingHasFailedWhileTheyWereMeasured)
{
    Make("sox -n -r 48000 -b 16 in.wav synth 60 sine 300 gain -6 && ffmpeg -i in.wav long.ac3");
    // The question whether the user has cancelled serves as a hook: it comes while the file is
    // being measured, and the descriptor is broken at that moment. The answer stays false, so the
    // result must be Failed and not Cancelled.
    struct : RecordingProgress {
        bool IsCancelled() override
        {
            Break(path);
            return false;
        }
        std::string path;
    } away;
    away.path = m_folder / "long.ac3";
    LSoundSource source;
    EXPECT_EQ(LOpenAudioFileSource(source, away.path, away), LTaskResult::Failed);
    // The source has to be set even when opening fails, since callers ask it for the reason.
    EXPECT_EQ(source->GetError(), kSoundUnreadable);
}

TEST_F(OtherAudioFiles, ThatCannotBeReadAreNamedWithTheReason)
{
    struct Case {
        const char* name;
        const char* command;
        const char* reason;
    };
    // The same text under three endings gets three messages, so the ending takes part in choosing
    // the reason. The list for FFmpeg names a sound file that exists, yet it must be refused and
    // not followed. For sonarc.wav two bytes at 20, the codec number of a WAVE file, are
    // overwritten in place.
    for (const Case& c : {
             Case{"missing.ogg", "true", ". Check it exists and you have read access."},
             {"away.flac", "ln -s /proc/self/mem away.flac", // each read fails
                 ". Check it exists and you have read access."},
             {"empty.m4a", "touch empty.m4a", " because it is empty."},
             {"text.mp3", "yes a letter | head -2000 > text.mp3",
                 ". It is possibly either corrupt or not a true layer-3 MPEG file."},
             {"text.mid", "yes a letter | head -2000 > text.mid", ": unable to decode MIDI file."},
             {"text.ogg", "yes a letter | head -2000 > text.ogg",
                 ". It is possible the file format is not supported by Orvelle."},
             {"zeros.flac", "head -c 30000 /dev/zero > zeros.flac", " because it is corrupt."},
             {"zeros.gsm", "head -c 30000 /dev/zero > zeros.gsm", " because it is corrupt."},
             {"recorder.voc", "(printf 'header_VOC_File'; head -c 30000 /dev/urandom) > recorder.voc",
                 " because there is no decoder for it."},
             {"sonarc.wav",
                 "sox -n -r 8000 -b 16 sonarc.wav synth 1 sine 200 && printf '\\41\\0' | dd of=sonarc.wav bs=1 seek=20 "
                 "conv=notrunc status=none",
                 " because the required codec (\"Speech Compression Sonarc\") is not installed."},
             {"silent film.mp4", "ffmpeg -f lavfi -i testsrc2=s=64x48:d=1 'silent film.mp4'",
                 " because there is no sound in it."},
             {"list.ogg", "sox -n in.wav synth 1 sine 200 && printf 'ffconcat version 1.0\\nfile in.wav\\n' > list.ogg",
                 ". It is possible the file format is not supported by Orvelle."},
         }) {
        SCOPED_TRACE(c.name);
        Make(c.command);
        LSoundSource source;
        RecordingProgress progress;
        EXPECT_EQ(LOpenAudioFileSource(source, m_folder / c.name, progress), LTaskResult::Failed);
        // Exactly one message is expected, with the full path in it; a second one from a reader
        // that was tried in between would fail here.
        EXPECT_THAT(progress.Errors(), ElementsAre("Cannot open the file \"" + m_folder / c.name + "\"" + c.reason));
        EXPECT_NE(source->GetError(), kSoundHealthy);

        // The last argument silences the messages but must not change the result.
        RecordingProgress quiet;
        EXPECT_EQ(LOpenAudioFileSource(source, m_folder / c.name, quiet, true), LTaskResult::Failed);
        EXPECT_THAT(quiet.Errors(), ElementsAre());
    }
}

TEST_F(OtherAudioFiles, AreNotOpenedOnceCancelled)
{
    class Cancelled : public RecordingProgress {
        bool IsCancelled() override { return true; }
    };
    Cancelled progress;
    LSoundSource source;
    // The file doesn't exist, so the answer also shows that cancelling comes before any complaint
    // about it.
    EXPECT_EQ(LOpenAudioFileSource(source, m_folder / "missing.ogg", progress), LTaskResult::Cancelled);
    EXPECT_THAT(progress.Errors(), ElementsAre());
}

// A private view of the disk, in which a library isn't there.
TEST_F(OtherAudioFiles, NeedPackagesThatAreNamed)
{
    struct Case {
        const char* component;
        const char* library;
        const char* file;
        const char* command;
        const char* packages;
    };
    for (const Case& c : {
             Case{"ffmpeg", "libavcodec.so.59", "in.ogg", "sox -n -r 48000 in.ogg synth 1 sine 200",
                 "\"libavformat59 libswscale6\""},
             {"fluidsynth", "libfluidsynth.so.3", "in.mid",
                 "printf '0,0,Header,0,1,96\n1,0,Start_track\n1,96,End_track\n0,0,End_of_file\n' | csvmidi > in.mid",
                 "\"libfluidsynth3\""},
         }) {
        SCOPED_TRACE(c.component);
        // Leaves the whole test and not just this row, as a library in memory would go on working
        // without its file.
        if (dlopen(c.library, RTLD_LAZY | RTLD_NOLOAD))
            GTEST_SKIP() << "an earlier test of this process has opened it";
        // The file is made before the library is hidden, because the tools may need that library
        // themselves.
        Make(c.command);
        std::string library;
        ASSERT_TRUE(LGetComponentPath(c.component, library));
        // The volume itself isn't used; what matters is the private view, in which the mount stays
        // unseen by other programs.
        OnSmallVolume(4096, [&](const std::string&) {
            ASSERT_EQ(mount("/dev/null", library.c_str(), nullptr, MS_BIND, nullptr), 0);
            LSoundSource source;
            RecordingProgress progress;
            EXPECT_EQ(LOpenAudioFileSource(source, m_folder / c.file, progress), LTaskResult::Failed);
            // Has to stop here when there is no message, as the next line takes the first one. It
            // leaves the lambda only, and the loop goes on.
            ASSERT_EQ(progress.Errors().size(), 1);
            EXPECT_THAT(progress.Errors()[0], testing::HasSubstr(c.packages));
        });
    }
}
