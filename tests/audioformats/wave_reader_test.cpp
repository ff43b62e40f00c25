/*
 * Checks how WAVE files are read: plain ones against sox, and hand-built ones for odd chunks,
 * sizes beyond 32 bits, refusals, cut files and files still being written. Most tests put bytes at
 * the fixture's one path and open a source on them. Whether a source is pending depends on the age
 * of the file and on locks, so tests call MakeOld after the last write when they want a finished
 * file. The very large files are mostly holes and need hardly any room.
 */
#include "audioformats/wave_reader.h"

#include "foundation/files/file.h"
#include "sound/wait_for_frames.h"
#include "support/command.h"
#include "support/memory_sound.h"
#include "support/temporary_folder.h"
#include "wave_bytes.h"

#include <atomic>
#include <filesystem>
#include <gmock/gmock.h>
#include <sys/file.h>
#include <sys/stat.h>
#include <thread>
#include <unistd.h>

using testing::Each;
using testing::ElementsAre;

namespace {

class WaveReader : public testing::Test {
protected:
    // Replaces whatever the path held and closes the file before the reader sees it. The file has
    // then just changed, which matters to IsPending.
    LSoundSource Open(const std::string& bytes)
    {
        LFile file;
        EXPECT_TRUE(file.Open(m_path, O_WRONLY | O_CREAT | O_TRUNC) && file.WriteString(bytes) && file.Close());
        return LOpenWaveFile(m_path);
    }

    // As if nobody had touched the file for a while.
    void MakeOld() { OutputOf("touch -d '1 minute ago' " + m_path); }

    const TemporaryFolder m_folder;
    const std::string m_path = m_folder / "sound.wav";
};

// As 16-bit samples these are 32767, -32767 and 0, which the reader turns into exactly 1, -1 and
// 0.
const std::string kThreeFrames = Chunk("data", Number(0x7FFF, 2) + Number(0x8001, 2) + Number(0, 2));

} // namespace

TEST_F(WaveReader, HearsWhatSoxHears)
{
    constexpr double k8 = 128. / 127, k16 = 32768. / 32767, kG711 = 32768. / 32256; // where the largest number is 1
    struct Case {
        const char* options;
        int channels;
        double scale;
    };
    for (const Case& c : {Case{"-b 8", 1, k8}, {"-b 16", 1, k16}, {"-b 16", 2, k16}, {"-b 16", 3, k16}, {"-b 24", 2, 1},
             {"-b 24", 6, 1}, {"-b 32", 8, 1}, {"-e float -b 32", 2, 1}, {"-e float -b 64", 5, 1},
             {"-e a-law", 2, kG711}, {"-e mu-law", 1, kG711}}) {
        const std::string format = " -c " + std::to_string(c.channels) + " " + c.options + " ";
        // 0.4 seconds at 32000 Hz are the 12800 frames expected below. -D keeps sox from adding
        // dither.
        OutputOf("sox -D -r 32000 -n" + format + m_path + " synth 0.4 whitenoise vol 0.9");
        const std::string wanted = OutputOf("sox " + m_path + " -t f32 -");

        const LSoundSource source = LOpenWaveFile(m_path);
        ASSERT_EQ(source->GetError(), kSoundHealthy) << format;
        EXPECT_EQ(source->GetSampleRate(), 32000);
        ASSERT_EQ(source->GetChannels(), c.channels);
        ASSERT_EQ(source->GetLength(), 12800) << format;
        EXPECT_FALSE(source->IsPending());
        // Sox divides 16-bit samples by 32768 and the reader by 32767; the scale makes up for
        // that, so what remains is only rounding.
        EXPECT_LT(LargestDifference(ReadFrames(source, 12800), wanted, c.scale), 3e-7) << format;
    }
}

