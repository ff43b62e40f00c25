/*
 * Builds small dictation files byte by byte, opens them through the general audio file opener and
 * compares the result with numbers worked out by hand or with FFmpeg's decoding. The free
 * functions lay out the bytes, while the fixture writes them into a temporary folder, opens them
 * there and gathers the reported errors. Random bytes come from fixed seeds, so each run tries the
 * same files. The tests need a shell with ffmpeg and sox.
 */
#include "audioformats/open_audio_file.h"

#include "audioformats/wave_bytes.h"
#include "support/command.h"
#include "support/memory_sound.h"
#include "support/recording_progress.h"
#include "support/sound_checks.h"
#include "support/temporary_folder.h"

#include <fstream>
#include <gmock/gmock.h>
#include <numeric>
#include <random>

using testing::ElementsAre;
using testing::IsEmpty;

namespace {

// Of several makers; no program here writes them.
class Dictations : public testing::Test {
protected:
    std::string Make(const std::string& command)
    {
        // The shell function shadows ffmpeg for the rest of the line, and "command" keeps it from
        // calling itself.
        return OutputOf(
            "ffmpeg() { command ffmpeg -v error -nostdin -y \"$@\"; }; cd " + m_folder.Path() + " && " + command);
    }

    void Write(std::string_view name, std::string_view bytes)
    {
        // The stream is a temporary that closes at the end of this statement, so the bytes are in
        // the file before Open reads it.
        std::ofstream(m_folder / name, std::ios::binary) << bytes;
    }

    LSoundSource Open(std::string_view name, std::string_view bytes)
    {
        Write(name, bytes);
        LSoundSource source;
        LOpenAudioFileSource(source, m_folder / name, m_progress);
        return source;
    }

    // Opens the file cut at every length and with wrong bytes.
    void Damage(std::string_view name, const std::string& whole, size_t header)
    {
        // Passes when nothing crashes or hangs: a refusal is as good as a sound here, and only a
        // healthy source is read.
        const auto try_it = [&](std::string_view bytes) {
            const LSoundSource source = Open(name, bytes);
            if (source->GetError() == kSoundHealthy)
                ReadSound(source, 1000);
        };
        // Goes by single bytes through the header and by twentieths of the file behind it, so the
        // file needs at least 20 bytes or the step would be 0.
        for (size_t size = 0; size < whole.size(); size += size < header ? 1 : whole.size() / 20)
            try_it(std::string_view(whole).substr(0, size));
        std::mt19937 random(1);
        for (int i = 0; i < 300; i++) {
            std::string bytes = whole;
            // Even rounds replace 1 or 4 bytes anywhere, odd ones 2 or 8 within the header: i = 3
            // gives 1 << 3 = 8. The header must be neither 0 nor longer than the file.
            for (int flips = 1 << i % 4; flips > 0; flips--)
                bytes[random() % (i % 2 ? header : bytes.size())] = char(random());
            try_it(bytes);
        }
    }

    TemporaryFolder m_folder;
    RecordingProgress m_progress;
};

// Each call starts from the same seed, so a shorter result is the beginning of a longer one.
std::string Noise(size_t size)
{
    std::mt19937 random(7);
    std::string noise(size, '\0');
    for (char& byte : noise)
        byte = char(random());
    return noise;
}

std::string MohSegment(int count, const std::string& data, int wrong = 0)
{
    // The sum starts at 125 and takes the data as unsigned; without the cast, bytes from 0x80 on
    // could count as negative.
    const int sum =
        std::accumulate(data.begin(), data.end(), 125 + wrong, [](int a, char b) { return a + uint8_t(b); });
    return Number(0, 4) + Number(uint32_t(count), 4) + Number(0, 4) + data + Number(sum, 1);
}

// The length behind the version counts the whole file, so 6 is added for these two fields
// themselves. The channels are appended as given, including their count byte where the version has
// one.
std::string Dct(int version, int flags, const std::string& channels, int length_error = 0)
{
    std::string rest = Number(flags, 4) + std::string(8 + 4, '\0');
    // Every other text is empty, just a length byte of 0. It needs the explicit size 1, as a plain
    // "\0" would append nothing.
    for (int i = 0; i < 11; i++)
        rest += i % 2 ? std::string("\0", 1) : "\4text";
    rest += "\5" + Number(5, 4) + "notes";
    if (flags & 4)
        rest += "\1\4name" + Number(3, 4) + "abc";
    rest += channels;
    return Number(version, 2) + Number(rest.size() + 6 + length_error, 4) + rest;
}

// Frames of 41 bytes in blocks of 512, and a last one that isn't full.
std::string Ds2Blocks(int mode)
{
    // A block holds 6 bytes of header and 506 of frames, so frames run on into the next one, and
    // the count is of those that begin in it. The first 13 take 13 * 41 = 533 bytes, 27 of them in
    // the second block, where 12 more begin behind these.
    std::string blocks;
    for (int frames : {13, 12, 13, 12, 5})
        blocks += Number(0, 2) + Number(frames, 2) + Number(mode, 2) + Noise(506);
    return blocks;
}

} // namespace

