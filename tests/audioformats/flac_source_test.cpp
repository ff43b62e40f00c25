/*
 * Checks the FLAC decoder against the samples that went into the encoder, against the reference
 * decoder on damaged files, and against frames put together bit by bit. Most tests leave their
 * bytes in a.flac in a temporary folder, and the fixture's Open and Decoded both read that name,
 * so they see what was written last. Bits gathers bits and checksums, from which Frame and Start
 * make frames and the header before them. As the format is lossless, samples are compared for
 * equality, not closeness.
 */
#include "audioformats/flac_source.h"

#include "audioformats/wave_bytes.h"
#include "audioformats/wave_reader.h"
#include "support/command.h"
#include "support/share.h"
#include "support/sound_checks.h"
#include "support/temporary_folder.h"

#include <fstream>
#include <gmock/gmock.h>
#include <random>

namespace {

class FlacSource : public testing::Test {
protected:
    std::string Make(const std::string& command)
    {
        return OutputOf("flac() { command flac -s -f \"$@\"; }; cd " + m_folder.Path() + " && " + command);
    }

    void Write(std::string_view name, std::string_view bytes)
    {
        std::ofstream(m_folder / name, std::ios::binary) << bytes;
    }

    // Samples of so many bits as a program for sound cards keeps them: in the upper bits of whole bytes.
    void MakeWave(int bits, int channels)
    {
        // 12 bits take 2 bytes and 20 take 3. The noise is made in whole bytes, and the bits
        // beyond the wanted ones are cleared afterwards.
        const int bytes = (bits + 7) / 8;
        const std::string samples =
            Make("sox -n -r 48000 -c " + std::to_string(channels) + " -e signed -b " + std::to_string(bytes * 8) +
                 " -t raw - synth 1.1 pinknoise synth 1.1 sine mix "
                 "300-3000 gain -1");
        std::string kept = samples;
        const int unused = bytes * 8 - bits;
        // The lowest byte of a sample comes first, so this step meets just that one. For 12 bits
        // the mask -(1 << 4) clears its lower half; for 8, 16, 24 and 32 it is -1 and changes
        // nothing.
        for (size_t i = 0; i < kept.size(); i += bytes)
            kept[i] = char(kept[i] & -(1 << unused));
        // Wave files keep samples of 8 bits unsigned, with silence at 0x80, unlike wider ones.
        if (bytes == 1)
            for (char& sample : kept)
                sample = char(sample ^ 0x80);
        // Marks the samples as PCM in the extensible format 0xFFFE, which can tell the 12 bits in
        // use from the 16 stored. Its extension has 22 bytes: 2 for those bits, 4 for the speakers
        // and 16 for this id. Six channels give the speakers 0x3F.
        const std::string guid("\1\0\0\0\0\0\x10\0\x80\0\0\xAA\0\x38\x9B\x71", 16);
        std::string format = Format(0xFFFE, channels, 48000, bytes * 8).substr(8);
        format += Number(22, 2) + Number(bits, 2) + Number((1 << channels) - 1, 4) + guid;
        Write("in.wav", Wave(Chunk("fmt ", format) + Chunk("data", kept)));
    }

    std::vector<float> Decoded() // by the reference decoder, which goes on behind damage
    {
        // The decoder fails when it meets damage, but the sound it wrote is still wanted, hence
        // "|| true".
        Make("flac -d -F a.flac -o out.wav 2>/dev/null || true");
        const LSoundSource source = LOpenWaveFile(m_folder / "out.wav");
        return ReadSound(source, source->GetLength());
    }

    LSoundSource Open() { return LOpenFlacSource(m_folder / "a.flac"); }

    TemporaryFolder m_folder;
};

// Frames that no encoder writes, from their bits.
class Bits {
public:
    // Appends the lowest count bits of the value, highest first: Add(4, 8) gives 1, 0, 0, 0.
    Bits& Add(int count, uint32_t value)
    {
        while (count-- > 0)
            m_bits.push_back(value >> count & 1);
        return *this;
    }

    // Fills up to a whole byte, then appends a CRC over all bits so far. In a frame, the 16 bits
    // at the end thus cover the header and its own 8 bits too, as FLAC demands. With size 8 and
    // polynomial 0x07, a first bit of 1 makes the sum 0x07, and a 0 after it 0x0E.
    Bits& AddChecksum(int size, int polynomial)
    {
        m_bits.resize((m_bits.size() + 7) / 8 * 8);
        int sum = 0;
        for (const bool bit : m_bits)
            sum = (sum << 1 ^ ((sum >> (size - 1) & 1) != int(bit) ? polynomial : 0)) & ((1 << size) - 1);
        return Add(size, uint32_t(sum));
    }

