/*
 * Builds Shorten files bit by bit and opens them as a user would. ShortenFile collects the stream
 * as a text of zeros and ones, and Bytes packs it; SampleAt gives the sound at a place, so the
 * tests can check what they read after a jump without keeping the samples.
 */
#include "audioformats/open_audio_file.h"
#include "support/temporary_folder.h"

#include <fstream>
#include <gtest/gtest.h>
#include <string>

namespace {

constexpr int kBlocks = 800, kBlockSize = 256;

int SampleAt(int64_t place)
{
    // The results lie from -900 to 900 and jump by hundreds from one place to the next, so reading
    // even one sample off would be noticed.
    return int(place * 7919 % 1801) - 900;
}

// Concerts were passed on so. No program at hand writes it any more.
class ShortenFile {
public:
    // A stranger may put more zeros into the header than anybody reads.
    explicit ShortenFile(int zeros = 0)
    {
        constexpr int kInt16 = 5, kVerbatim = 9, kQuit = 4;
        for (const int value : {kInt16, 1, kBlockSize, 0, 0, 0}) // one channel, no prediction
            AddNumber(value);
        // The data size in this WAVE header is 409,600 bytes, 800 blocks of 256 samples at 2
        // bytes, and has to follow when those constants change.
        std::string header(
            "RIFF\0\0\0\0WAVEfmt \x10\0\0\0\1\0\1\0\x44\xAC\0\0\x88\x58\1\0\2\0\x10\0data\0\x40\6\0", 44);
        header.resize(256);
        Add(kVerbatim, 2);
        Add(int(header.size()), 5);
        for (size_t i = 0; i < header.size(); i++) {
            // The zeros lengthen the row in front of one byte, which lies behind the 44 that mean
            // something.
            m_bits += std::string(i == 50 ? zeros : 0, '0');
            Add(uint8_t(header[i]), 8);
        }
        for (int block = 0; block < kBlocks; block++) {
            constexpr int kPlain = 0, kBits = 9;
            Add(kPlain, 2);
            Add(kBits, 3);
            for (int i = 0; i < kBlockSize; i++) {
                const int sample = SampleAt(block * kBlockSize + i);
                // Signs are folded into the lowest bit: 0, -1, 1, -2 become 0, 1, 2, 3. The
                // largest is 1800, so after 10 low bits at most one zero goes in front.
                Add(sample < 0 ? -2 * sample - 1 : 2 * sample, kBits + 1);
            }
        }
        Add(kQuit, 2);
    }

    std::string Bytes() const
    {
        std::string bytes = "ajkg\2";
        for (size_t i = 0; i < m_bits.size(); i += 8)
            bytes += char(std::stoi((m_bits.substr(i, 8) + "0000000").substr(0, 8), nullptr, 2));
        return bytes + std::string(4, '\0');
    }

private:
    // So many low bits, after a row of zeros and a one that stand for the rest.
    void Add(int value, int low_bits)
    {
        // Add(9, 3) gives 0, 1 and 001: one zero for 9 >> 3, the one that ends the row, and the
        // low three bits.
        m_bits += std::string(value >> low_bits, '0') + '1';
        for (int bit = low_bits - 1; bit >= 0; bit--)
            m_bits += value >> bit & 1 ? '1' : '0';
    }
    void AddNumber(int value)
    {
        // The number of low bits goes first: 256 needs 8, so Add(8, 2) comes before Add(256, 8).
        // Zero needs none.
        int low_bits = 0;
        while (value >> low_bits > 1)
            low_bits++;
        Add(low_bits, 2);
        Add(value, low_bits);
    }

    std::string m_bits;
};

} // namespace

TEST(Shorten, IsReadFromAnyPlace)
{
    const TemporaryFolder folder;
    std::ofstream(folder / "song.shn") << ShortenFile().Bytes();
    LNullTaskProgress progress;
    LSoundSource source;
    ASSERT_EQ(LOpenAudioFileSource(source, folder / "song.shn", progress), LTaskResult::Done);
    EXPECT_EQ(source->GetLength(), kBlocks * kBlockSize);
    EXPECT_EQ(source->GetMissing(), 0);
    // One jump forward and one back; 600 samples also cross borders between blocks of 256.
    for (const int64_t place : {0, 40'000, 1'000}) {
        float samples[600];
        source->Seek(place);
        source->Read(samples, std::size(samples));
        for (int i = 0; i < int(std::size(samples)); i++)
            ASSERT_NEAR(samples[i], SampleAt(place + i) / 32768., 1e-4) << place + i;
    }
}

// FFmpeg notices only some damages, and some of them not before the file has ended.
TEST(Shorten, TellsThatItsEndIsDamaged)
{
    const TemporaryFolder folder;
    const std::string whole = ShortenFile().Bytes();
    for (int distance = 100; distance < 16'000; distance += 50) {
        std::string damaged = whole.substr(0, whole.size() / 2);
        // Half the file is cut off, and 40 bytes are spoilt at changing distances before the new
        // end. Opening still succeeds, but well over a third of the whole must be reported
        // missing.
        damaged.replace(damaged.size() - distance, 40, 40, '\1');
        std::ofstream(folder / "song.shn") << damaged;
        LNullTaskProgress progress;
        LSoundSource source;
        ASSERT_EQ(LOpenAudioFileSource(source, folder / "song.shn", progress), LTaskResult::Done);
        EXPECT_GT(source->GetMissing(), kBlocks * kBlockSize / 3) << distance;
    }
}

TEST(Shorten, IsNotReadBehindItsHeader)
{
    const TemporaryFolder folder;
    // 33,000 zero bits take 4,125 bytes that belong to a single number of the header.
    std::ofstream(folder / "song.shn") << ShortenFile(33'000).Bytes();
    LNullTaskProgress progress;
    LSoundSource source;
    ASSERT_EQ(LOpenAudioFileSource(source, folder / "song.shn", progress), LTaskResult::Done);
    EXPECT_EQ(source->GetMissing(), 0);
}