TEST_F(Dictations, OfSegmentsArePlayedInOrder)
{
    const std::string header = Number(0, 4) + Number(3, 4) + std::string(14, 'x') + "abc";
    // Four bits give the width, then the values follow with half their range added: C BE8 D78 805
    // is width 12, then 3048 - 2048 = 1000, 1400 and 5. Likewise 4 F F F is width 4 and three
    // times 15 - 8 = 7.
    const std::string spoken("\xCB\xE8\xD7\x88\x05", 5); // 12 bits each: 1000, 1400, 5
    const std::string eight = "\x4F\xFF";                // 4 bits each: 7, 7, 7
    const LSoundSource source =
        Open("a.moh", header + MohSegment(-3, spoken) + MohSegment(3, std::string(1, '\0')) + MohSegment(3, eight));
    EXPECT_EQ(source->GetSampleRate(), 11025);
    std::vector<float> samples = CheckSoundSource(source);
    for (float& sample : samples)
        sample *= 32767;
    EXPECT_THAT(samples, testing::Pointwise(testing::FloatEq(),
                             std::vector<float>{16000, 22400, 16 * (5 + 17), 0, 0, 0, 7 * 128, 7 * 128, 7 * 128}));

    // The segment with the wrong sum loses its 3 samples, and reading goes on behind it.
    EXPECT_EQ(
        Open("a.moh", header + MohSegment(3, eight) + MohSegment(3, eight, 1) + MohSegment(3, eight))->GetLength(), 6)
        << "behind the damage";
    // A zero byte yields up to 16 samples, so 100 of them suffice for 1000, while the 5000 of the
    // next line end at 1600.
    EXPECT_EQ(Open("a.moh", header + MohSegment(1000, std::string(100, '\0')))->GetLength(), 1000);
    EXPECT_EQ(Open("a.moh", header + MohSegment(5000, std::string(100, '\0')))->GetLength(), 1600) << "cut off";
    EXPECT_NE(Open("a.moh", header)->GetError(), kSoundHealthy);
    // 60 covers the 25 bytes of the file header, the 12 before the segment's data and some of the
    // data.
    Damage("a.moh", header + MohSegment(500, Noise(300)) + MohSegment(-500, Noise(300)), 60);
}

TEST_F(Dictations, OfTrueSpeechAreDecoded)
{
    const std::string sound = Noise(32 * 50);
    const LSoundSource source = Open("a.dart", std::string(1024, 'x') + sound);
    EXPECT_EQ(source->GetSampleRate(), 8000);
    const std::vector<float> samples = CheckSoundSource(source, {.difference = 0.1});
    EXPECT_EQ(samples.size(), 50 * 240);

    // Wraps the same frames for FFmpeg. substr(8) drops the chunk's name and size, which Chunk
    // adds anew, and the extension's 32 bytes are 2 + 2 + 28.
    const std::string format = Chunk("fmt ",
        Format(0x22, 1, 8000, 1, 32).substr(8) + Number(32, 2) + Number(1, 2) + Number(240, 2) + std::string(28, '\0'));
    Write("a.wav", Wave(format + Chunk("data", sound)));
    // FFmpeg's full scale is 32768 and ours 32767, which the factor evens out.
    EXPECT_LT(LargestDifference(samples, Make("ffmpeg -i a.wav -f f32le -"), 32768 / 32767.), 1e-5);
    EXPECT_NE(Open("a.dart", std::string(1024, 'x'))->GetError(), kSoundHealthy);
}