    // Needs whole bytes, since the string has no room for odd bits. AddChecksum sees to that in
    // frames, and the fields in Start add up to 176 bits.
    std::string Bytes() const
    {
        std::string bytes(m_bits.size() / 8, '\0');
        for (size_t i = 0; i < m_bits.size(); i++)
            bytes[i / 8] |= char(m_bits[i] << (7 - i % 8));
        return bytes;
    }

private:
    std::vector<bool> m_bits;
};

std::string Frame(int number, int size, int mode, const std::function<void(Bits&)>& subframes)
{
    Bits bits;
    // Size code 1 stands for 192 samples, and 7 says that the size less one follows the number in
    // 16 bits, so that even 65536 fits. The number takes a single byte, which must stay below 128,
    // as larger ones are written in several.
    bits.Add(16, 0xFFF8).Add(4, size == 192 ? 1 : 7).Add(4, 0).Add(4, mode).Add(4, 8).Add(8, number);
    if (size != 192)
        bits.Add(16, size - 1);
    bits.AddChecksum(8, 0x07);
    subframes(bits);
    return bits.AddChecksum(16, 0x8005).Bytes();
}

// What stands before the frames of a file in stereo.
std::string Start(int smallest_block, int largest_block, int length)
{
    Bits info;
    // 0x80 marks the last block of metadata. Its 34 bytes are the 18 that follow here and 16 zeros
    // where the MD5 sum belongs. Channels and bits are stored less one, and a length of 0 means
    // unknown.
    info.Add(8, 0x80).Add(24, 34).Add(16, smallest_block).Add(16, largest_block).Add(24, 0).Add(24, 0);
    info.Add(20, 44100).Add(3, 1).Add(5, 15).Add(4, 0).Add(32, length);
    return "fLaC" + info.Bytes() + std::string(16, '\0');
}

} // namespace

TEST_F(FlacSource, HasTheSamplesThatWereEncoded)
{
    struct Case {
        int bits;
        int channels;
        const char* options;
    };
    // Besides the presets, these reach limits of the format: predictors of 32 samples, parts up to
    // order 15, and with -b 16 -l 16 a predictor as long as its block.
    for (const Case& c : {Case{16, 2, "-0"}, {16, 2, "-1"}, {16, 2, "-2"}, {16, 2, "-3"}, {16, 2, "-4"}, {16, 2, "-5"},
             {16, 2, "-6"}, {16, 2, "-7"}, {16, 2, "-8"}, {16, 1, "--lax -l 32 -r 15"}, {16, 2, "-b 16 -l 16 --lax"},
             {16, 3, ""}, {16, 4, ""}, {16, 5, ""}, {16, 6, ""}, {16, 7, ""}, {16, 8, ""}, {8, 1, ""}, {8, 2, ""},
             {12, 2, ""}, {20, 2, "-8 -q 15"}, {24, 2, "-8"}, {24, 6, "-3"}, {32, 2, "-8"}, {32, 1, "-0"}}) {
        SCOPED_TRACE(std::to_string(c.channels) + " channels of " + std::to_string(c.bits) + " bits, " + c.options);
        MakeWave(c.bits, c.channels);
        // The channel map is switched off so that flac doesn't go by the speakers named in the
        // wave file.
        Make("flac --channel-map=none " + std::string(c.options) + " in.wav -o a.flac");
        const LSoundSource source = Open();
        ASSERT_EQ(source->GetChannels(), c.channels);
        const LSoundSource wave = LOpenWaveFile(m_folder / "in.wav");
        EXPECT_EQ(CheckSoundSource(source), ReadSound(wave, wave->GetLength()));
    }
}

TEST_F(FlacSource, IsFoundBehindTagsForOtherFiles)
{
    MakeWave(16, 2);
    Make("flac in.wav -o a.flac");
    const std::vector<float> plain = CheckSoundSource(Open());
    // Such tags keep 7 bits of their size in each byte: 1 * 128 + 2 = 130, the count of bytes
    // behind each. These are 0xFF, as is the first byte of a frame, so a search that didn't skip
    // them would stumble.
    const std::string tag("ID3\3\0\0\0\0\1\2", 10);
    // The argument is read from a.flac before Write empties that file.
    Write("a.flac", tag + std::string(130, '\xFF') + tag + std::string(130, '\xFF') + Make("cat a.flac"));
    EXPECT_EQ(CheckSoundSource(Open()), plain);
}

