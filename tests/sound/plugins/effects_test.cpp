/*
 * Checks effects and amplification by what they do to sound computed in memory, and by what
 * survives a round trip through a settings file. The fixture points LV2_PATH at a folder of its
 * own before an effect is looked up, so that the simulated effect is found beside the installed
 * ones. Write and Read share one file in the test's temporary folder, and a later Write replaces
 * what an earlier one left. For the delay, sox and lv2apply compute the expected sound outside the
 * program.
 */
#include "sound/plugins/effect_plugin.h"

#include "sound/amplify.h"
#include "sound/limiter.h"
#include "support/command.h"
#include "support/memory_sound.h"
#include "support/sound_checks.h"
#include "support/temporary_folder.h"

#include <cstring>
#include <filesystem>
#include <fstream>
#include <gmock/gmock.h>
#include <random>

namespace {

constexpr const char* kDelay = "http://drobilla.net/plugins/mda/Delay";
constexpr const char* kSimulated = "urn:orvelle:test:effect";
constexpr uint32_t kFileType = 'test';

// SIMULATED_EFFECT stands between two raw strings, and the compiler joins the three. The bounds of
// "part" count in sample rates, so 0.5 allows 22050 at 44100 Hz, while the default of 2 is taken
// as it stands.
constexpr const char* kSimulatedDescription = R"(
@prefix doap: <http://usefulinc.com/ns/doap#> .
@prefix lv2: <http://lv2plug.in/ns/lv2core#> .
@prefix atom: <http://lv2plug.in/ns/ext/atom#> .
<urn:orvelle:test:effect>
    a lv2:Plugin ;
    lv2:binary <file://)" SIMULATED_EFFECT R"(> ;
    doap:name "Simulated" ;
    lv2:port [ lv2:index 0 ; a lv2:AudioPort , lv2:InputPort ; lv2:symbol "in" ; lv2:name "In" ] ,
        [ lv2:index 1 ; a lv2:AudioPort , lv2:OutputPort ; lv2:symbol "out" ; lv2:name "Out" ] ,
        [ lv2:index 2 ; a lv2:ControlPort , lv2:InputPort ; lv2:symbol "part" ; lv2:name "Part" ;
          lv2:default 2.0 ; lv2:minimum 0.0 ; lv2:maximum 0.5 ; lv2:portProperty lv2:sampleRate ] ,
        [ lv2:index 3 ; a lv2:ControlPort , lv2:OutputPort ; lv2:symbol "latency" ; lv2:name "Latency" ] ,
        [ lv2:index 4 ; a atom:AtomPort , lv2:OutputPort ; lv2:symbol "messages" ; lv2:name "Messages" ;
          lv2:portProperty lv2:connectionOptional ] .
)";

class Effects : public testing::Test {
protected:
    // Read when the first effect is looked for.
    static void SetUpTestSuite()
    {
        // Static, because LV2_PATH goes on naming this folder after the function has returned.
        static const TemporaryFolder folder;
        std::filesystem::create_directory(folder / "simulated.lv2");
        std::ofstream(folder / "simulated.lv2/manifest.ttl") << kSimulatedDescription;
        const std::string path = folder.Path() + ":" TEST_DATA "/plugins/lv2:/usr/lib/lv2";
        setenv("LV2_PATH", path.c_str(), 1);
    }

    // Hands an open writer to save and closes it afterwards. A failed ASSERT leaves this function
    // but not the test that called it.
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
    // One second of stereo with a different tone on each side, so that mixed-up sides would show.
    // The gain leaves room below full scale, as the limiter further down must not change what is
    // compared.
    OutputOf("cd " + m_folder.Path() +
             " && sox -n -r 44100 -c 2 -e float -b 32 in.wav synth 1 sine 300-900 sine 700 gain -9 && "
             "lv2apply -i in.wav -o out.wav -c fb_tone 0.9 " +
             kDelay);
    const std::vector<float> dry = Samples(OutputOf("sox " + m_folder / "in.wav" + " -t f32 -"));
    const std::vector<float> wet = Samples(OutputOf("sox " + m_folder / "out.wav" + " -t f32 -"));
    LEffectPlugin delay(kDelay);
    delay.SetParameter(3, 0.9);
    const LSoundSource source = LLimiterPlugin().CreateFilter(delay.CreateFilter(
        MakeSound(44100, 2, int64_t(dry.size()) / 2, [&](int64_t frame, int side) { return dry[frame * 2 + side]; })));
    for (const int64_t block : {1, 100, 8192, 20000}) {
        // The source is used again for each block size, so seeking has to clear the echoes of the
        // pass before, or they would sound at the beginning.
        source->Seek(0);
        std::vector<float> sound;
        while (sound.size() < wet.size()) {
            // The last piece is cut to what remains: of 44100 frames, blocks of 20000 take 20000,
            // 20000 and 4100.
            const std::vector<float> piece =
                ReadSound(source, std::min<int64_t>(block, (wet.size() - sound.size()) / 2));
            sound.insert(sound.end(), piece.begin(), piece.end());
        }
        EXPECT_LT(SoundDifference(sound, wet, 0, 2), 1e-5) << block;
        EXPECT_GT(SoundDifference(sound, dry, 0, 2), 0.1) << "it does something";
    }
}

