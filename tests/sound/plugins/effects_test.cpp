#include "sound/plugins/effect_plugin.h"

#include "sound/amplify.h"
#include "sound/limiter.h"
#include "support/command.h"
#include "support/memory_sound.h"
#include "support/sound_checks.h"
#include "support/temporary_folder.h"

#include <cstring>
#include <fstream>
#include <gmock/gmock.h>
#include <random>

namespace {

constexpr const char* kDelay = "http://drobilla.net/plugins/mda/Delay";
constexpr uint32_t kFileType = 'test';

class Effects : public testing::Test {
protected:
    // Read when the first effect is looked for.
    static void SetUpTestSuite()
    {
        setenv("LV2_PATH", TEST_DATA "/plugins/lv2:/usr/lib/lv2:/usr/lib/x86_64-linux-gnu/lv2", 1);
    }

    template<class Save>
    void Write(Save save)
    {
        LFile file;
        LSdfWriter writer;
        ASSERT_TRUE(file.Open(m_folder / "settings", O_RDWR | O_CREAT | O_TRUNC) && writer.Open(file, kFileType, 1));
        save(writer);
        ASSERT_TRUE(writer.Close() && file.Close());
    }

    template<class Load>
    void Read(Load load)
    {
        LBufferedFile file;
        LSdfReader reader;
        ASSERT_TRUE(file.Open(m_folder / "settings") && reader.Open(file, kFileType));
        load(reader, LSdfChunkIterator(reader));
    }

    TemporaryFolder m_folder;
};

std::vector<float> Samples(const std::string& bytes)
{
    std::vector<float> samples(bytes.size() / sizeof(float));
    memcpy(samples.data(), bytes.data(), samples.size() * sizeof(float));
    return samples;
}

} // namespace

// lv2apply of the plug-ins' own tools is the judge.
TEST_F(Effects, SoundAsInOtherPrograms)
{
    OutputOf("cd " + m_folder.Path() +
             " && sox -n -r 44100 -c 2 -e float -b 32 in.wav synth 1 sine 300-900 sine 700 gain -9 && "
             "lv2apply -i in.wav -o out.wav -c fb_tone 0.9 " +
             kDelay);
    const std::vector<float> dry = Samples(OutputOf("sox " + m_folder / "in.wav" + " -t f32 -"));
    const std::vector<float> wet = Samples(OutputOf("sox " + m_folder / "out.wav" + " -t f32 -"));
    LEffectPlugin delay(kDelay);
    delay.SetParameter(3, 0.9);
    const LSoundSource source = delay.CreateFilter(
        MakeSound(44100, 2, int64_t(dry.size()) / 2, [&](int64_t frame, int side) { return dry[frame * 2 + side]; }));
    for (const int64_t block : {1, 100, 8192, 20000}) {
        source->Seek(0);
        std::vector<float> sound;
        while (sound.size() < wet.size()) {
            const std::vector<float> piece =
                ReadSound(source, std::min<int64_t>(block, (wet.size() - sound.size()) / 2));
            sound.insert(sound.end(), piece.begin(), piece.end());
        }
        EXPECT_LT(SoundDifference(sound, wet, 0, 2), 1e-5) << block;
        EXPECT_GT(SoundDifference(sound, dry, 0, 2), 0.1) << "it does something";
    }
}

TEST_F(Effects, AreStoredWithTheirSettings)
{
    LEffectPlugin delay(kDelay);
    ASSERT_EQ(delay.GetParameterCount(), 6);
    EXPECT_EQ(delay.GetParameter(3)->name, "Fb Tone");
    EXPECT_DOUBLE_EQ(delay.GetParameter(3)->value, 0.5);
    delay.SetParameter(3, 1);
    EXPECT_EQ(delay.GetParameter(3)->value, 1);
    Write([&](LSdfWriter& file) { delay.SaveSettings(file); });

    LEffectPlugin other("http://missing/effect");
    Read([&](LSdfReader& file, LSdfChunkIterator chunk) { other.LoadSettings(file, chunk); });
    EXPECT_EQ(other.GetName(), "MDA Delay");
    EXPECT_EQ(other.GetParameter(3)->value, 1);
    other.Reset();
    EXPECT_DOUBLE_EQ(other.GetParameter(3)->value, 0.5);
}