// Also where the encoder couldn't go back to write it down, and where the end is missing or somebody else's.
TEST_F(FlacSource, IsAsLongAsItsFrames)
{
    MakeWave(16, 2);
    for (const std::string command :
        {"ffmpeg -v error -i in.wav -f flac - | cat > a.flac", "flac --no-padding - < in.wav | cat > a.flac",
            "flac in.wav -o a.flac && head -c 100000 /dev/zero >> a.flac"}) {
        SCOPED_TRACE(command);
        // Without the removal, a command that fails could pass with the file of the one before.
        Make("rm -f a.flac; " + command);
        EXPECT_EQ(CheckSoundSource(Open()).size(), 2 * 52800);
        EXPECT_EQ(Open()->GetMissing(), 0);
    }
    // Played ten times, the sound has 10 * 52800 = 528000 samples in each channel, and what the
    // cut took away must be reported as missing.
    Make(
        "mv in.wav once.wav && sox once.wav in.wav repeat 9 && flac in.wav -o b.flac && head -c 50000 b.flac > a.flac");
    EXPECT_EQ(Open()->GetLength() + Open()->GetMissing(), 528000) << "half a song is burned as if it were whole";
    const std::vector<float> start = CheckSoundSource(Open());
    std::vector<float> whole = Decoded();
    EXPECT_GT(start.size(), 2 * 4096);
    whole.resize(start.size());
    EXPECT_EQ(start, whole);
}

// As files of shares may, and those that grow meanwhile.
TEST_F(FlacSource, MayHoldMoreThanItsSizeTells)
{
    MakeWave(16, 2);
    Make("flac in.wav -o a.flac");
    OnShare({{"a.flac", {.content = Make("cat a.flac"), .hides_size = true}}}, [](const std::string& share) {
        const LSoundSource source = LOpenFlacSource(share + "/a.flac");
        EXPECT_EQ(source->GetLength(), 0);
    });
}

TEST_F(FlacSource, IsSilentWhereItIsDamaged)
{
    MakeWave(16, 2);
    Make("flac in.wav -o a.flac");
    const std::string whole = Make("cat a.flac");
    const std::vector<float> original = Decoded();
    std::mt19937 random(1);
    for (int i = 0; i < 20; i++) {
        std::string bytes = whole;
        // The damage starts at 20000 or later and ends over 30000 bytes before the end. The file
        // has to be larger than 60000, or the unsigned subtraction would wrap.
        const size_t place = 20000 + random() % (whole.size() - 60000);
        for (int flips = 1 << i % 5; flips > 0; flips--)
            bytes[place + random() % 9000] ^= char(1 << random() % 8);
        Write("a.flac", bytes);
        const std::vector<float> sound = CheckSoundSource(Open());
        const std::vector<float> theirs = Decoded(); // without the healthy frame that follows the damage
        ASSERT_EQ(sound.size(), theirs.size());
        size_t silent = 0;
        for (size_t k = 0; k < sound.size(); k++) {
            // A sample is right or silent, but not made up, and wherever the reference decoder has
            // sound, ours has the same.
            ASSERT_TRUE(sound[k] == original[k] || sound[k] == 0) << k;
            ASSERT_TRUE(theirs[k] == sound[k] || theirs[k] == 0) << k;
            silent += sound[k] == 0;
        }
        // At least one block of 4096 in stereo is lost, but fewer than four.
        EXPECT_GE(silent, 2 * 4096);
        EXPECT_LT(silent, 4 * 2 * 4096);
    }
}

