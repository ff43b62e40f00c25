/*
 * Plays sounds through LSoundPlayer into a WAV file, which ORVELLE_SOUND names, and reads from the
 * file what would have been heard. Most sounds carry the number of the frame in each sample, so
 * StretchesIn can tell what was lost, repeated or played from the wrong place. RunFor and RunUntil
 * run the event loop on the test's thread, while the notifications fill told, last_position and
 * last_levels. Sources that are slow, growing or stuck show how the player copes with data that
 * comes late.
 */
#include "platform/base/loop.h"
#include "sound/levels.h"
#include "sound/sound_player.h"
#include "support/memory_sound.h"
#include "support/temporary_folder.h"

#include <atomic>
#include <chrono>
#include <cmath>
#include <fstream>
#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <thread>

using namespace testing;
using Clock = std::chrono::steady_clock;

namespace {

constexpr int32_t kRate = 44100;
// One step of 24 bits. A float holds multiples of it exactly up to 1, which is far more than the
// 882000 frames of the longest song here need.
constexpr float kUnit = 0x1p-23f;

// Every sample tells which frame it belongs to.
float Numbered(int64_t frame, int)
{
    // Counting from 1 keeps frame 0 apart from silence.
    return float(frame + 1) * kUnit;
}

std::vector<int32_t> ReadSamples(const std::string& path)
{
    std::ifstream file(path, std::ios::binary);
    const std::string bytes{std::istreambuf_iterator<char>(file), {}};
    constexpr size_t kHeader = 44;
    // The file may be missing, hold no more than its header or end within a sample; the result is
    // then empty or leaves the incomplete sample out.
    std::vector<int32_t> samples(bytes.size() > kHeader ? (bytes.size() - kHeader) / sizeof(int32_t) : 0);
    if (!samples.empty())
        memcpy(samples.data(), &bytes[kHeader], samples.size() * sizeof samples[0]);
    return samples;
}

// Undoes Numbered: a step of kUnit is about 256 in 32 bits, so 2560 is the tenth step and gives
// frame 9. Silence gives -1.
int64_t FrameOf(int32_t sample)
{
    return int64_t(std::round(sample / (2147483647. * kUnit))) - 1;
}

int64_t LastFrameIn(const std::string& path)
{
    std::ifstream file(path, std::ios::binary);
    file.seekg(-int(sizeof(int32_t)), std::ios::end);
    // Stays 0 where nothing can be read, which FrameOf turns into -1 like silence.
    int32_t sample = 0;
    file.read(reinterpret_cast<char*>(&sample), sizeof sample);
    return FrameOf(sample);
}

// A stretch of the sound without a gap.
struct Stretch {
    // The end is the frame after the last one, so frame 5 alone is 5 to 6.
    int64_t begin, end; // frames
    bool operator==(const Stretch&) const = default;
};

// GoogleTest finds this by its name and uses it in the messages of failed checks.
void PrintTo(const Stretch& stretch, std::ostream* out)
{
    *out << stretch.begin << " to " << stretch.end;
}

// Looks at the first channel of each frame. Silence ends a stretch, and so does a jump: the frames
// 0, 1, 2, silence, 3, 7 give 0 to 3, 3 to 4 and 7 to 8.
std::vector<Stretch> StretchesIn(const std::string& path, int channels = 2)
{
    std::vector<Stretch> stretches;
    const std::vector<int32_t> samples = ReadSamples(path);
    bool follows = false;
    for (size_t i = 0; i < samples.size(); i += channels) {
        const int64_t frame = FrameOf(samples[i]);
        if (frame < 0) {
            follows = false;
            continue;
        }
        // Testing follows first keeps back() from being called while there is no stretch yet.
        if (!follows || stretches.back().end != frame)
            stretches.push_back({frame, frame});
        stretches.back().end++;
        follows = true;
    }
    return stretches;
}

class SoundPlayerThreads : public Test, public LSoundPlayerNotify {
protected:
    SoundPlayerThreads()
    {
        setenv("ORVELLE_SOUND", m_file.c_str(), 1);
        player.SetNotify(this);
    }
    ~SoundPlayerThreads() override { unsetenv("ORVELLE_SOUND"); }

    void OnPlay() override { told.push_back("plays"); }
    void OnStop() override { told.push_back("stops"); }
    void OnNoDevice() override { told.push_back("no device"); }
    void OnPosition(LSoundTime position) override { last_position = position; }
    void OnLevels(const LLevels& levels) override { last_levels = levels; }

