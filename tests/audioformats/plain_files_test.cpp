/*
 * Tests the AIFF and AU readers with files from two origins. FFmpeg converts noise into many
 * codecs, and its own decoding tells what the samples should be; other files are put together byte
 * by byte with Big, BigChunk, Common and Aiff, to reach headers that encoders don't write. In the
 * end both formats are cut short and overwritten at random, where the readers just have to come to
 * an end without crashing.
 */
#include "audioformats/aiff_reader.h"
#include "audioformats/au_reader.h"

#include "audioformats/wave_bytes.h"
#include "support/command.h"
#include "support/memory_sound.h"
#include "support/sound_checks.h"
#include "support/temporary_folder.h"

#include <fstream>
#include <random>

namespace {

// AIFF and AU: files whose samples are not compressed.
class PlainFiles : public testing::Test {
protected:
    // Runs a shell line in the test's folder and returns what it prints. The shell function
    // shadows ffmpeg to add options to each call: -y because names are used again, -nostdin so
    // that it doesn't wait for keys; "command" keeps the function from calling itself.
    std::string Make(const std::string& command)
    {
        return OutputOf(
            "ffmpeg() { command ffmpeg -v error -nostdin -y \"$@\"; }; cd " + m_folder.Path() + " && " + command);
    }

    std::string Write(std::string_view name, std::string_view bytes)
    {
        // The stream is a temporary, so the file is closed and complete before its path is
        // returned.
        std::ofstream(m_folder / name, std::ios::binary) << bytes;
        return m_folder / name;
    }

    TemporaryFolder m_folder;
};

// Number puts the lowest byte first, so its bytes are turned round: Big(400, 4) gives 00 00 01 90.
std::string Big(uint64_t value, int byte_count)
{
    const std::string bytes = Number(value, byte_count);
    return {bytes.rbegin(), bytes.rend()};
}

// The stated size leaves out the padding byte: a body of 3 bytes says 3 and takes 4.
std::string BigChunk(const std::string& id, const std::string& body)
{
    return id + Big(body.size(), 4) + body + std::string(body.size() % 2, '\0');
}

// AIFF keeps its rate as a floating-point number of 80 bits. The length is given because the text
// would otherwise end at the first zero.
const std::string kRate44100("\x40\x0E\xAC\x44\0\0\0\0\0\0", 10);

std::string Common(int channels, int bits, const std::string& rest = "")
{
    // The number of frames is 0 throughout, so the lengths expected below can come only from the
    // size of the sound chunk.
    return BigChunk("COMM", Big(channels, 2) + Big(0, 4) + Big(bits, 2) + kRate44100 + rest);
}

std::string Aiff(const std::string& form, const std::string& chunks)
{
    return BigChunk("FORM", form + chunks);
}

// Whatever the file says, reading it has to come to an end.
void TryToRead(const LSoundSource& source)
{
    if (source->GetError() != kSoundHealthy)
        return;
    ReadSound(source, 1000);
    source->Seek(source->GetLength() / 2);
    ReadSound(source, 1000);
}

} // namespace

TEST_F(PlainFiles, HaveTheSamplesThatOtherProgramsFind)
{
    struct Case {
        const char* name;
        const char* codec;
        double scale = 1; // the largest whole number is 1 for us
    };
    Make("sox -n -r 22050 -c 2 -b 32 in.wav synth 1 pinknoise gain -3");
    // FFmpeg divides 16-bit samples by 32768, so their largest is 32767 / 32768, and the scale
    // lifts it to 1. With 24 bits the two ways differ by about 1e-7, less than the 1e-6 allowed,
    // and need no scale.
    for (const Case& c : {
             Case{"a.aiff", "pcm_s8", 128 / 127.},
             {"a.aiff", "pcm_s16be", 32768 / 32767.},
             {"a.aiff", "pcm_s24be"},
             {"a.aiff", "pcm_s32be"},
             {"a.aifc", "pcm_s16le", 32768 / 32767.},
             {"a.aifc", "pcm_f32be"},
             {"a.aifc", "pcm_f64be"},
             {"a.aifc", "pcm_alaw", 32768 / 32256.},
             {"a.aifc", "pcm_mulaw", 32768 / 32256.},
             {"a.au", "pcm_mulaw", 32768 / 32256.},
             {"a.au", "pcm_s8", 128 / 127.},
             {"a.au", "pcm_s16be", 32768 / 32767.},
             {"a.au", "pcm_alaw", 32768 / 32256.},
         }) {
        SCOPED_TRACE(std::string(c.name) + " of " + c.codec);
        Make(std::string("ffmpeg -i in.wav -c:a ") + c.codec + " " + c.name);
        const std::string path = m_folder / c.name;
        const LSoundSource source = path.ends_with(".au") ? LOpenAuSource(path) : LOpenAiffSource(path);
        EXPECT_EQ(source->GetSampleRate(), 22050);
        ASSERT_EQ(source->GetChannels(), 2);
        const std::vector<float> samples = CheckSoundSource(source);
        EXPECT_LT(LargestDifference(samples, Make(std::string("ffmpeg -i ") + c.name + " -f f32le -"), c.scale), 1e-6);
    }
}