TEST_F(WaveReader, FindsItsWayThroughChunks)
{
    const std::string format = Format(1, 1, 44100, 16);
    // Nine bytes, so a padding byte follows that the reader has to skip to find the next chunk.
    const std::string odd = Chunk("LIST", "odd size!");
    // The tag 0xFFFE says that the real one stands further on, in the first of the last 16 bytes:
    // here 3, for float. The 22 counts the bytes after it: 2 for the valid bits, 4 for the
    // speakers and those 16. Zero bytes are added by count, as a literal would end at them.
    const std::string float_inside = Chunk(
        "fmt ", Number(0xFFFE, 2) + Number(1, 2) + Number(44100, 4) + Number(176400, 4) + Number(4, 2) + Number(32, 2) +
                    Number(22, 2) + Number(32, 2) + Number(4, 4) + Number(3, 4) + Number(0x00100000, 4) + "\x80" +
                    std::string(2, '\0') + "\xAA" + std::string(1, '\0') + "\x38\x9B\x71");
    // The bytes of the float 1.0, lowest first. The length is given because the string starts with
    // zeros.
    const std::string one = Chunk("data", std::string("\0\0\x80\x3F", 4));
    // The second file has a whole chunk even before RIFF.
    for (const std::string& wave : {Wave(odd + format + odd + kThreeFrames + odd), odd + Wave(format + kThreeFrames)}) {
        const LSoundSource source = Open(wave);
        EXPECT_EQ(source->GetLength(), 3);
        // Two frames more than there are: reading past the end gives silence.
        EXPECT_THAT(ReadFrames(source, 5), ElementsAre(1, -1, 0, 0, 0));
    }
    EXPECT_THAT(ReadFrames(Open(Wave(float_inside + one)), 1), ElementsAre(1));
    // 12 bits stand in 16, and 24 in 32 where the size of the frames says so.
    EXPECT_EQ(Open(Wave(Format(1, 1, 44100, 12) + kThreeFrames))->GetLength(), 3);
    // The frame size of 4 puts the sample into 32 bits, counted from the top: 0x40000000 / 2^31 =
    // 0.5.
    EXPECT_THAT(ReadFrames(Open(Wave(Format(1, 1, 44100, 24, 4) + Chunk("data", Number(0x40000000, 4)))), 1),
        ElementsAre(0.5f));
}

TEST_F(WaveReader, TellsWhyItCannotRead)
{
    // The format has to come before the data, and both must be there. Float with 16 bits is a
    // known tag in a size that can't be read, so it counts as a missing codec and not as corrupt.
    const std::pair<std::string, int> cases[] = {
        {"", kSoundCorrupt},
        {"Dear diary", kSoundCorrupt},
        {Wave(kThreeFrames + Format(1, 1, 44100, 16)), kSoundCorrupt},
        {Wave(Format(1, 1, 44100, 16)), kSoundCorrupt},
        {Wave(Format(1, 0, 44100, 16) + kThreeFrames), kSoundCorrupt},
        {Wave(Format(1, 256, 44100, 16) + kThreeFrames), kSoundCorrupt},
        {Wave(Format(1, 1, 196001, 16) + kThreeFrames), kSoundCorrupt},
        {Wave(Format(2, 1, 44100, 4) + kThreeFrames), kSoundNoCodec},
        {Wave(Format(3, 1, 44100, 16) + kThreeFrames), kSoundNoCodec},
        {Wave(Format(0x22, 1, 8000, 1) + kThreeFrames), kSoundBadCompression},
    };
    for (const auto& [bytes, error] : cases) {
        const LSoundSource source = Open(bytes);
        EXPECT_EQ(source->GetError(), error) << bytes;
        // A source that failed can still be read and gives silence, so callers get no stray
        // samples.
        EXPECT_THAT(ReadFrames(source, 10), Each(0));
    }
    EXPECT_EQ(LOpenWaveFile(m_folder / "missing.wav")->GetError(), kSoundUnreadable);
    const std::string pipe = m_folder / "pipe.wav";
    // Opening a pipe to read normally waits for a writer, so a reader that did so would hang here.
    mkfifo(pipe.c_str(), 0600); // nobody will ever write into it
    EXPECT_EQ(LOpenWaveFile(pipe)->GetError(), kSoundCorrupt);
}

