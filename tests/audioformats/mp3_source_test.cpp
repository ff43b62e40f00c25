/*
 * Checks the MP3 source against other decoders and against the sound given to the encoder, and the
 * Fourier tables by themselves. sox makes the sound, lame encodes it, and the tests then cut,
 * join, tag or damage the files before opening them. As MP3 loses detail, results are mostly
 * compared by closeness, for which both sounds must start at the same sample. Files that tell
 * their length are trimmed by decoders, while others begin with a delay, which tests reach by
 * seeking to a position below 0.
 */
#include "audioformats/fourier_tables.h"
#include "audioformats/mp3_source.h"

#include "support/command.h"
#include "support/sound_checks.h"
#include "support/temporary_folder.h"

#include <cstring>
#include <fstream>
#include <gmock/gmock.h>
#include <random>

using testing::DoubleNear;
using testing::ElementsAre;

namespace {

class MP3Source : public testing::Test {
protected:
    std::string Make(const std::string& command)
    {
        // Shadows lame to keep it quiet; "command" calls the real program, not the function again.
        return OutputOf("lame() { command lame --quiet \"$@\"; }; cd " + m_folder.Path() + " && " + command);
    }

    LSoundSource Open(std::string_view name, bool scan_all = false)
    {
        return LOpenMP3Source(m_folder / name, scan_all);
    }

    // Begins with what every decoder has too much, where the file doesn't tell its length.
    std::vector<float> DecodedBy(const std::string& command)
    {
        // The command has to write whole 32-bit floats and nothing else, as the vector has room
        // only for whole ones while memcpy takes every byte. Copying avoids reading floats
        // straight from the string's characters.
        const std::string bytes = Make(command);
        std::vector<float> samples(bytes.size() / sizeof(float));
        memcpy(samples.data(), bytes.data(), bytes.size());
        return samples;
    }

    TemporaryFolder m_folder;
};

constexpr const char* kMusic = "sox -n -r 44100 -c 2 -b 16 in.wav synth 4 pinknoise synth 4 sine mix 200-12000 synth 4 "
                               "square amod 3 gain -8";

// Samples in each channel that an MP3 decoder puts out before the sound proper. It counts frames,
// so among interleaved stereo samples it is 2 * 529 = 1058.
constexpr int kDecoderDelay = 529;

// How far two sounds differ, from a sample on.
double RootMeanSquare(const std::vector<float>& a, const std::vector<float>& b, size_t start = 0)
{
    // Compares only as far as the shorter sound reaches, so a wrong length goes unnoticed here and
    // needs a check of its own. The start counts single values, not frames.
    double sum = 0;
    const size_t count = std::min(a.size(), b.size());
    for (size_t i = start; i < count; i++)
        sum += (double(a[i]) - b[i]) * (double(a[i]) - b[i]);
    return std::sqrt(sum / double(count));
}

void Write(const std::string& path, std::string_view bytes)
{
    std::ofstream(path, std::ios::binary) << bytes;
}

} // namespace

// Every rate has tables of its own, and so have the kinds of blocks, stereo and bit rates.
TEST_F(MP3Source, SoundsAsOtherDecodersHaveIt)
{
    Make(kMusic);
    for (const std::string options :
        {"-b 320", "-b 128 -m j", "-b 32 -m m", "-V 0 -p", "-V 9 -m s", "-b 64", "-b 96 --resample 48",
            "-V 4 --resample 32", "-b 64 --resample 24 -p", "-V 3 --resample 22.05", "-b 8 --resample 16 -m m",
            "-b 64 --resample 12", "-b 32 --resample 11.025 -m m", "-b 64 --resample 8", "-b 8 --resample 8"}) {
        SCOPED_TRACE(options);
        Make("lame " + options + " in.wav a.mp3");
        const std::vector<float> theirs = DecodedBy("mpg123 -q -e f32 -s a.mp3");
        const LSoundSource source = Open("a.mp3");
        CheckSoundSource(source);
        const int64_t length = source->GetLength();
        // mpg123 has to agree on the exact length before the sounds are compared.
        EXPECT_EQ(length * source->GetChannels(), theirs.size());
        const bool has_length =
            Make("head -c 200 a.mp3").find("LAME") != std::string::npos; // small frames have no room
        // CheckSoundSource has used the source already, so it is put back. Without a length in the
        // file, mpg123 keeps the delay, and the source starts at -529 to line up with it; the
        // first 1058 values are then left out of the comparison.
        source->Seek(has_length ? 0 : -kDecoderDelay);
        EXPECT_LT(RootMeanSquare(ReadSound(source, length), theirs, has_length ? 0 : 2 * kDecoderDelay), 1e-5);
    }
}