TEST_F(Dictations, OfSeveralPeopleHaveAChannelForEach)
{
    Make(
        "sox -n -r 8000 -c 1 -b 16 a.wav synth 1 sine 300 gain -6 && sox -n -r 11025 -c 2 -b 16 b.wav synth 2 sine 500 "
        "gain -12 && sox a.wav -e gsm-full-rate c.wav");
    const auto channel = [&](const std::string& name) {
        const std::string wave = Make("cat " + name);
        return Number(wave.size(), 4) + wave;
    };
    struct Case {
        const char* name;
        std::string bytes;
        int sample_rate;
        int channels;
        int64_t length;
    };
    // The first version holds its wave file bare, without count or length. Two people get one
    // channel each, though b.wav is in stereo itself, at the higher rate and for the longer time:
    // 2 * 11025 = 22050.
    for (const Case& c : {
             Case{"the first version", Dct(0, 0, Make("cat a.wav")), 8000, 1, 8000},
             {"one channel", Dct(3, 4, "\1" + channel("a.wav")), 8000, 1, 8000},
             {"stereo", Dct(1, 2, "\1" + channel("b.wav")), 11025, 2, 22050},
             {"packed", Dct(1, 0, "\1" + channel("c.wav")), 8000, 1, 8000},
             {"two people", Dct(2, 0, "\2" + channel("a.wav") + channel("b.wav")), 11025, 2, 22050},
         }) {
        SCOPED_TRACE(c.name);
        const LSoundSource source = Open("a.dct", c.bytes);
        EXPECT_EQ(source->GetSampleRate(), c.sample_rate);
        EXPECT_EQ(source->GetChannels(), c.channels);
        EXPECT_EQ(source->GetLength(), c.length);
        CheckSoundSource(source, {.difference = 1e-3});
        EXPECT_THAT(m_progress.Errors(), IsEmpty());
    }
    // The first wave file begins at byte 85, so 130 takes in its header too.
    Damage("a.dct", Dct(2, 4, "\2" + channel("a.wav") + channel("c.wav")), 130);
}

TEST_F(Dictations, ThatCannotBeReadSayWhy)
{
    const std::string path = m_folder / "a.dct";
    struct Case {
        std::string bytes;
        int error;
        const char* text;
    };
    // Flag 2 means encryption in version 3, though version 1 plays with it above. The fifth case
    // promises 1000 bytes that aren't there while its total length is right, so only reading them
    // can fail.
    for (const Case& c : {
             Case{Dct(4, 0, ""), kSoundCorrupt, "Unsupported DCT file format version"},
             {Dct(3, 0, "\1", 1), kSoundCorrupt, "Invalid file length"},
             {Dct(3, 0, std::string(1, '\0')), kSoundCorrupt, "File contains no audio channels"},
             {Dct(3, 0, "\x21"), kSoundCorrupt, "File contains too many audio channels"},
             {Dct(3, 0, "\1" + Number(1000, 4)), kSoundCorrupt, "File read failed"},
             {Dct(3, 2, ""), kSoundEncrypted, nullptr},
             {Dct(3, 1, ""), kSoundMissing, nullptr},
         }) {
        SCOPED_TRACE(c.text ? c.text : "");
        const size_t before = m_progress.Errors().size();
        EXPECT_EQ(Open("a.dct", c.bytes)->GetError(), c.error);
        // Exactly one message for each failure; without the new one, back() would be that of an
        // earlier case.
        ASSERT_EQ(m_progress.Errors().size(), before + 1);
        EXPECT_THAT(m_progress.Errors().back(), testing::HasSubstr(c.text ? path + ": " + c.text : path));
    }
    const std::string rest(509, '\0');
    EXPECT_EQ(Open("a.ds2", "\2enc" + rest.substr(1))->GetError(), kSoundEncrypted);
    EXPECT_EQ(Open("a.ds2", "\1ds2" + rest.substr(1) + Ds2Blocks(6))->GetError(), kSoundNoCodec);
}

// FFmpeg reads the files of older machines of that maker, which hold the same frames.
TEST_F(Dictations, OfTheStandardModeSoundAsThoseOfOlderMachines)
{
    // The first byte counts the header's blocks of 512: 2 here, so 4 + 508 + 512 bytes precede the
    // frames, and 1 in the damaged file below.
    const std::string rest(508, '\0');
    const LSoundSource source = Open("a.ds2", "\2ds2" + rest + std::string(512, 'x') + Ds2Blocks(0));
    EXPECT_EQ(source->GetSampleRate(), 11000);
    const std::vector<float> samples = CheckSoundSource(source, {.difference = 0.1});
    EXPECT_EQ(samples.size(), (13 + 12 + 13 + 12 + 5) * 264);

    const std::string times = "250101120000250101120000";
    // The texts end at 4 + 34 + 24 = 62, and zeros fill the rest of two blocks.
    Write("a.dss", "\2dss" + std::string(34, '\0') + times + std::string(1024 - 62, '\0') + Ds2Blocks(0));
    const std::string theirs = Make("ffmpeg -i a.dss -f f32le -").substr(0, samples.size() * sizeof(float));
    EXPECT_LT(LargestDifference(samples, theirs, 32768 / 32767.), 1e-5);
    Damage("a.ds2", "\1ds2" + rest + Ds2Blocks(0), 530);
}