TEST_F(FlacSource, LeavesOutFramesThatCannotBe)
{
    // A subframe header of 0 means one value for the whole block; it is given once for each
    // channel.
    const auto constant = [](Bits& bits) { bits.Add(8, 0).Add(16, 1000).Add(8, 0).Add(16, 1000); };
    const std::string start = Start(192, 192, 3 * 192);

    struct Case {
        const char* name;
        std::string frame;
    };
    // Checksums are right in all of these, so only the content gives the frame away. Sixteen zeros
    // and a 1 mean 17 wasted bits of 16, 0x7E wants 32 samples before it predicts in a block of 1,
    // and order 15 makes 32768 parts of 192 samples.
    for (const Case& c : {
             Case{"65536 samples", Frame(1, 65536, 1, constant)},
             {"one channel", Frame(1, 192, 0, constant)},
             {"more wasted bits than bits", Frame(1, 192, 1, [](Bits& bits) { bits.Add(8, 1).Add(16, 0).Add(1, 1); })},
             {"a predictor longer than the block",
                 Frame(1, 1, 1, [](Bits& bits) { bits.Add(8, 0x7E).Add(32, 0).Add(32, 0); })},
             {"more parts than samples",
                 Frame(1, 192, 1, [](Bits& bits) { bits.Add(8, 0x10).Add(2, 0).Add(4, 15).Add(20, 0); })},
         }) {
        SCOPED_TRACE(c.name);
        Write("a.flac", start + Frame(0, 192, 1, constant) + c.frame + Frame(2, 192, 1, constant));
        const std::vector<float> sound = CheckSoundSource(Open());
        ASSERT_EQ(sound.size(), 3 * 2 * 192);
        // The frame left out keeps its place: values 384 to 767 are silent, and the third frame
        // isn't moved forward.
        for (size_t i = 0; i < sound.size(); i++)
            ASSERT_EQ(sound[i], i / 384 == 1 ? 0 : 1000 / 32767.f) << i;
    }
}

// By frames or by samples, and not always as the file says.
TEST_F(FlacSource, IsInOrderHoweverItIsNumbered)
{
    const auto level = [](int value) {
        return [value](Bits& bits) { bits.Add(8, 0).Add(16, value).Add(8, 0).Add(16, value); };
    };
    // Blocks of 30, 50 and 20 are numbered by their first samples, although 0xFFF8 in the frame
    // header claims that frames are counted.
    const std::string by_samples = Frame(0, 30, 1, level(1)) + Frame(30, 50, 1, level(2)) + Frame(80, 20, 1, level(3));
    const std::string by_frames = Frame(0, 40, 1, level(1)) + Frame(1, 40, 1, level(2)) + Frame(2, 20, 1, level(3));
    const std::string of_a_broadcast =
        Frame(7, 40, 1, level(1)) + Frame(8, 40, 1, level(2)) + Frame(9, 20, 1, level(3));
    for (const std::string& frames : {by_samples, by_frames, of_a_broadcast}) {
        // With 50 as the largest block, 20 announces varying sizes and 50 a fixed one. Neither may
        // change the order. The length is given as 0, so it has to come from the frames.
        for (const int smallest : {20, 50}) {
            Write("a.flac", Start(smallest, 50, 0) + frames);
            const std::vector<float> sound = CheckSoundSource(Open());
            const size_t first = frames == by_samples ? 30 : 40;
            ASSERT_EQ(sound.size(), 200);
            for (size_t i = 0; i < 100; i++)
                ASSERT_EQ(sound[2 * i], (i < first ? 1 : i < 80 ? 2 : 3) / 32767.f) << i;
        }
    }
}

TEST_F(FlacSource, MayBeDamagedAnywhere)
{
    // 600 samples in blocks of 192 make four frames, few enough to try every length of the file.
    Make("sox -n -r 8000 -c 2 -b 16 in.wav synth 600s pinknoise && flac -b 192 --no-padding in.wav -o b.flac");
    const std::string whole = Make("cat b.flac");
    const auto try_it = [&](std::string_view bytes) {
        Write("a.flac", bytes);
        const LSoundSource source = Open();
        if (source->GetError() != kSoundHealthy)
            return;
        EXPECT_GT(source->GetLength(), 0);
        ReadSound(source, 1000);
        // 300 lies inside the second frame, 192 to 383, so the source has to find a frame in the
        // damaged file and start in its middle.
        source->Seek(300);
        ReadSound(source, 1000);
    };
    for (size_t size = 0; size < whole.size(); size++)
        try_it(std::string_view(whole).substr(0, size));
    std::mt19937 random(1);
    for (int i = 0; i < 2000; i++) {
        std::string bytes = whole;
        // Odd rounds replace 2, 8 or 32 bytes anywhere, even ones 1, 4 or 16 within the first 200,
        // where the header is.
        for (int flips = 1 << i % 6; flips > 0; flips--)
            bytes[random() % (i % 2 ? bytes.size() : 200)] = char(random());
        try_it(bytes);
    }
}
