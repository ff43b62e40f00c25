/*
 * Judges the WAV writer by the files it leaves, using sox, ffprobe, the program's own wave reader
 * and plain byte comparison. The usual way is to create a writer for a path, write float frames,
 * call Finish and only then look at the path. Samples are expected to start at byte 46, so offsets
 * and file sizes count from there. The last test covers the other endings, where Finish is not
 * called or fails and the path must keep its old content.
 */
#include "audioformats/wave_writer.h"

#include "audioformats/wave_reader.h"
#include "foundation/files/file.h"
#include "support/command.h"
#include "support/memory_sound.h"
#include "support/small_volume.h"
#include "support/temporary_folder.h"
#include "wave_bytes.h"

#include <cerrno>
#include <filesystem>
#include <gmock/gmock.h>

namespace {

// Every number that so many bits can hold, or a lot of them.
std::string ManyNumbers(int bits)
{
    const int64_t count = int64_t(1) << bits;
    std::string bytes;
    // Up to 16 bits the step is 1 and no number is left out. At 24 bits it is 16777216 / 65536 - 1
    // = 255, which gives 65794 numbers from 0 to 16777215, both ends included. The lowest byte
    // changes each time; a step of 256 would leave it at 0.
    for (int64_t number = 0; number < count; number += std::max<int64_t>(count / 65536 - 1, 1))
        bytes += Number(number, bits / 8);
    return bytes;
}

std::string Content(const std::string& path)
{
    std::string content;
    LReadFileBytes(path, content);
    return content;
}

} // namespace

TEST(WaveWriter, OthersReadWhatItWrites)
{
    const TemporaryFolder folder;
    const std::string path = folder / "tone.wav";
    struct Case {
        int bits;
        uint8_t channels;
        const char* codec;
    };
    // Depths between whole bytes are stored in the next larger size, 12 bits as 16 and 20 as 24.
    // In the first case 20001 frames make an odd number of bytes, and soxi must still count 20001.
    for (const auto& [bits, channels, codec] :
        {Case{8, 1, "pcm_u8"}, {12, 2, "pcm_s16le"}, {20, 6, "pcm_s24le"}, {32, 8, "pcm_s32le"}}) {
        const LPtr<LSoundWriter> writer = LCreateWavWriter(path, 48000, channels, bits);
        const std::vector<float> samples = ReadFrames(MakeSound(48000, channels, 20001, Tone(1000, 48000)), 20001);
        writer->Write(samples.data(), 20001);
        EXPECT_EQ(writer->GetFramesWritten(), 20001);
        ASSERT_TRUE(writer->Finish());
        const std::string count = std::to_string(channels);
        EXPECT_EQ(OutputOf("soxi -r " + path + "; soxi -c " + path + "; soxi -s " + path + " 2>&1"),
            "48000\n" + count + "\n20001\n");
        // Warnings become part of the compared text, so a file that ffprobe reads but complains
        // about fails as well.
        EXPECT_EQ(OutputOf("ffprobe -v warning -of csv=p=0 -show_entries stream=codec_name,channels " + path + " 2>&1"),
            codec + ("," + count) + "\n");
        const std::string heard = OutputOf("sox " + path + " -t f32 -");
        // One step is 1/128 = 0.0078 at 8 bits and 1/32768 = 0.00003 at 16. Samples rounded to 12
        // bits could be off by 1/4096 = 0.00024 and would fail, so the 16 bits have to be used in
        // full.
        EXPECT_LT(LargestDifference(samples, heard, 1), bits == 8 ? 0.016 : 4e-5) << bits;
    }
}

TEST(WaveWriter, GivesBackWhatWasReadToTheBit)
{
    const TemporaryFolder folder;
    for (int bits : {8, 16, 24}) {
        const std::string data = ManyNumbers(bits);
        ASSERT_TRUE(LReplaceFile(folder / "in.wav", Wave(Format(1, 1, 44100, bits) + Chunk("data", data))));
        const LSoundSource source = LOpenWaveFile(folder / "in.wav");
        const int64_t length = source->GetLength();
        const LPtr<LSoundWriter> writer = LCreateWavWriter(folder / "out.wav", 44100, 1, bits);
        // A float has 24 significant bits, so numbers of up to 24 bits can pass through it
        // unchanged, while 32-bit ones could not.
        writer->Write(ReadFrames(source, length).data(), length);
        ASSERT_TRUE(writer->Finish());
        EXPECT_TRUE(Content(folder / "out.wav").substr(46, data.size()) == data) << bits;
    }
}