TEST_F(Effects, ThatAreNotInstalledSurviveASave)
{
    const LSoundPluginInfo missing = {LSoundPluginInfo::Effect, "Old Reverb", "http://missing/reverb"};
    const LSoundPluginInfo unknown = {LSoundPluginInfo::Kept, "Of Others", ""};
    for (const LSoundPluginInfo& info : {missing, unknown, LSoundPluginInfo::Find(kDelay)}) {
        LSoundPluginInfo loaded;
        Write([&](LSdfWriter& file) { info.Save(file); });
        Read([&](LSdfReader& file, LSdfChunkIterator chunk) { loaded.Load(file, chunk); });
        EXPECT_EQ(loaded.kind, info.kind);
        EXPECT_EQ(loaded.name, info.name);
        EXPECT_EQ(loaded.uri, info.uri);
        EXPECT_EQ(loaded.CreatePlugin() != nullptr, info.uri == kDelay);
    }
    const LSoundSource sound = MakeSound(8000, 1, 10, [](int64_t, int) { return 0.5f; });
    EXPECT_EQ(LEffectPlugin(missing.uri).CreateFilter(sound), sound);
}

TEST_F(Effects, HavePresetsOfTheirOwnAndOfThePerson)
{
    LEffectPlugin delay(kDelay);
    ASSERT_EQ(delay.GetPresetCount(), 1);
    EXPECT_EQ(delay.GetPresetName(0), "Far Away");
    EXPECT_EQ(delay.GetCurrentPreset(), -1);
    delay.SelectPreset(0);
    EXPECT_EQ(delay.GetCurrentPreset(), 0);
    EXPECT_FLOAT_EQ(float(delay.GetParameter(2)->value), 0.125f);

    delay.SetParameter(2, 0.75);
    for (const char* impossible : {"", "../outside", "a/b"})
        EXPECT_FALSE(delay.SavePresetAs(impossible) || delay.DeletePreset(impossible)) << impossible;
    EXPECT_TRUE(delay.SavePresetAs("Mine"));
    EXPECT_FALSE(delay.SavePresetAs("Mine")) << "no name replaces another";
    delay.Reset();
    ASSERT_EQ(delay.ListPresets().size(), 1);
    EXPECT_EQ(delay.ListPresets()[0].name, "Mine");
    EXPECT_TRUE(delay.ApplyPreset(delay.ListPresets()[0]));
    EXPECT_FLOAT_EQ(float(delay.GetParameter(2)->value), 0.75f);
    EXPECT_FALSE(LEffectPlugin("http://drobilla.net/plugins/mda/Ambience").ApplyPreset(delay.GetStatePreset()));
    EXPECT_TRUE(delay.DeletePreset("Mine") && delay.DeletePreset("Mine"));
    EXPECT_EQ(delay.ListPresets().size(), 0);
}

TEST_F(Effects, MayHaveDamagedSettings)
{
    LEffectPlugin delay(kDelay);
    Write([&](LSdfWriter& file) { delay.SaveSettings(file); });
    std::string whole;
    ASSERT_TRUE(LReadFileBytes(m_folder / "settings", whole));
    std::mt19937 random(1);
    for (size_t i = 0; i < 400; i++) {
        std::string bytes = i < 200 ? whole.substr(0, whole.size() * i / 200) : whole;
        for (int flips = 0; !bytes.empty() && flips < 3; flips++)
            bytes[random() % bytes.size()] = char(random());
        std::ofstream(m_folder / "settings", std::ios::binary) << bytes;
        LBufferedFile file;
        LSdfReader reader;
        if (file.Open(m_folder / "settings") && reader.Open(file, kFileType))
            LEffectPlugin(kDelay).LoadSettings(reader, LSdfChunkIterator(reader));
    }
}

TEST_F(Effects, AmplifyIsSetInPercent)
{
    LAmplifyPlugin amplify;
    EXPECT_EQ(amplify.GetCurrentPreset(), -1);
    amplify.SelectPreset(1);
    EXPECT_EQ(amplify.GetParameter(0)->value, 50);
    EXPECT_EQ(amplify.GetCurrentPreset(), 1);
    EXPECT_EQ(LAmplifyPlugin(0.333f).GetParameter(0)->value, 34);
    Write([&](LSdfWriter& file) { amplify.SaveSettings(file); });
    LAmplifyPlugin loaded;
    Read([&](LSdfReader& file, LSdfChunkIterator chunk) { loaded.LoadSettings(file, chunk); });
    EXPECT_EQ(loaded.GetParameter(0)->value, 50);

    Write([](LSdfWriter& file) { file.WriteIntChunk(0x2000, 16777216); }); // as older files have it
    Read([&](LSdfReader& file, LSdfChunkIterator chunk) { loaded.LoadSettings(file, chunk); });
    EXPECT_EQ(loaded.GetParameter(0)->value, 100);
}
