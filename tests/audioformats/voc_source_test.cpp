/*
 * Builds VOC files block by block and checks how they are unpacked, measured, repeated and
 * refused. The helpers return blocks as strings, which the tests join in playing order and pass to
 * Open, which puts the file header before them. Samples are compared with FFmpeg's, lengths with
 * sums done by hand. Every Open writes to the same path, so a source has to be read before the
 * next one is opened.
 */
#include "audioformats/voc_source.h"

#include "audioformats/wave_bytes.h"
#include "support/command.h"
#include "support/memory_sound.h"
#include "support/sound_checks.h"
#include "support/temporary_folder.h"

#include <fstream>
#include <gmock/gmock.h>
#include <random>

using testing::ElementsAre;
using testing::ElementsAreArray;

namespace {

class VocSource : public testing::Test {
protected:
    LSoundSource Open(const std::string& blocks, const std::string& mark = "Creative Voice File")
    {
        // The mark of 19 characters, the byte 0x1A and three numbers of 2 bytes make 26 bytes,
        // which the first number states as the start of the blocks. The third follows from the
        // version before it: the complement of 0x10A plus 0x1234, cut to 16 bits, is 0x1129.
        const std::string header = mark + "\x1A" + Number(26, 2) + Number(0x10A, 2) + Number(0x1129, 2);
        std::ofstream(m_path, std::ios::binary) << header << blocks;
        return LOpenVocSource(m_path);
    }

    TemporaryFolder m_folder;
    const std::string m_path = m_folder / "a.voc";
};

std::string Block(int type, const std::string& body)
{
    // The size takes three bytes and counts the body alone, not the type or itself.
    return char(type) + Number(body.size(), 3) + body;
}

// The rate is 1000000 / (256 - time_constant): 131 gives 1000000 / 125 = 8000.
std::string Sound(int codec, const std::string& sound, int time_constant = 131) // 8000 Hz
{
    return Block(1, Number(time_constant, 1) + Number(codec, 1) + sound);
}

std::string NewSound(int codec, int channels, const std::string& sound)
{
    // Here the rate stands in plain Hz. 12 bytes come before the sound, and the 16 bits are stated
    // whatever the codec is.
    return Block(9, Number(22050, 4) + Number(16, 1) + Number(channels, 1) + Number(codec, 2) + Number(0, 4) + sound);
}

std::string Noise(size_t size)
{
    // The fixed seed makes every call begin with the same bytes, so failures can be repeated.
    std::mt19937 random(7);
    std::string noise(size, '\0');
    for (char& byte : noise)
        byte = char(random() % 255 + 1); // 0 is a little more than full scale
    noise[0] = '\x80';                   // the plain sample at the start, from which FFmpeg doesn't go on
    return noise;
}

// Made by count, since a literal "\0" would become an empty string. The end is this one byte, with
// no size after it.
const std::string kEnd(1, '\0');

} // namespace

TEST_F(VocSource, UnpacksAsOtherPrograms)
{
    struct Case {
        const char* name;
        std::string block;
        double scale;
        double difference = 1e-6;
    };
    for (const Case& c : {
             Case{"4 bits", Sound(1, Noise(20000)), 2},
             {"2.6 bits", Sound(2, Noise(20000)), 2},
             {"2 bits", Sound(3, Noise(20000)), 2},
             {"16 bits in 4", NewSound(0x200, 1, Noise(20000)), 1, 0.001}, // rounded in another way
             {"16 bits in 4, stereo", NewSound(0x200, 2, Noise(20000)), 1, 0.001},
             {"16 bits", NewSound(4, 2, Noise(20000)), 32768 / 32767.},
             {"8 bits", Sound(0, Noise(20000)), 128 / 127.},
             {"A-law", NewSound(6, 1, Noise(20000)), 32768 / 32256.},
             {"mu-law", NewSound(7, 2, Noise(20000)), 32768 / 32256.},
         }) {
        SCOPED_TRACE(c.name);
        // Open leaves the file at m_path, where ffmpeg then reads the very same bytes.
        const std::vector<float> samples = CheckSoundSource(Open(c.block + kEnd));
        const std::string theirs = OutputOf("ffmpeg -v error -i " + m_path + " -f f32le -");
        EXPECT_LT(LargestDifference(samples, theirs, c.scale), c.difference);
    }
}

TEST_F(VocSource, IsAsLongAsItsBlocks)
{
    struct Case {
        const char* name;
        std::string blocks;
        int sample_rate;
        int channels;
        int64_t length;
    };
    const std::string hundred(100, '\x80');
    // The number in block 6 counts the further rounds, so 2 means played three times.
    const std::string repeat = Block(6, Number(2, 2)), repeat_end = Block(7, "");
    std::string most;
    for (int i = 0; i < 49; i++)
        most += Sound(0, hundred);
    // In the packed kinds the first byte is a plain sample and the other 99 hold codes: 1 + 99 * 2
    // = 199 at 4 bits, 1 + 99 * 3 = 298 at 2.6, 1 + 99 * 4 = 397 at 2. A block that goes on has no
    // plain sample, hence 200. Silence states one frame less than it lasts: 999 is 1000. Block 8
    // overrules the rate of the sound after it: 256000000 / (65536 - 0xD2F0) is 22191, shared by
    // two channels 11095.
    for (const Case& c : {
             Case{"8 bits", Sound(0, std::string(1000, 'x'), 166), 11111, 1, 1000},
             {"stereo by the block before",
                 Block(8, Number(0xD2F0, 2) + Number(0, 1) + Number(1, 1)) + Sound(0, hundred), 11095, 2, 50},
             {"played three times", repeat + Sound(0, hundred) + repeat_end + Sound(0, hundred), 8000, 1, 400},
             {"played for ever", Block(6, Number(0xFFFF, 2)) + Sound(0, hundred) + repeat_end, 8000, 1, 100},
             {"silence", Sound(0, hundred) + Block(3, Number(999, 2) + Number(131, 1)), 8000, 1, 1100},
             {"2.6 bits", Sound(2, hundred), 8000, 1, 298},
             {"2 bits", Sound(3, hundred), 8000, 1, 397},
             {"going on", Sound(1, hundred) + Block(2, hundred), 8000, 1, 199 + 200},
             {"texts between", Block(5, "a text") + Sound(0, hundred) + Block(4, "xx") + Block(2, hundred), 8000, 1,
                 200},
             {"more stated than there is", Sound(0, hundred).replace(1, 3, "\xFF\xFF\xFF"), 8000, 1, 100},
             {"49 blocks", most, 8000, 1, 4900},
         }) {
        SCOPED_TRACE(c.name);
        const LSoundSource source = Open(c.blocks);
        EXPECT_EQ(source->GetSampleRate(), c.sample_rate);
        EXPECT_EQ(source->GetChannels(), c.channels);
        EXPECT_EQ(source->GetLength(), c.length);
        CheckSoundSource(source);
    }
    // The 49 blocks above are still read; one more is too many.
    EXPECT_EQ(Open(most + Sound(0, hundred))->GetError(), kSoundTooManyBlocks);
}