TEST(WaveWriter, LimitsWhatIsTooLoudAndFillsUpToEvenSizes)
{
    const TemporaryFolder folder;
    const std::string path = folder / "loud.wav";
    const float samples[] = {2, -2, 1};
    // The highest number lies one step below 1, so 1 is limited just like 2. Three samples take 3,
    // 9 and 12 bytes; the odd sizes get a zero at the end. The lengths are given because the
    // strings contain zero bytes.
    for (const auto& [bits, data] :
        {std::pair(8, std::string("\xFF\0\xFF\0", 4)), {24, std::string("\xFF\xFF\x7F\0\0\x80\xFF\xFF\x7F\0", 10)},
            {32, std::string("\xFF\xFF\xFF\x7F\0\0\0\x80\xFF\xFF\xFF\x7F", 12)}}) {
        const LPtr<LSoundWriter> writer = LCreateWavWriter(path, 44100, 1, bits);
        writer->Write(samples, 3);
        ASSERT_TRUE(writer->Finish());
        EXPECT_EQ(Content(path).substr(46), data) << bits;
        EXPECT_EQ(Content(path).substr(4, 4), Number(38 + 3 * bits / 8, 4));
    }
}

TEST(WaveWriter, CanBeCutBack)
{
    const TemporaryFolder folder;
    const std::string path = folder / "short.wav";
    const LPtr<LSoundWriter> writer = LCreateWavWriter(path, 44100, 1, 16);
    const std::vector<float> samples = {0.1f, 0.2f, 0.3f, 0.4f};
    writer->Write(samples.data(), 4);
    // Only 4 frames are there, so cutting to 5 must change nothing. Cutting to 2 makes the next
    // frame the third: 0.1, 0.2, 0.1, or 6 bytes.
    writer->Truncate(5);
    writer->Truncate(2);
    writer->Write(samples.data(), 1);
    ASSERT_TRUE(writer->Finish());
    EXPECT_EQ(std::filesystem::file_size(path), 46u + 6);
    EXPECT_THAT(ReadFrames(LOpenWaveFile(path), 3), testing::Pointwise(testing::FloatNear(1e-4f), {0.1f, 0.2f, 0.1f}));
}

TEST(WaveWriter, KeepsTheOldFileUntilAllIsWell)
{
    const std::vector<float> samples(200'000);
    {
        const TemporaryFolder folder;
        ASSERT_TRUE(LReplaceFile(folder / "song.wav", "old"));
        LPtr<LSoundWriter> given_up = LCreateWavWriter(folder / "song.wav", 44100, 1, 16);
        given_up->Write(samples.data(), 1000);
        // Dropping the writer without Finish means giving up.
        given_up = nullptr;
        EXPECT_EQ(Content(folder / "song.wav"), "old");

        const LPtr<LSoundWriter> nowhere = LCreateWavWriter(folder / "missing/song.wav", 44100, 1, 16);
        EXPECT_EQ(nowhere->GetError(), ENOENT);
        nowhere->Write(samples.data(), 1000);
        EXPECT_FALSE(nowhere->Finish());
        EXPECT_NE(LCreateWavWriter("/dev/null", 44100, 1, 16)->GetError(), 0);
    }
    OnSmallVolume(200'000, [&](const std::string& full) {
        ASSERT_TRUE(LReplaceFile(full + "/song.wav", "old"));
        LPtr<LSoundWriter> writer = LCreateWavWriter(full + "/song.wav", 44100, 1, 16);
        writer->Write(samples.data(), samples.size());
        // The samples need 400000 bytes, twice the room, and the error must be known before
        // Finish.
        EXPECT_EQ(writer->GetError(), ENOSPC);
        EXPECT_FALSE(writer->Finish());
        writer = nullptr;
        // The listing includes hidden names, so a partly written file left beside the old one
        // would show up. The writer has to be gone by then.
        EXPECT_EQ(OutputOf("ls -A " + full + "; cat " + full + "/song.wav"), "song.wav\nold");
    });
}