// Encoders rarely use intensity stereo; here the frames of a usual file say that they do.
TEST_F(MP3Source, PlacesSoundBetweenLeftAndRight)
{
    Make(kMusic);
    for (const std::string options : {"-b 128 -m s", "-b 320 -m j"}) {
        SCOPED_TRACE(options);
        // With -t there is no information frame in front, and without -p no frame has a checksum
        // that the changed header would break.
        Make("lame -t " + options + " in.wav a.mp3");
        std::string bytes = Make("cat a.mp3");
        LFile file;
        file.Open(m_folder / "a.mp3");
        LMP3FileWindow window(std::move(file));
        std::optional<LMP3Frame> frame = window.FindFirstFrame(0);
        const LMP3FrameHeader kind = frame.value().header;
        // The changes go into a copy while the window walks through the untouched file, so each
        // search still meets headers of the kind it looks for. In the fourth byte of a header,
        // 0x50 sets joint stereo and its intensity bit; the bit for middle and side stays as the
        // encoder left it.
        for (; frame; frame = window.FindNextFrame(kind, frame->End()))
            bytes[size_t(frame->start) + 3] |= 0x50;
        Write(m_folder / "a.mp3", bytes);

        const std::vector<float> theirs = DecodedBy("ffmpeg -v error -nostdin -c:a mp3float -i a.mp3 -f f32le -");
        const LSoundSource source = Open("a.mp3");
        source->Seek(-kDecoderDelay);
        // FFmpeg's output is interleaved stereo, so half as many frames are read.
        const std::vector<float> ours = ReadSound(source, int64_t(theirs.size()) / 2);
        EXPECT_LT(RootMeanSquare(ours, theirs, 2 * kDecoderDelay), 1e-5);
    }
}

TEST_F(MP3Source, OfAnAlbumGoesOnFromTrackToTrack)
{
    // A turn of 441 Hz takes 100 samples, and the peak is about 0.5. One sample of displacement
    // thus changes a value by up to 0.5 * 2 * pi / 100 = 0.031, which the limit at the end has to
    // tell from the encoder's own errors.
    Make("sox -n -r 44100 -c 2 -b 16 album.wav synth 9 sine 441 gain -6");
    // The lengths 100001 and 150000 aren't multiples of the 1152 samples in a frame, so the tracks
    // join without a gap only if the filling at both ends is cut off exactly.
    Make("sox album.wav 1.wav trim 0s 100001s && sox album.wav 2.wav trim 100001s 150000s && "
         "sox album.wav 3.wav trim 250001s");
    std::vector<float> album;
    for (const std::string options : {"-b 192", "-V 2", "-b 224"}) {
        // The samples so far tell which track is next: after the first there are 2 * 100001 =
        // 200002 values.
        const std::string name = std::to_string(album.empty() ? 1 : album.size() == 200002 ? 2 : 3);
        Make("lame " + options + " " + name + ".wav " + name + ".mp3");
        const std::vector<float> track = CheckSoundSource(Open(name + ".mp3"));
        album.insert(album.end(), track.begin(), track.end());
    }
    const std::string bytes = Make("sox album.wav -t f32 -");
    std::vector<float> original(bytes.size() / sizeof(float));
    memcpy(original.data(), bytes.data(), bytes.size());
    ASSERT_EQ(album.size(), original.size());
    EXPECT_LT(SoundDifference(album, original, 0, 2), 0.02); // a frame too many or too few makes 0.03
}