TEST_F(WaveReader, NamesFormats)
{
    for (const auto& [tag, name] : {std::pair(1, "Microsoft PCM Format"), {2, "Microsoft ADPCM Format"},
             {0xF1AC, "Free Lossless Audio Codec FLAC"}, {0x5555, "Microsoft Unknown Wave Format"}}) {
        // Open only serves to write the file; its source is dropped. The name comes from the tag,
        // even for formats that can't be played.
        Open(Wave(Format(tag, 1, 44100, 16)));
        EXPECT_EQ(LWaveFormatName(m_path), name);
    }
    EXPECT_EQ(LWaveFormatName("/nowhere"), "Microsoft Unknown Wave Format");
}

TEST_F(WaveReader, GoesOnInFurtherChunksAboveFourGigabytes)
{
    // Frames of 32 bytes don't end where the first chunk does.
    constexpr int64_t kFirst = 0xFFFFFFD8, kBefore = kFirst / 32;
    // Eight channels of 4 bytes make frames of 32. The first chunk holds 134217726 of them and 24
    // bytes of the next.
    const std::string format = Format(1, 8, 44100, 32);
    const std::string start = "RIFF" + Number(kFirst + 36, 4) + "WAVE" + format + "data" + Number(kFirst, 4);
    LFile file;
    ASSERT_TRUE(file.Open(m_path, O_WRONLY | O_CREAT) && file.WriteString(start));
    // Skips over the frames before the border without writing them; they read as zeros.
    ASSERT_TRUE(file.Seek(start.size() + kBefore * 32));
    std::string frames;
    for (int sample = 0; sample < 24; sample++)
        frames += Number(uint64_t(sample) << 24, 4);
    // 24 bytes, or six samples. The header of the second chunk therefore stands in the middle of a
    // frame, between its sixth and seventh sample, and the other 72 of the 96 bytes follow it.
    const size_t fits = kFirst - kBefore * 32;
    ASSERT_TRUE(file.WriteString(frames.substr(0, fits) + "data" + Number(frames.size() - fits, 4)));
    ASSERT_TRUE(file.WriteString(frames.substr(fits)) && file.Close());

    const LSoundSource source = LOpenWaveFile(m_path);
    EXPECT_EQ(source->GetLength(), kBefore + 3);
    EXPECT_FALSE(source->IsPending());
    // The first round reads one silent frame and the three written ones. The second starts a frame
    // after the border, so samples 0 to 7 are not in it and the condition below keeps the index
    // from going negative.
    for (int64_t seek : {kBefore - 1, kBefore + 1}) { // reads over the border, and behind it
        source->Seek(seek);
        const std::vector<float> samples = ReadFrames(source, kBefore + 3 - seek);
        for (int sample = 0; sample < 24; sample++)
            if (seek < kBefore || sample >= 8)
                ASSERT_FLOAT_EQ(samples[(kBefore - seek) * 8 + sample], sample / 128.f) << seek;
    }
}

// Programs that go on all the same leave the rest of the size that 32 bits hold.
TEST_F(WaveReader, GoesOnWhereTheSizeHasWrapped)
{
    constexpr int64_t kMore = int64_t(1) << 32;
    // The data has 2^32 + 2000 bytes, whose lower 32 bits are 2000. Only a header that tells just
    // that is taken to have wrapped; one that tells 4000 is believed and gives 2000 frames.
    for (const int64_t told : {2000, 4000}) {
        Open("RIFF" + Number(told + 36, 4) + "WAVE" + Format(1, 1, 44100, 16) + "data" + Number(told, 4));
        ASSERT_EQ(truncate(m_path.c_str(), 44 + kMore + 2000), 0); // takes no room on the disk
        // Has to come after truncate, which makes the file new again.
        MakeOld();
        const LSoundSource source = LOpenWaveFile(m_path);
        EXPECT_EQ(source->GetLength(), told == 2000 ? (kMore + 2000) / 2 : told / 2);
        EXPECT_FALSE(source->IsPending());
    }
}