TEST_F(Effects, FitAnyNumberOfSides)
{
    // Side n gets a single 1 in frame n, and the effect answers with 1 and, a frame later, 2. The
    // frames are (1,0,0), (2,1,0), (0,2,1) and (0,0,2). The effect has one input, so each side
    // needs a state of its own, or the answers would mix.
    const LSoundSource for_each =
        LEffectPlugin(kSimulated).CreateFilter(MakeSound(44100, 3, 100, [](int64_t frame, int side) {
            return float(frame == side);
        }));
    EXPECT_THAT(ReadSound(for_each, 4), testing::ElementsAre(1, 0, 0, 2, 1, 0, 0, 2, 1, 0, 0, 2));

    // Mono must come out exactly as the left side of two equal ones, hence the comparison without
    // tolerance.
    const auto delayed = [](int sides) {
        constexpr int64_t kLength = 30000;
        const LSoundSource sound =
            MakeSound(44100, sides, kLength, [](int64_t frame, int) { return std::sin(float(frame) / 10); });
        return ReadSound(LEffectPlugin(kDelay).CreateFilter(sound), kLength);
    };
    const std::vector<float> one = delayed(1), two = delayed(2);
    for (size_t i = 0; i < one.size(); i++)
        ASSERT_EQ(one[i], two[i * 2]) << "one side counts as two equal ones";
}