TEST_F(VocSource, RepeatsEachBlockOnItsOwn)
{
    // Inside the repeat each block is played twice before the next one starts, so 1, 1, -1, -1 and
    // not 1, -1, 1, -1. The block after the repeat is played once, and nothing after the end mark
    // counts.
    const LSoundSource source = Open(Block(6, Number(1, 2)) + Sound(0, "\xFF") + Block(2, "\x01") + Block(7, "") +
                                     Block(2, "\x80") + kEnd + Sound(0, "not played"));
    EXPECT_THAT(ReadFrames(source, source->GetLength()), ElementsAre(1, 1, -1, -1, 0));

    // Codes go on in the next block; a repeated one begins again.
    const std::string noise = Noise(1000);
    const std::vector<float> whole = CheckSoundSource(Open(Sound(1, noise)));
    // Cut at byte 300, the second block starts with codes. Taking its first byte for a plain
    // sample, or starting the decoder afresh, would change the samples from there on.
    const LSoundSource pieces = Open(Sound(1, noise.substr(0, 300)) + Block(2, noise.substr(300)));
    EXPECT_EQ(CheckSoundSource(pieces), whole);
    const std::vector<float> twice = CheckSoundSource(Open(Block(6, Number(1, 2)) + Sound(1, noise)));
    ASSERT_EQ(twice.size(), 2 * whole.size());
    // The second round must equal the first exactly, which it can't if the decoder keeps its state
    // from the end of the first.
    EXPECT_THAT(std::vector(twice.begin() + int64_t(whole.size()), twice.end()), ElementsAreArray(whole));
}

TEST_F(VocSource, IsRefusedWhenItCannotBe)
{
    struct Case {
        const char* name;
        std::string blocks;
        int error;
    };
    // Block 8 states one channel less than it means, so 255 stands for 256. "short" has 5 bytes
    // where block 9 needs 12 before its sound.
    for (const Case& c : {
             Case{"no sound", Block(5, "a text"), kSoundCorrupt},
             {"no channels", NewSound(4, 0, "xxxx"), kSoundCorrupt},
             {"256 channels", Block(8, Number(0xD2F0, 2) + Number(0, 1) + Number(255, 1)) + Sound(0, "xx"),
                 kSoundCorrupt},
             {"a short header", Block(9, "short"), kSoundCorrupt},
             {"another kind of sound", Sound(0, "xx") + Sound(1, "xx"), kSoundCorrupt},
             {"an unknown codec", Sound(99, "xx"), kSoundNoCodec},
         }) {
        EXPECT_EQ(Open(c.blocks)->GetError(), c.error) << c.name;
    }
    // Both marks have 19 characters like the real one, so the numbers after them stay in place and
    // only the mark decides.
    EXPECT_EQ(Open("", "a text, not a sound")->GetError(), kSoundCorrupt);
    EXPECT_EQ(Open("", "\1\1\1\1\1\1_VOC_File____")->GetError(), kSoundNoCodec);
    EXPECT_EQ(LOpenVocSource(m_folder / "missing")->GetError(), kSoundUnreadable);
}

TEST_F(VocSource, MayBeDamagedAnywhere)
{
    const std::string whole = Sound(2, Noise(50)) + Block(6, Number(3, 2)) + Block(2, Noise(50)) + Block(7, "") +
                              Block(3, Number(50, 2) + Number(131, 1)) + kEnd;
    // Damaged blocks may be refused, but a source that calls itself healthy must have at least one
    // frame and bear reading at the start and across the end.
    const auto try_it = [&](const std::string& blocks) {
        const LSoundSource source = Open(blocks);
        if (source->GetError() != kSoundHealthy)
            return;
        EXPECT_GT(source->GetLength(), 0);
        ReadSound(source, 1000);
        source->Seek(source->GetLength() - 10);
        ReadSound(source, 100);
    };
    // Cuts at every place, from no blocks at all up to one byte short. Open adds the file header
    // whole each time.
    for (size_t size = 0; size < whole.size(); size++)
        try_it(whole.substr(0, size));
    std::mt19937 random(1);
    for (int i = 0; i < 1000; i++) {
        std::string bytes = whole;
        // Changes 1, 2, 4 or 8 bytes; the same byte may be drawn twice.
        for (int flips = 1 << i % 4; flips > 0; flips--)
            bytes[random() % bytes.size()] = char(random());
        try_it(bytes);
    }
}