// Streams recorded from the radio begin anywhere.
TEST_F(MP3Source, MayBeCutAnywhere)
{
    Make(kMusic);
    Make("lame -b 128 in.wav a.mp3");
    const std::string bytes = Make("cat a.mp3");
    std::mt19937 random(1);
    for (int i = 0; i < 100; i++) {
        // Starting at 500 or later cuts off the first frame of about 418 bytes, and with it the
        // stated length. Start and size add up to less than the file, so each cut has its full
        // size.
        const size_t start = random() % (bytes.size() / 2) + 500;
        const size_t size = random() % (bytes.size() / 2 - 1000) + 500;
        SCOPED_TRACE(std::to_string(start) + " and " + std::to_string(size));
        Write(m_folder / "cut.mp3", std::string_view(bytes).substr(start, size));
        const LSoundSource source = Open("cut.mp3");
        if (size < 20 * 418)
            continue; // the first frames need data of earlier ones
        ASSERT_EQ(source->GetError(), kSoundHealthy);
        ASSERT_EQ(source->GetSampleRate(), 44100);
        // At 128000 bits a second the size gives the time: 16000 bytes are one second or 44100
        // samples. Five frames are allowed for what is lost at the cuts.
        EXPECT_NEAR(double(source->GetLength()), double(size) * 8 / 128000 * 44100, 5 * 1152);
        const std::vector<float> sound = ReadSound(source, source->GetLength());
        EXPECT_GT(std::ranges::count_if(sound, [](float s) { return std::abs(s) > 0.001; }), sound.size() / 3);
    }
}

TEST_F(MP3Source, IsFoundBehindTagsAndPictures)
{
    Make(kMusic);
    Make("lame -b 128 in.wav plain.mp3");
    const std::string sound = Make("cat plain.mp3");
    const auto tag = [](size_t size, char flags) {
        std::string bytes = std::string("ID3\3\0", 5) + flags;
        // The size is spread over four bytes of 7 bits: 300 becomes 0, 0, 2, 44, since 2 * 128 +
        // 44 = 300.
        for (int shift = 21; shift >= 0; shift -= 7)
            bytes += char(size >> shift & 127);
        std::string picture;
        // The picture is full of valid frame headers, so a search that didn't skip the tag by its
        // size would begin inside it.
        while (picture.size() < size)
            picture += "\xFF\xFB\x90\x64 looks like a frame";
        return bytes + picture.substr(0, size);
    };
    // Two tags stand in a row, so skipping one isn't enough, and the 128 bytes from "TAG" on
    // mustn't count as sound.
    Write(m_folder / "tagged.mp3", tag(5'000'000, 0) + tag(300, 0) + sound + "TAG" + std::string(125, 'x'));
    const std::vector<float> plain = CheckSoundSource(Open("plain.mp3"));
    EXPECT_EQ(CheckSoundSource(Open("tagged.mp3")), plain);
}