    void RunFor(std::chrono::milliseconds time)
    {
        for (const auto end = Clock::now() + time; Clock::now() < end;)
            platform::runOnce(5);
    }
    // Gives up after 20 seconds. The condition is asked once more at the end, so the result tells
    // whether it holds and not whether time was left.
    template<class Condition>
    bool RunUntil(Condition condition)
    {
        for (const auto end = Clock::now() + std::chrono::seconds(20); !condition() && Clock::now() < end;)
            platform::runOnce(20);
        return condition();
    }

    TemporaryFolder m_folder;
    const std::string m_file = m_folder / "heard.wav";
    LSoundPlayer player;
    std::vector<std::string> told;
    LSoundTime last_position = -1;
    LLevels last_levels;
};

using namespace std::chrono_literals;

} // namespace

TEST_F(SoundPlayerThreads, LosesNothingWherePersonsPauseAndComeBack)
{
    const LSoundSource song = MakeSound(kRate, 2, 20 * kRate, Numbered, 0.5f);
    ASSERT_TRUE(player.Play(song));
    RunFor(300ms);
    player.Pause();
    RunFor(50ms);
    const LSoundTime paused_at = player.GetPosition();
    // After 50 ms to settle, neither the position nor the file may move while the player is
    // paused.
    const size_t size = ReadSamples(m_file).size();
    RunFor(100ms);
    EXPECT_EQ(player.GetPosition(), paused_at);
    EXPECT_EQ(ReadSamples(m_file).size(), size);
    player.Resume();
    RunFor(200ms);

    player.Pause();
    player.Seek(10000);
    RunFor(100ms);
    EXPECT_EQ(player.GetPosition(), 10000);
    EXPECT_TRUE(player.IsPaused());
    player.Resume();
    RunFor(200ms);
    // Has to be asked before Stop, which puts the position back to 0.
    const LSoundTime stopped_at = player.GetPosition();
    EXPECT_TRUE(player.Stop());
    EXPECT_EQ(player.GetPosition(), 0);
    RunFor(50ms);
    const std::vector<Stretch> heard = StretchesIn(m_file);
    // Pause and resume must leave one unbroken stretch of about 300 + 200 ms, without even silence
    // in it. The second one begins with the very frame that was sought.
    ASSERT_EQ(heard.size(), 2);
    EXPECT_EQ(heard[0].begin, 0);
    EXPECT_NEAR(double(heard[0].end), 0.5 * kRate, 0.2 * kRate);
    EXPECT_EQ(heard[1].begin, 10 * kRate);
    EXPECT_NEAR(double(heard[1].end), double(LMsToSamples(stopped_at, kRate)), 0.04 * kRate);

    ASSERT_TRUE(player.Play(song, 19800));
    EXPECT_TRUE(RunUntil([&] { return !player.IsPlaying(); }));
    EXPECT_EQ(last_position, 20000);
    EXPECT_EQ(StretchesIn(m_file).back(), (Stretch{LMsToSamples(19800, kRate), 20 * kRate}));
    EXPECT_THAT(told, ElementsAre("plays", "stops", "plays", "stops"));
}

TEST_F(SoundPlayerThreads, GoesOnWhereItWasStopped)
{
    const LSoundSource song = MakeSound(kRate, 2, 20 * kRate, Numbered, 0.5f);
    LSoundTime position = 0;
    for (int i = 0; i < 21; i++) {
        ASSERT_TRUE(player.Play(song, position));
        // Lengths from 20 to 29 ms make the stops fall at different places.
        RunFor(std::chrono::milliseconds(20 + i % 10));
        position = player.GetPosition();
        player.Stop();
    }
    const std::vector<Stretch> heard = StretchesIn(m_file);
    int64_t heard_twice = 0;
    for (size_t i = 1; i < heard.size(); i++) {
        EXPECT_LE(heard[i].begin, heard[i - 1].end) << "something is left out";
        // Frames that come again between one round and the next. A little is allowed, as a
        // position in whole milliseconds can't name a frame exactly: 3 ms a round, 2778 frames in
        // all.
        heard_twice += heard[i - 1].end - heard[i].begin;
    }
    EXPECT_LE(heard_twice, 21 * kRate * 3 / 1000);
}

