/*
 * Plays a song of regular clicks through LSoundPlayer into a sound server, records what the server
 * puts out, and finds gaps by measuring from click to click. Meanwhile RunFor runs the event loop
 * on the test's thread, and the player's notifications gather in told. The server is ended while
 * the song still plays, to see how the player takes it.
 */
#include "platform/audio/sound_devices.h"
#include "platform/base/loop.h"
#include "sound/sound_player.h"
#include "support/memory_sound.h"
#include "support/sound_server.h"

#include <chrono>
#include <fstream>
#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <iterator>
#include <thread>

using namespace testing;
using namespace std::chrono_literals;

namespace {

constexpr int32_t kRate = 44100;
constexpr int kPeriod = kRate / 20;

// Clicks twenty times a second.
float Clicks(int64_t frame, int)
{
    return frame % kPeriod == 0 ? 0.9f : 0;
}

// In seconds, where one click doesn't follow the other as it should.
std::vector<double> Irregularities(const std::string& path, int& clicks)
{
    std::ifstream file(path, std::ios::binary);
    const std::string bytes{std::istreambuf_iterator<char>(file), {}};
    std::vector<double> irregular;
    int64_t last = -1;
    clicks = 0;
    for (int64_t i = 0; i < int64_t(bytes.size() / 2); i++) {
        int16_t sample;
        memcpy(&sample, &bytes[i * 2], 2);
        // A click of 0.9 is about 29500 in 16 bits, so 8000 still finds it when it comes out
        // weaker. Loud samples less than 200 after a counted click, about 4.5 ms, belong to the
        // same one.
        if (std::abs(sample) < 8000 || (last >= 0 && i - last < 200))
            continue;
        clicks++;
        // Clicks lie 2205 samples apart; 45 samples, about 1 ms, are tolerated.
        if (last >= 0 && std::abs(i - last - kPeriod) > 45)
            irregular.push_back(double(i - last) / kRate);
        last = i;
    }
    return irregular;
}

struct SoundServerThreads : Test, LSoundPlayerNotify {
    SoundServerThreads() { player.SetNotify(this); }
    void OnStop() override { told.push_back("stops"); }
    void OnNoDevice() override { told.push_back("no device"); }

    void RunFor(std::chrono::milliseconds time)
    {
        using Clock = std::chrono::steady_clock;
        for (const auto end = Clock::now() + time; Clock::now() < end;)
            platform::runOnce(5);
    }

    std::vector<std::string> told;
    LSoundPlayer player;
};

} // namespace

TEST_F(SoundServerThreads, HearsSongsWithoutGaps)
{
    TemporaryFolder folder;
    const std::string heard = folder / "heard";
    const LSoundSource song = MakeSound(kRate, 2, 60 * kRate, Clicks);
    SoundServer server;
    EXPECT_THAT(platform::listSoundDevices(), Contains(Field(&platform::SoundDevice::id, "t")));
    player.Play(song);
    for (int i = 0; i < 200 && player.GetPosition() < 1000; i++)
        RunFor(50ms); // a device that nobody hears takes its time to wake up
    server.Record(heard);
    RunFor(800ms);
    const LSoundTime playing_at = player.GetPosition();
    EXPECT_THAT(playing_at, Gt(1500));

    player.Pause();
    RunFor(500ms);
    const LSoundTime paused_at = player.GetPosition();
    EXPECT_LT(paused_at, playing_at + 200);
    player.Resume();
    RunFor(500ms);
    EXPECT_GT(player.GetPosition(), paused_at + 300);
    // This lands 20 ms after the click at 30000, so the next one is 30 ms away and the seek
    // disturbs the rhythm.
    player.Seek(30020);
    RunFor(500ms);
    EXPECT_THAT(player.GetPosition(), AllOf(Gt(30200), Lt(30600)));

    server.End();
    RunFor(200ms);
    EXPECT_THAT(told, ElementsAre("stops"));
    EXPECT_THAT(platform::listSoundDevices(), IsEmpty());
    player.Play(song);
    RunFor(200ms);
    EXPECT_THAT(told, ElementsAre("stops", "stops", "no device"));

    int clicks = 0;
    // Two irregular intervals are expected: the pause of 500 ms, and the short one around the
    // seek. Some 1.8 seconds are played while recording, which makes about 36 clicks.
    EXPECT_THAT(Irregularities(heard, clicks), ElementsAre(AllOf(Gt(0.45), Lt(0.7)), Lt(0.2))) << "pause, seek";
    EXPECT_THAT(clicks, AllOf(Gt(20), Lt(42)));
}