TEST_F(Effects, HaveValuesInTheirRange)
{
    LEffectPlugin effect(kSimulated);
    EXPECT_FLOAT_EQ(float(effect.GetParameter(0)->value), 2 / 22050.f) << "half of the rate is the most";
    const std::string state = effect.GetStatePreset().state;
    // What isn't a number or lies below the range becomes 0, and what lies above becomes 1. The
    // first pair fixes the type to which the braces after it convert.
    for (const auto& [value, expected] : {std::pair("nan", 0.), {"-7", 0.}, {"1e30", 1.}, {"22050", 1.}}) {
        std::string changed = state;
        // Replaces just the digit, so "value 2" becomes "value -7". Each round needs a fresh copy,
        // as the text sought is gone afterwards.
        changed.replace(changed.find("value 2") + strlen("value "), 1, value);
        EXPECT_TRUE(effect.ApplyPreset({"", changed}));
        EXPECT_EQ(effect.GetParameter(0)->value, expected) << value;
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

    // Loading must replace the effect itself and not just its values: an object made for a missing
    // one becomes the delay, and Reset then finds the delay's defaults.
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
    // What can't be created must still keep its kind, name and uri through a save; CreatePlugin
    // gives null for the first two.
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
    EXPECT_FALSE(LSoundPluginInfo::Find("http://drobilla.net/plugins/mda/Piano").IsAvailable()) << "it wants messages";

    Write([&](LSdfWriter& file) {
        // The qualified call goes past LAmplifyPlugin's own version and writes what the base class
        // stores.
        LAmplifyPlugin().LSoundPlugin::SaveSettings(file);
        file.WriteTextChunk(0x2004, missing.uri);
        file.BeginChunk(0x2005, LSdfKind::Bytes);
        // Nine bytes with a zero among them: taken as a C string, the state would end after "its".
        file.WriteBytes("its\0state", 9);
        file.EndChunk();
        file.WriteIntChunk(0x2006, 3);
        file.WriteTextChunk(0x2007, "Large Hall");
    });
    std::string before, after;
    ASSERT_TRUE(LReadFileBytes(m_folder / "settings", before));
    // Begins as another effect, so nothing of the delay may get into what is saved. The state of
    // the missing one has to come back byte for byte.
    LEffectPlugin effect(kDelay);
    Read([&](LSdfReader& file, LSdfChunkIterator chunk) { effect.LoadSettings(file, chunk); });
    Write([&](LSdfWriter& file) { effect.SaveSettings(file); });
    ASSERT_TRUE(LReadFileBytes(m_folder / "settings", after));
    EXPECT_EQ(after, before);
}

TEST_F(Effects, HavePresetsOfTheirOwnAndOfThePerson)
{
    LEffectPlugin delay(kDelay);
    ASSERT_EQ(delay.GetPresetCount(), 1);
    EXPECT_EQ(delay.GetPresetName(0), "Far Away");
    EXPECT_EQ(delay.GetCurrentPreset(), -1);
    delay.SelectPreset(0);
    EXPECT_EQ(delay.GetCurrentPreset(), 0);
    EXPECT_EQ(delay.GetStatePreset().name, "Far Away");
    for (const auto& [index, value] : {std::pair(2, 0.125), {3, 1.}, {4, 0.75}})
        EXPECT_EQ(delay.GetParameter(index)->value, value) << delay.GetParameter(index)->name;

    delay.SetParameter(2, 0.75);
    // An empty name or one with a slash is refused for saving and deleting alike; a single success
    // fails the check.
    for (const char* impossible : {"", "../outside", "a/b"})
        EXPECT_FALSE(delay.SavePresetAs(impossible) || delay.DeletePreset(impossible)) << impossible;
    EXPECT_TRUE(delay.SavePresetAs("Mine"));
    EXPECT_FALSE(delay.SavePresetAs("Mine")) << "no name replaces another";
    // Puts the defaults back, so that the 0.75 below has to come from the preset.
    delay.Reset();
    ASSERT_EQ(delay.ListPresets().size(), 1);
    EXPECT_EQ(delay.ListPresets()[0].name, "Mine");
    EXPECT_TRUE(delay.ApplyPreset(delay.ListPresets()[0]));
    EXPECT_FLOAT_EQ(float(delay.GetParameter(2)->value), 0.75f);
    EXPECT_EQ(delay.GetStatePreset().name, "Mine");
    EXPECT_TRUE(delay.GetStatePreset().GetPluginInfo().IsSame(delay.GetInfo()));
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
    // The first 200 rounds cut the file short, so round 50 keeps a quarter of it; the others keep
    // it whole. Up to three bytes are then overwritten. Nothing is expected of the values, loading
    // just has to return. The fixed seed makes a failure repeatable.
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

    // Containers within containers, none of them ended: a loader that called itself for each level
    // could run out of stack. The kind stands before them and must still be read.
    constexpr int kDepth = 100000;
    Write([](LSdfWriter& file) {
        file.WriteIntChunk(0x4001, LSoundPluginInfo::Effect);
        for (int i = 0; i < kDepth; i++)
            file.BeginChunk(0x4000, LSdfKind::Container);
    });
    LSoundPluginInfo info;
    Read([&](LSdfReader& file, LSdfChunkIterator chunk) { info.Load(file, chunk); });
    EXPECT_EQ(info.kind, LSoundPluginInfo::Effect);
}

TEST_F(Effects, AmplifyIsSetInPercent)
{
    LAmplifyPlugin amplify;
    EXPECT_EQ(amplify.GetCurrentPreset(), -1);
    amplify.SelectPreset(1);
    EXPECT_EQ(amplify.GetParameter(0)->value, 50);
    EXPECT_EQ(amplify.GetCurrentPreset(), 1);
    // Fractions of a percent count upwards, so 33.3 becomes 34. Whole percentages must still come
    // back unchanged, where a slight excess would show as one more.
    EXPECT_EQ(LAmplifyPlugin(0.333f).GetParameter(0)->value, 34);
    for (int percent = 1; percent <= 400; percent++) {
        LAmplifyPlugin set;
        set.SetParameter(0, percent);
        EXPECT_EQ(set.GetParameter(0)->value, percent);
    }
    Write([&](LSdfWriter& file) { amplify.SaveSettings(file); });
    LAmplifyPlugin loaded;
    Read([&](LSdfReader& file, LSdfChunkIterator chunk) { loaded.LoadSettings(file, chunk); });
    EXPECT_EQ(loaded.GetParameter(0)->value, 50);

    // Here 16777216, 2 to the power of 24, means a factor of one. The 50 percent loaded before has
    // to give way to it.
    Write([](LSdfWriter& file) { file.WriteIntChunk(0x2000, 16777216); }); // as older files have it
    Read([&](LSdfReader& file, LSdfChunkIterator chunk) { loaded.LoadSettings(file, chunk); });
    EXPECT_EQ(loaded.GetParameter(0)->value, 100);

    // The float is the factor itself, so 2 gives 200 percent.
    Write([](LSdfWriter& file) { file.WriteFloatChunk(0x1234, 2); }); // as still older ones do
    Read([&](LSdfReader&, LSdfChunkIterator chunk) { loaded.LoadOldSettings(chunk); });
    EXPECT_EQ(loaded.GetParameter(0)->value, 200);
}
