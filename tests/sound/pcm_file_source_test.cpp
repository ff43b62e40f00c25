/*
 * Writes raw samples to files and reads them through LPcmFileSource, with sox as the measure for
 * the formats. The source turns bytes into floats and is silent before and behind its data, while
 * the position moves on. Running past the end is no error, but data that should be there and
 * cannot be read is. Two tests need no file and call the converters directly.
 */
#include "sound/pcm_file_source.h"

#include "sound/amplify.h"
#include "sound/levels.h"
#include "support/command.h"
#include "support/memory_sound.h"
#include "support/temporary_folder.h"

#include <gmock/gmock.h>
#include <span>
#include <unistd.h>

using testing::Each;
using testing::ElementsAre;

// Without a byte count, the whole file is data. Whether it opened is not asked here; a failure
// shows in the source's GetError.
static LSoundSource OpenPcm(
    const std::string& path, LPcmFormat format, uint8_t channels, std::optional<int64_t> byte_count = {})
{
    LFile file;
    file.Open(path);
    return LSoundSource(std::make_shared<LPcmFileSource>(std::move(file), 44100, channels, format, byte_count));
}

TEST(PcmFileSource, ReadsEveryFormatAsSoxDoes)
{
    // For 8 bits, sox makes 127 / 128 of the largest number and LPcmFileSource makes 1; times 128
    // / 127, both agree.
    constexpr double k8 = 128. / 127, k16 = 32768. / 32767, kG711 = 32768. / 32256; // where the largest number is 1
    struct Case {
        LPcmFormat format;
        const char* options;
        double scale;
    };
    const Case cases[] = {
        {LPcmFormat::Int8, "-e signed -b 8", k8},
        {LPcmFormat::UInt8, "-e unsigned -b 8", k8},
        {LPcmFormat::Int16, "-e signed -b 16 -L", k16},
        {LPcmFormat::Int16BE, "-e signed -b 16 -B", k16},
        {LPcmFormat::Int24, "-e signed -b 24 -L", 1},
        {LPcmFormat::Int24BE, "-e signed -b 24 -B", 1},
        {LPcmFormat::Int32, "-e signed -b 32 -L", 1},
        {LPcmFormat::Int32BE, "-e signed -b 32 -B", 1},
        {LPcmFormat::Float32, "-e float -b 32 -L", 1},
        {LPcmFormat::Float32BE, "-e float -b 32 -B", 1},
        {LPcmFormat::Float64, "-e float -b 64 -L", 1},
        {LPcmFormat::Float64BE, "-e float -b 64 -B", 1},
        {LPcmFormat::ALaw, "-e a-law -b 8", kG711},
        {LPcmFormat::MuLaw, "-e mu-law -b 8", kG711},
    };
    const TemporaryFolder folder;
    const std::string path = folder / "noise.raw";
    for (const Case& c : cases) {
        const std::string format = std::string(" -r 44100 -c 2 ") + c.options + " -t raw " + path;
        // 0.3 s at 44100 are 13230 frames, the length asked for below.
        OutputOf("sox -D -r 44100 -n" + format + " synth 0.3 whitenoise vol 0.9");
        const std::string wanted = OutputOf("sox" + format + " -t f32 -");
        const LSoundSource source = OpenPcm(path, c.format, 2);
        ASSERT_EQ(source->GetLength(), 13230) << c.options;
        const std::vector<float> samples = ReadFrames(source, 13230);
        EXPECT_LT(LargestDifference(samples, wanted, c.scale), 3e-7) << c.options;
        // The stated peak must be a true bound, as the limiter does nothing where it is low
        // enough.
        EXPECT_LE(LGetPeakLevel(samples.data(), 13230, 2), source->GetPeak()) << c.options;
    }
}

TEST(PcmFileSource, SixteenBitsComeOutAsTheyWentIn)
{
    std::vector<int16_t> in(65536), out(65536);
    // Every 16-bit value occurs once; from 32768 on, they wrap to the negative ones.
    for (int i = 0; i < 65536; i++)
        in[i] = int16_t(i);
    std::vector<float> samples(65536);
    LConvertPcmToFloat(LPcmFormat::Int16, in.data(), in.size(), samples.data());
    LConvertFloatToInt16(out.data(), samples.data(), samples.size());
    EXPECT_EQ(in, out);
}

TEST(PcmFileSource, WhatIsNoNumberIsSilent)
{
    const float in[] = {NAN, INFINITY, -INFINITY, 3};
    float out[4];
    LConvertPcmToFloat(LPcmFormat::Float32, in, 4, out);
    EXPECT_THAT(out, ElementsAre(0, 0, 0, 3));
    // 1e300 is a number but too large for a float, and has to become silence instead of infinity.
    const double large[] = {1e300, 0.5};
    LConvertPcmToFloat(LPcmFormat::Float64, large, 2, out);
    EXPECT_THAT(std::span(out, 2), ElementsAre(0, 0.5f));
}

TEST(PcmFileSource, IsSilentAroundItsData)
{
    const TemporaryFolder folder;
    const std::string path = folder / "some.raw";
    ASSERT_TRUE(LReplaceFile(path, std::string(2001, '\xFF'))); // 1.0 in 8 bits; the last frame lacks a sample
    // A frame takes two bytes, so 2001 bytes are 1000 frames and the odd one is dropped.
    const LSoundSource source = OpenPcm(path, LPcmFormat::UInt8, 2);
    EXPECT_EQ(source->GetLength(), 1000);

    source->Seek(-40);
    // The 40 frames before the start are 80 zeros; the other 60 are data, which leaves the
    // position at 60.
    std::vector<float> samples = ReadFrames(source, 100);
    EXPECT_THAT(std::span(samples).first(80), Each(0));
    EXPECT_THAT(std::span(samples).subspan(80), Each(1));
    EXPECT_EQ(source->GetPosition(), 60);

    source->Seek(990);
    samples = ReadFrames(source, 20000);
    EXPECT_THAT(std::span(samples).first(20), Each(1));
    EXPECT_THAT(std::span(samples).subspan(20), Each(0));
    EXPECT_EQ(source->GetPosition(), 20990);
    EXPECT_EQ(source->GetError(), kSoundHealthy);
}

TEST(PcmFileSource, TellsWhenItCannotReadOn)
{
    EXPECT_EQ(OpenPcm("/nowhere", LPcmFormat::Int16, 2)->GetError(), kSoundUnreadable);

    const TemporaryFolder folder;
    ASSERT_TRUE(LReplaceFile(folder / "some.raw", std::string(4000, 'x')));
    // 5000 bytes would be 1250 frames, but the 4000 in the file decide.
    const LSoundSource source = OpenPcm(folder / "some.raw", LPcmFormat::Int16, 2, 5000); // it states too much
    EXPECT_EQ(source->GetLength(), 1000);
    EXPECT_THAT(ReadFrames(source, 100), Each(testing::Gt(0)));
    EXPECT_EQ(source->GetError(), kSoundHealthy);
    ASSERT_EQ(truncate((folder / "some.raw").c_str(), 0), 0);
    // The data is gone after the length was settled. This read still gives its 100 frames, as
    // zeros, and moves on to 200; only the error tells that they are not the sound.
    EXPECT_THAT(ReadFrames(source, 100), Each(0));
    EXPECT_EQ(source->GetPosition(), 200);
    EXPECT_EQ(source->GetError(), kSoundUnreadable);
    // Whoever reads through steps hears of it, too.
    EXPECT_EQ(LAmplifyPlugin(2).CreateFilter(source)->GetError(), kSoundInputFailed);
}