TEST_F(WaveReader, TakesWhatIsThereWhenTheSizeIsUnknown)
{
    OutputOf("sox -D -n -r 44100 -c 2 -b 16 " + m_path + " synth 0.5 sine 440");
    const std::string piped = m_folder / "piped.wav";
    // Writing into a pipe, neither program can go back to fill in the size at the end, so the
    // header is left without the true one.
    for (const char* writer : {"ffmpeg -v error -i %s -bitexact -f wav - | cat > ", "sox -V1 %s -t wav - | cat > "}) {
        std::string line = writer;
        line.replace(line.find("%s"), 2, m_path);
        OutputOf(line + piped + "; touch -d '1 minute ago' " + piped);
        const LSoundSource source = LOpenWaveFile(piped);
        EXPECT_EQ(source->GetLength(), 22050) << writer;
        EXPECT_FALSE(source->IsPending()) << writer;
        EXPECT_EQ(ReadFrames(source, 22050), ReadFrames(LOpenWaveFile(m_path), 22050));
    }

    // The 3000000000 bytes of data are more than a signed 32-bit number holds, and still must
    // count as 750000000 frames of 4 bytes.
    constexpr int64_t kSize = 3'000'000'044;
    OutputOf("sox -V1 -n -r 44100 -c 2 -b 16 -t wav - synth 1 sine 300 | cat > " + piped);
    std::filesystem::resize_file(piped, kSize);
    EXPECT_EQ(LOpenWaveFile(piped)->GetLength(), (kSize - 44) / 4);
}

// As an interrupted download leaves it: the header promises more than there is.
TEST_F(WaveReader, EndsWhereTheFileHasBeenCut)
{
    // States 2000 bytes, or 1000 frames, of which 500 or none follow.
    const std::string header = "RIFF" + Number(2036, 4) + "WAVE" + Format(1, 1, 44100, 16) + "data" + Number(2000, 4);
    for (const int frames : {500, 0}) {
        const LSoundSource copied = Open(header + std::string(frames * 2, 'x'));
        EXPECT_EQ(copied->GetLength(), frames);
        EXPECT_TRUE(copied->IsPending()); // more may come
        MakeOld();
        const LSoundSource source = LOpenWaveFile(m_path);
        EXPECT_EQ(source->GetLength(), frames);
        EXPECT_FALSE(source->IsPending());
        // Two 'x' make a positive sample, so silence put in for missing data would show.
        EXPECT_THAT(ReadFrames(source, frames), Each(testing::Gt(0)));
        EXPECT_EQ(source->GetError(), kSoundHealthy);
    }
}