TEST_F(SoundPlayerThreads, TellsThePositionThatIsHeard)
{
    player.Play(MakeSound(kRate, 2, 20 * kRate, Numbered, 0.5f));
    double largest = 0;
    for (LSoundTime place : {0, 7000, 3000}) {
        player.Seek(place);
        RunFor(150ms);
        for (int i = 0; i < 10; i++) {
            RunFor(7ms);
            const LSoundTime before = player.GetPosition();
            const auto heard = double(LSamplesToMs(LastFrameIn(m_file), kRate));
            const LSoundTime after = player.GetPosition();
            // The file is read between two questions for the position, so what is heard may lie
            // anywhere between the answers. With 100 before, 90 heard and 101 after, the player is
            // 10 ms ahead.
            largest = std::max({largest, double(before) - heard, heard - double(after)});
        }
    }
    EXPECT_LE(largest, 40);
}

namespace {

// Each block takes longer than it lasts at first, as from a disc that starts to turn.
class SlowSound : public MemorySound {
public:
    SlowSound() : MemorySound(kRate, 2, kRate / 2, Numbered) {}
    void Read(float* buffer, int64_t frames) override
    {
        if (GetPosition() < kRate / 10)
            std::this_thread::sleep_for(60ms);
        MemorySound::Read(buffer, frames);
    }
};

// Half of it is there; the rest comes while it is played.
class GrowingSound : public MemorySound {
public:
    GrowingSound() : MemorySound(kRate, 2, kRate / 4, Numbered) {}
    // Begins with 11025 frames and gets 2205 with each wait, so after five waits it has 22050 and
    // is complete. A wait of 30 ms brings 50 ms of sound, so it grows faster than it is played.
    bool IsPending() const override { return m_length < kRate / 2; }
    void WaitForData(uint32_t) override
    {
        std::this_thread::sleep_for(30ms);
        m_length += kRate / 20;
    }
};

} // namespace

TEST_F(SoundPlayerThreads, PlaysEverySoundToItsEnd)
{
    struct Case {
        const char* name;
        LSoundSource sound;
        int channels;
        int64_t frames;
    };
    for (const Case& c : {
             Case{"slow", LSoundSource(std::make_shared<SlowSound>()), 2, kRate / 2},
             Case{"growing", LSoundSource(std::make_shared<GrowingSound>()), 2, kRate / 2},
             Case{"10 ms", MakeSound(kRate, 2, kRate / 100, Numbered), 2, kRate / 100},
             Case{"nothing", MakeSound(kRate, 2, 0, Numbered), 2, 0},
             Case{"6,000 Hz mono", MakeSound(6000, 1, 1500, Numbered), 1, 1500},
             Case{"192,000 Hz, 8 channels", MakeSound(192000, 8, 30000, Numbered), 8, 30000},
         }) {
        SCOPED_TRACE(c.name);
        // What the case before has left must not count for this one.
        remove(m_file.c_str());
        ASSERT_TRUE(player.Play(c.sound));
        ASSERT_TRUE(RunUntil([&] { return !player.IsPlaying(); }));
        EXPECT_EQ(last_position, LSamplesToMs(c.frames, c.sound->GetSampleRate()));
        int64_t next = 0;
        for (const Stretch& stretch : StretchesIn(m_file, c.channels)) { // silence may come between
            EXPECT_EQ(stretch.begin, next);
            next = stretch.end;
        }
        // For the empty sound there are no stretches, and next is still 0.
        EXPECT_EQ(next, c.frames);
    }
}

TEST_F(SoundPlayerThreads, KeepsFullScaleFullScale)
{
    // The lowest sample of 16 bits is a little below -1.
    const auto square = [](int64_t frame, int) { return frame / 50 % 2 ? -32768 / 32767.f : 1.f; };
    // Both levels must stop at the ends of the range instead of wrapping around. This is easily
    // missed, as 2147483647 becomes 2147483648 in a float, which no int32_t can hold.
    player.Play(MakeSound(kRate, 1, 4410, square, kSoundFullScale));
    ASSERT_TRUE(RunUntil([&] { return !player.IsPlaying(); }));
    const std::vector<int32_t> samples = ReadSamples(m_file);
    // Silence may come before the sound, so counting begins with the first sample that isn't 0.
    const auto first = std::ranges::find_if(samples, [](int32_t sample) { return sample != 0; }) - samples.begin();
    ASSERT_GE(int64_t(samples.size()), first + 4410);
    for (int i = 0; i < 4410; i++)
        ASSERT_EQ(samples[first + i], i / 50 % 2 ? INT32_MIN : INT32_MAX) << i;
}

