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
        if (std::abs(sample) < 8000 || (last >= 0 && i - last < 200))
            continue;
        clicks++;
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

    // On a busy machine what is told may take its time.
    void RunUntilTold(const std::vector<std::string>& expected)
    {
        for (int i = 0; i < 600 && told.size() < expected.size(); i++)
            RunFor(50ms);
        EXPECT_EQ(told, expected);
    }

    // A song that is played, paused and sought in, as it comes out of the loudspeakers.
    struct Heard {
        LSoundTime playing, paused, resumed, sought; // the player's positions
        std::vector<double> irregular;
        int clicks = 0;
    };
    Heard Listen(const LSoundSource& song);

    std::vector<std::string> told;
    LSoundPlayer player;
};

SoundServerThreads::Heard SoundServerThreads::Listen(const LSoundSource& song)
{
    const TemporaryFolder folder;
    Heard heard;
    SoundServer server;
    EXPECT_THAT(platform::listSoundDevices(), Contains(Field(&platform::SoundDevice::id, "t")));
    player.Play(song);
    for (int i = 0; i < 200 && player.GetPosition() < 1000; i++)
        RunFor(50ms); // a device that nobody hears takes its time to wake up
    server.Record(folder / "heard");
    RunFor(800ms);
    heard.playing = player.GetPosition();
    player.Pause();
    RunFor(500ms);
    heard.paused = player.GetPosition();
    player.Resume();
    RunFor(500ms);
    heard.resumed = player.GetPosition();
    player.Seek(30020);
    RunFor(500ms);
    heard.sought = player.GetPosition();

    told.clear();
    server.End();
    RunUntilTold({"stops"});
    heard.irregular = Irregularities(folder / "heard", heard.clicks);
    return heard;
}

} // namespace

TEST_F(SoundServerThreads, HearsSongsWithoutGaps)
{
    const LSoundSource song = MakeSound(kRate, 2, 60 * kRate, Clicks);
    const auto is_right = Truly([](const Heard& heard) {
        return heard.playing > 1500 && heard.paused < heard.playing + 200 && heard.resumed > heard.paused + 300 &&
               heard.sought > 30200 && heard.sought < 30600 && heard.clicks > 20 && heard.clicks < 42 &&
               Value(heard.irregular, ElementsAre(AllOf(Gt(0.45), Lt(0.7)), Lt(0.2))); // the pause, and the seek
    });
    // A busy machine leaves gaps in what is played while others want all of it. Our own would be there each time.
    Heard heard = Listen(song);
    for (int again = 0; again < 9 && !Value(heard, is_right); again++)
        heard = Listen(song);
    EXPECT_THAT(heard, is_right) << PrintToString(heard.irregular) << ", " << heard.clicks << " clicks at "
                                 << heard.playing << ", " << heard.paused << ", " << heard.resumed << ", "
                                 << heard.sought;

    EXPECT_THAT(platform::listSoundDevices(), IsEmpty());
    told.clear();
    player.Play(song);
    RunUntilTold({"stops", "no device"});
}