TEST_F(WaveReader, TellsWhenTheFileLosesItsEnd)
{
    const std::string samples(200'000, 'x');
    // The size is right, too large, or unknown; the loss has to be noticed in each case.
    for (const uint32_t stated : {200'000u, 300'000u, 0xFFFFFFFFu}) {
        Open("RIFF" + Number(stated, 4) + "WAVE" + Format(1, 1, 44100, 16) + "data" + Number(stated, 4) + samples);
        MakeOld();
        const LSoundSource source = LOpenWaveFile(m_path);
        EXPECT_EQ(source->GetLength(), 100'000);
        ReadFrames(source, 1000);
        EXPECT_EQ(source->GetError(), kSoundHealthy);
        // Leaves (50000 - 44) / 2 = 24978 frames, so the next read runs into the missing part. The
        // length stays as it was and the error tells of the loss, so that it isn't taken for the
        // normal end.
        ASSERT_EQ(truncate(m_path.c_str(), 50'000), 0);
        MakeOld();
        EXPECT_EQ(source->GetLength(), 100'000);
        ReadFrames(source, 99'000);
        EXPECT_EQ(source->GetError(), kSoundUnreadable) << stated;
    }
}

TEST_F(WaveReader, WaitsForAFileThatGrows)
{
    const std::string header = "RIFF" + Number(0xFFFFFFFF, 4) + "WAVE" + Format(1, 1, 44100, 16) + "data";
    ASSERT_TRUE(LReplaceFile(m_path, header + Number(0xFFFFFFD9, 4)));
    LFile writer;
    // The lock is held on the writer's own descriptor until it is closed.
    ASSERT_TRUE(writer.Open(m_path, O_RDWR) && flock(writer.Descriptor(), LOCK_SH) == 0);
    writer.Seek(0, SEEK_END);
    // With the file old, only the lock can be the reason why the source is pending.
    MakeOld();

    const LSoundSource source = LOpenWaveFile(m_path);
    EXPECT_EQ(source->GetLength(), 0);
    EXPECT_TRUE(source->IsPending()); // somebody holds a lock
    std::thread recorder([&] {
        // Each block has its own value, so that a lost or repeated piece shows in the comparison
        // below.
        for (int block = 1; block <= 5; block++) {
            std::string samples;
            for (int i = 0; i < 1000; i++)
                samples += Number(block, 2);
            writer.WriteString(samples);
            usleep(100'000);
        }
        // Header ends just before the size, so this puts the true one, 5000 frames of 2 bytes,
        // over the placeholder. It is written before Close gives up the lock, so nobody finds the
        // file free with the old size.
        writer.Seek(header.size());
        writer.WriteString(Number(10000, 4));
        writer.Close();
    });
    LNullTaskProgress progress;
    std::vector<float> all;
    // Runs until no more frames come. It asks for 8192, more than will ever be there, so the end
    // has to be noticed from the file.
    while (const int64_t frames = LWaitForFrames(progress, source, 8192)) {
        const std::vector<float> some = ReadFrames(source, frames);
        all.insert(all.end(), some.begin(), some.end());
    }
    // The thread uses writer and header by reference and must be done before they go.
    recorder.join();
    ASSERT_EQ(all.size(), 5000u);
    // Frames 0 to 999 hold 1 / 32767, frame 1000 begins with 2 / 32767, and so on up to 5.
    for (int i = 0; i < 5000; i++)
        ASSERT_EQ(all[i], (i / 1000 + 1) / 32767.f) << i;
    EXPECT_FALSE(source->IsPending());
}

TEST_F(WaveReader, AFileThatHasJustChangedMayStillGrow)
{
    const std::string header = "RIFF" + Number(0xFFFFFFFF, 4) + "WAVE" + Format(1, 1, 44100, 16) + "data";
    const LSoundSource source = Open(header + Number(0xFFFFFFFF, 4) + "1234");
    EXPECT_TRUE(source->IsPending());
    // The same source changes its answer, so the age is looked up at each call and not only on
    // opening.
    MakeOld();
    EXPECT_FALSE(source->IsPending());
    EXPECT_EQ(source->GetLength(), 2);
}

TEST_F(WaveReader, SurvivesDamage)
{
    const std::string good =
        Wave(Chunk("LIST", "INFO") + Format(1, 2, 44100, 24) + Chunk("data", std::string(60, '\x55')) + kThreeFrames);
    const auto read_all = [&](const std::string& bytes) {
        const LSoundSource source = Open(bytes);
        // Starts before the sound. The two reads take 60 frames, and a healthy source must then
        // stand at -3 + 60 = 57, however short the damage has made it.
        source->Seek(-3);
        for (int frames : {10, 50}) {
            const std::vector<float> samples = ReadFrames(source, frames);
            ASSERT_TRUE(std::ranges::all_of(samples, [](float sample) { return std::isfinite(sample); }));
        }
        if (source->GetError() == kSoundHealthy)
            ASSERT_EQ(source->GetPosition(), 57);
    };
    for (size_t size = 0; size < good.size(); size++)
        read_all(good.substr(0, size));
    for (size_t place = 0; place < good.size(); place++) {
        // Flips the lowest bit, the highest bit, or all eight, for slightly wrong, huge and
        // inverted numbers in every header field.
        for (int change : {0x01, 0x80, 0xFF}) {
            std::string bad = good;
            bad[place] = char(bad[place] ^ change);
            read_all(bad);
        }
    }
}