TEST_F(SoundPlayerThreads, TellsHowLoudEachChannelIs)
{
    const auto left_only = [](int64_t frame, int channel) { return channel ? 0 : Tone(441, kRate, 1)(frame, 0); };
    player.Play(MakeSound(kRate, 2, kRate, left_only, 0.5f));
    EXPECT_TRUE(RunUntil([&] { return !last_levels.empty() && last_levels[0] > 0; }));
    RunFor(100ms);
    EXPECT_THAT(last_levels, ElementsAre(AnyOf(11, 12), -127));
}

namespace {

class HangingSound : public MemorySound {
public:
    HangingSound() : MemorySound(kRate, 2, 20 * kRate, Numbered) {}
    void Read(float* buffer, int64_t frames) override
    {
        while (!goes_on)
            std::this_thread::sleep_for(10ms);
        MemorySound::Read(buffer, frames);
    }
    // Atomic, as the test sets it while another thread may be waiting in Read.
    std::atomic<bool> goes_on = false;
};

} // namespace

TEST_F(SoundPlayerThreads, LeavesASourceThatDoesNotAnswer)
{
    // The test keeps its own reference, to let the source go on after the player has given it up.
    const auto hanging = std::make_shared<HangingSound>();
    player.Play(LSoundSource(hanging));
    RunFor(50ms);
    const auto start = Clock::now();
    player.Seek(5000);
    EXPECT_LT(Clock::now() - start, 100ms);
    // False tells that the source didn't answer. Stop has to give up waiting, for both times are
    // measured from before the seek.
    EXPECT_FALSE(player.Stop());
    EXPECT_LT(Clock::now() - start, 900ms);
    ASSERT_TRUE(player.Play(MakeSound(kRate, 2, kRate / 10, Numbered)));
    hanging->goes_on = true; // it must not be heard now
    EXPECT_TRUE(RunUntil([&] { return !player.IsPlaying(); }));
    EXPECT_EQ(StretchesIn(m_file).back(), (Stretch{0, kRate / 10}));
}

TEST_F(SoundPlayerThreads, StandQuickHands)
{
    // Every third round takes the second song, which lasts just 20 ms. From round 3 on it is
    // started beyond its end, there at 30 ms.
    const LSoundSource songs[] = {
        MakeSound(kRate, 2, 20 * kRate, Numbered, 0.5f), MakeSound(kRate, 2, kRate / 50, Numbered, 16)};
    std::atomic<bool> is_done = false;
    std::thread picture([&] { // follows the sound
        while (!is_done)
            player.GetPosition();
    });
    for (int i = 0; i < 100; i++) {
        player.Play(songs[i % 3 == 0], i * 10, i % 5 == 0);
        if (i % 2)
            player.Seek(i * 7 % 20000);
        if (i % 7 == 0)
            player.Resume();
        for (int events = i % 4; events > 0; events--)
            platform::runOnce(3);
        // Where this is left out, the next Play has to end the sound before it, and the last round
        // needs the Stop after the loop.
        if (i % 3)
            player.Stop();
    }
    is_done = true;
    picture.join();
    player.Stop();
    // However a sound ends, by itself, by Stop or by the next Play, it must be told once that it
    // plays and once that it stops.
    EXPECT_EQ(std::ranges::count(told, "plays"), 100);
    EXPECT_EQ(std::ranges::count(told, "stops"), 100);
}

TEST_F(SoundPlayerThreads, SayWhenThereIsNoDevice)
{
    unsetenv("ORVELLE_SOUND");
    // Without the file the player turns to a device, and nobody listens at this socket in the
    // temporary folder.
    setenv("PULSE_SERVER", ("unix:" + m_folder / "nobody").c_str(), 1);
    const auto start = Clock::now();
    // Play still succeeds; that there is no device is told later, from the event loop.
    ASSERT_TRUE(player.Play(MakeSound(kRate, 2, kRate, Numbered)));
    EXPECT_TRUE(RunUntil([&] { return !player.IsPlaying(); }));
    EXPECT_LT(Clock::now() - start, 1s);
    unsetenv("PULSE_SERVER");
    EXPECT_THAT(told, ElementsAre("plays", "stops", "no device"));
    EXPECT_FALSE(player.Play(LSoundSource(kSoundCorrupt)));
}