TEST_F(MP3Source, IsAsLongAsItsFrames)
{
    struct Case {
        const char* name;
        const char* command;
        bool scan_all;
        int64_t length;
        int64_t tolerance;
    };
    // The long fades make the beginning quieter than the middle, so with a variable bit rate the
    // first frames say little about the whole.
    Make("sox -n -r 44100 -c 2 -b 16 in.wav synth 20 pinknoise gain -8 fade 8 20 8");
    constexpr int64_t kLength = 882000, kFrame = 1152;
    // Files without a header have 1105 samples more: 576 that lame puts in front and the decoder's
    // 529. In the copied half, zeros fill the file to its old size, so the size alone would give
    // twice the length. The guess may be far off at first, hence its wide tolerance.
    for (const Case& c : {
             Case{"constant", "lame -b 128 in.wav a.mp3", false, kLength, 0},
             {"variable", "lame -V 4 in.wav a.mp3", false, kLength, 0},
             {"without a header", "lame -t -b 128 in.wav a.mp3", false, kLength + 1105, kFrame},
             {"variable without a header", "lame -t -V 4 in.wav a.mp3", true, kLength + 1105, kFrame},
             {"guessed", "lame -t -V 4 in.wav a.mp3", false, kLength, 2 * kLength},
             {"something behind it", "lame -b 128 in.wav a.mp3 && head -c 20000 /dev/zero >> a.mp3", false, kLength, 0},
             {"titles behind it", "lame -t -b 128 in.wav a.mp3 && head -c 5000 /dev/zero >> a.mp3", false,
                 kLength + 1105, kFrame},
             {"a picture behind it", "lame -b 128 in.wav a.mp3 && head -c 1000000 /dev/zero >> a.mp3", false, kLength,
                 0},
             {"half of it", "lame -V 4 in.wav b.mp3 && head -c $(($(stat -c %s b.mp3) / 2)) b.mp3 > a.mp3", false,
                 kLength / 2, 30000},
             {"half of it copied",
                 "lame -b 128 in.wav a.mp3 && s=$(stat -c %s a.mp3) && truncate -s $((s / 2)) a.mp3 && truncate -s $s "
                 "a.mp3",
                 false, kLength / 2, 2 * kFrame},
             {"a fiftieth of it", "lame -V 0 in.wav b.mp3 && head -c $(($(stat -c %s b.mp3) / 50)) b.mp3 > a.mp3",
                 false, kLength / 50, 15000},
             {"joined", "lame -V 4 in.wav b.mp3 && cat b.mp3 b.mp3 > a.mp3", false, 2 * kLength, 4 * kFrame},
         }) {
        SCOPED_TRACE(c.name);
        Make(c.command);
        const LSoundSource source = Open("a.mp3", c.scan_all);
        EXPECT_NEAR(double(source->GetLength()), double(c.length), double(c.tolerance));

        // Once read, it is as long as what was in it.
        std::vector<float> block(2 * 8192);
        // The length is asked for again in each round, because it may be corrected while reading.
        while (source->GetPosition() < source->GetLength())
            source->Read(block.data(), 8192);
        // Even a guess has to be within 30000 samples by now, while cases with a narrower
        // tolerance keep it.
        EXPECT_NEAR(double(source->GetLength()), double(c.length), std::min<double>(double(c.tolerance), 30000));
    }
}

TEST_F(MP3Source, EndsWhereAnotherFormatBegins)
{
    Make("sox -n -r 44100 -c 2 -b 16 in.wav synth 4 pinknoise gain -8 && lame -b 128 in.wav a.mp3");
    // The second file differs once in its rate and once in its channels. Only the 4 seconds of the
    // first may count, and the change has to be known without reading the sound.
    for (const std::string options : {"-b 128 --resample 48", "-b 128 -m m"}) {
        SCOPED_TRACE(options);
        Make("lame " + options + " in.wav b.mp3 && cat a.mp3 b.mp3 > both.mp3");
        LMP3FileSource source(m_folder / "both.mp3", false);
        EXPECT_TRUE(source.ChangesFormat());
        EXPECT_NEAR(double(source.GetLength()), 4 * 44100, 2 * 1152);
    }
    EXPECT_FALSE(LMP3FileSource(m_folder / "a.mp3", false).ChangesFormat());
}

TEST_F(MP3Source, TellsWhetherItsBitRateVaries)
{
    Make(kMusic);
    // The cases with -t have no information frame, so there the answer can come only from the
    // frames themselves.
    for (const auto& [options, varies] :
        {std::pair("-b 128", false), {"-V 4", true}, {"-t -b 160", false}, {"-t -V 2", true}}) {
        Make(std::string("lame ") + options + " in.wav a.mp3");
        EXPECT_EQ(LMP3FileSource(m_folder / "a.mp3", true).IsVariableBitRate(), varies) << options;
    }
}