TEST_F(PlainFiles, OfAiffFollowTheirRules)
{
    struct Case {
        const char* name;
        std::string bytes;
        int error;
        int64_t length;
    };
    const std::string sound = BigChunk("SSND", std::string(8, '\0') + std::string(400, '\1'));
    // The chunk holds 8 bytes in front and 400 of samples; at 4 bytes a frame that is 100. Samples
    // that begin later have 440 bytes less the 40 that are to be skipped. A stated size that is
    // too large, or 0 from a pipe, gives way to what the file holds. Without channels the file is
    // corrupt, yet its length is 200, counted at 2 bytes a frame.
    for (const Case& c : {
             Case{"an odd chunk before", Aiff("AIFF", BigChunk("NAME", "odd") + Common(2, 16) + sound), 0, 100},
             {"samples that begin later",
                 Aiff("AIFF", Common(2, 16) + BigChunk("SSND", Big(40, 4) + Big(0, 4) + std::string(440, '\1'))), 0,
                 100},
             {"too much stated", Aiff("AIFF", Common(2, 16) + "SSND" + Big(1 << 30, 4) + std::string(408, '\0')), 0,
                 100},
             {"written to a pipe",
                 Aiff("AIFF", Common(2, 16) + "SSND" + Big(0, 4) + std::string(408, '\0')).replace(4, 4, 4, '\0'), 0,
                 100},
             {"samples before the format", Aiff("AIFF", sound + Common(2, 16)), kSoundCorrupt, 0},
             {"12 bits", Aiff("AIFC", Common(2, 12, "NONE") + sound), kSoundBadCompression, 0},
             {"a long name", Aiff("AIFC", Common(2, 16, "NONE" + std::string(261, 'x')) + sound), kSoundCorrupt, 0},
             {"no channels", Aiff("AIFF", Common(0, 16) + sound), kSoundCorrupt, 200},
             {"a start behind the end",
                 Aiff("AIFF", Common(2, 16) + BigChunk("SSND", Big(0xFFFFFFFF, 4) + std::string(404, '\1'))),
                 kSoundCorrupt, 0},
             {"a text", "FORM of a letter", kSoundCorrupt, 0},
         }) {
        SCOPED_TRACE(c.name);
        const LSoundSource source = LOpenAiffSource(Write("a.aiff", c.bytes));
        EXPECT_EQ(source->GetError(), c.error);
        EXPECT_EQ(source->GetLength(), c.length);
    }
    EXPECT_EQ(LOpenAiffSource(m_folder / "missing.aiff")->GetError(), kSoundUnreadable);
}

TEST_F(PlainFiles, OfAuFollowTheirRules)
{
    struct Case {
        const char* name;
        std::string bytes;
        int error;
        std::vector<float> samples;
    };
    // The function for numbers is passed in, as AU files occur in both byte orders. The plain
    // header has 24 bytes, so a start of 32 leaves room for a note of 8, and 44 for the mark of
    // 20.
    const auto header = [](auto number, uint32_t start, uint32_t size, int encoding) {
        return ".snd" + number(start, 4) + number(size, 4) + number(encoding, 4) + number(44100, 4) + number(1, 4);
    };
    const std::string mark = "AudacityBlockFile112";
    // The -2 has to come back unclipped, since floating-point samples may lie beyond full scale.
    const std::string real("\0\0\0\x3F\0\0\0\xC0", 8); // 0.5 and -2
    for (const Case& c : {
             Case{"a note in front", header(Big, 32, 2, 3) + "a note!!" + Big(32767, 2) + "??", 0, {1}},
             {"no size", header(Big, 24, 0xFFFFFFFF, 2) + "\x7F\x81", 0, {1, -1}},
             {"a block", header(Number, 44, 8, 6) + mark + real, 0, {0.5, -2}},
             {"a block of 24 bits", header(Number, 44, 3, 4) + mark + Number(0x800000, 3), 0, {-1}},
             {"32 bits", header(Big, 24, 8, 5) + real, kSoundNoCodec, {}},
             {"a start behind the end", header(Big, 1000, 8, 3) + real, kSoundCorrupt, {}},
             {"no real rate",
                 ".snd" + Big(24, 4) + Big(2, 4) + Big(3, 4) + Big(999999937, 4) + Big(1, 4) + Big(32767, 2),
                 kSoundCorrupt, {1}},
             {"a short header", ".snd", kSoundCorrupt, {}},
         }) {
        SCOPED_TRACE(c.name);
        const LSoundSource source = LOpenAuSource(Write("a.au", c.bytes));
        EXPECT_EQ(source->GetError(), c.error);
        ASSERT_EQ(source->GetLength(), c.samples.size());
        // The comparison is exact, so the lowest 24-bit number must give -1 itself and not a value
        // slightly below.
        EXPECT_EQ(ReadFrames(source, source->GetLength()), c.samples);
    }
}

TEST_F(PlainFiles, MayBeDamagedAnywhere)
{
    const std::string aiff = Aiff("AIFC", Common(2, 16, "sowt") + BigChunk("SSND", std::string(408, '\0')));
    const std::string au =
        ".snd" + Big(24, 4) + Big(100, 4) + Big(3, 4) + Big(8000, 4) + Big(2, 4) + std::string(100, '\1');
    // A fixed seed gives the same damage in each run, so that a failure can be repeated.
    std::mt19937 random(1);
    for (const auto& [whole, open] : {std::pair(aiff, &LOpenAiffSource), {au, &LOpenAuSource}}) {
        for (size_t size = 0; size < whole.size(); size++)
            TryToRead(open(Write("a", std::string_view(whole).substr(0, size))));
        for (int i = 0; i < 1000; i++) {
            std::string bytes = whole;
            // 1, 2, 4 or 8 bytes are overwritten, among the first 70. The AIFF header ends at 58
            // and that of AU at 24, so most hits change what the reader decides by.
            for (int flips = 1 << i % 4; flips > 0; flips--)
                bytes[random() % 70] = char(random());
            TryToRead(open(Write("a", bytes)));
        }
    }
}