TEST_F(MP3Source, IsRefusedWhenItIsSomethingElse)
{
    Make(kMusic);
    struct Case {
        const char* command;
        int error;
    };
    // The single frame of 417 bytes isn't enough to be taken for MP3, and the text starts with
    // "ID3" like a tag without being one. An empty file is corrupt, while "true" leaves no file at
    // all after the removal, which makes it unreadable.
    for (const Case& c : {
             Case{"ffmpeg -v error -nostdin -i in.wav -f mp2 a.mp3", kSoundCorrupt},
             {"lame --freeformat -b 200 in.wav a.mp3", kSoundCorrupt},
             {"yes ID3 | head -1000 > a.mp3", kSoundCorrupt},
             {"lame -t -b 128 in.wav b.mp3 && head -c 417 b.mp3 > a.mp3", kSoundCorrupt},
             {"touch a.mp3", kSoundCorrupt},
             {"true", kSoundUnreadable},
         }) {
        SCOPED_TRACE(c.command);
        Make(std::string("rm -rf a.mp3; ") + c.command);
        const LSoundSource source = Open("a.mp3");
        EXPECT_EQ(source->GetError(), c.error);
        EXPECT_EQ(source->GetLength(), 0);
        // A refused source can still be read and gives silence.
        EXPECT_THAT(ReadSound(source, 100), testing::Each(0));
    }
}

TEST_F(MP3Source, KeepsItsSoundBesideDamage)
{
    Make(kMusic);
    std::mt19937 random(1);
    for (const std::string options : {"-V 2 -m j", "-b 64 --resample 22.05"}) {
        Make("lame " + options + " in.wav a.mp3");
        const std::string whole = Make("cat a.mp3");
        const std::vector<float> original = ReadSound(Open("a.mp3"), Open("a.mp3")->GetLength());
        for (int i = 0; i < 60; i++) {
            SCOPED_TRACE(options + ", " + std::to_string(i));
            std::string bytes = whole;
            // Replaces 1 to 64 bytes, all behind the first 1000. The beginning stays whole, so
            // opening has to succeed in every round.
            for (int flips = 1 << i % 7; flips > 0; flips--)
                bytes[1000 + random() % (bytes.size() - 1000)] = char(random());
            Write(m_folder / "a.mp3", bytes);
            const LSoundSource source = Open("a.mp3");
            ASSERT_EQ(source->GetError(), kSoundHealthy);
            // Reads as much as the undamaged file had, whatever length the damaged one claims, so
            // that the loud samples can be compared.
            const std::vector<float> sound = ReadSound(source, int64_t(original.size()) / source->GetChannels());
            // Wrong bits can decode to huge values; more than four times full scale isn't
            // accepted.
            EXPECT_LE(*std::ranges::max_element(sound), 4);
            const auto is_loud = [](float sample) { return std::abs(sample) > 0.001; };
            // Damage may cost a quarter of the loud samples at most, so a few bad frames mustn't
            // silence the rest.
            EXPECT_GT(std::ranges::count_if(sound, is_loud), std::ranges::count_if(original, is_loud) * 3 / 4);
            source->Seek(source->GetLength() / 2);
            ReadSound(source, 10000);
        }
    }
}

TEST(FourierTables, HoldOneTurn)
{
    FourierTables tables;
    // The argument is the power of two: 0 makes tables of a single entry, 3 of eight.
    tables.Init(0);
    EXPECT_THAT(tables.reversed, ElementsAre(0));
    EXPECT_THAT(tables.cosine, ElementsAre(1.0));
    EXPECT_THAT(tables.sine, ElementsAre(0.0));
    tables.Init(3);
    // Each index has its three bits in reverse: 1 is 001 and becomes 100 = 4, and 3 is 011 and
    // becomes 110 = 6.
    EXPECT_THAT(tables.reversed, ElementsAre(0, 4, 2, 6, 1, 5, 3, 7));
    tables.Init(12);
    EXPECT_EQ(tables.size, 4096);
    // 1024 of 4096 is a quarter turn. The cosine there may miss 0 by rounding, since pi / 2 isn't
    // exact in a double, but the sine has to be exactly 1.
    EXPECT_THAT(tables.cosine[1024], DoubleNear(0, 1e-15));
    EXPECT_EQ(tables.sine[1024], 1);
}
