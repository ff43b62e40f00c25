/*
 * Plays generated films in a VideoPreviewPlayer and compares three signs of where it is: the time
 * told to the listener, the time coded in the picture and the time coded in the last sample of the
 * sound file. The fixture receives the first two through its callbacks and keeps them in shown and
 * picture, for which the tests wait with WaitFor. NumberedFilm can be slowed, blocked or kept from
 * seeking while it is being played.
 */
#include "films/preview/video_preview_player.h"

#include "support/desktop.h"
#include "support/memory_sound.h"
#include "support/temporary_folder.h"

#include <atomic>
#include <fstream>
#include <gmock/gmock.h>
#include <thread>

using namespace testing;

namespace {

constexpr int kFrameTime = 40; // milliseconds
constexpr int kRate = 1000;    // of the sound: a frame for each millisecond
constexpr float kUnit = 0x1p-23f;

// Each picture tells its time in the blue and green of its pixels.
class NumberedFilm : public LVideoSourceBase {
public:
    explicit NumberedFilm(int64_t duration)
    {
        m_duration = duration;
        m_description = {LImageFormat(LPixelFormat::BGRA32, 16, 16), 1000. / kFrameTime, 1000. / kFrameTime};
    }

    bool ReadFrame(LTaskProgress& progress, LVideoFrame& frame, uint32_t) override
    {
        if (is_stuck) {
            progress.WaitForCancel();
            return false;
        }
        // The delay is taken once: exchange clears it, so the next read is slow and those after it
        // are not.
        std::this_thread::sleep_for(std::chrono::milliseconds(time_to_seek.exchange(0)));
        if (m_next >= m_duration)
            return false;
        frame.GetImage().Create(m_description.format);
        frame.GetImage().FillColor(0xFF000000 | uint32_t(m_next));
        frame.SetTime(m_next);
        // Returns to the regular picture times after a seek between two of them: 20010 is followed
        // by 20040, not 20050.
        m_next = m_next / kFrameTime * kFrameTime + kFrameTime;
        return true;
    }
    bool Seek(int64_t time) override
    {
        if (!can_seek)
            return false;
        // A time beyond the end gives the last picture, 960 in a film of 1000 ms.
        m_next = std::min(time, m_duration - kFrameTime);
        seeks++;
        return true;
    }

    // Atomic because a test sets them while the player may be reading on another thread.
    std::atomic<int> time_to_seek = 0;
    std::atomic<int> seeks = 0;
    std::atomic<bool> is_stuck = false;
    std::atomic<bool> can_seek = true;

private:
    int64_t m_next = 0;
};

// What was heard last, in milliseconds of the film; -1: silence.
int64_t LastHeard(const std::string& path)
{
    std::ifstream file(path, std::ios::binary);
    file.seekg(-int(sizeof(int32_t)), std::ios::end);
    int32_t sample = 0;
    file.read(reinterpret_cast<char*>(&sample), sizeof sample);
    // Undoes the coding in Open: frame 20010 is 20011 units, about 20011 * 256 as a 32-bit sample,
    // and comes back as 20010. The one that is added there keeps frame 0 apart from silence. If no
    // sample can be read, the value stays 0 and gives -1 too.
    return int64_t(std::round(sample / (2147483647. * kUnit))) - 1;
}

class PlayerThreads : public Test, public FramePresenterListener, private LQueuedNotifyDataHandler {
protected:
    PlayerThreads()
    {
        // LastHeard reads this same file. Members are made before this body runs, so the player
        // already exists here, but has no film open yet.
        setenv("ORVELLE_SOUND", sound_file.c_str(), 1);
        pictures->Enable();
        pictures->SetViewSize({16, 16});
    }

    void Open(int64_t length, int64_t length_of_sound)
    {
        source = std::make_shared<NumberedFilm>(length);
        const LSoundSource sound = length_of_sound == 0
                                       ? LSoundSource()
                                       : LSoundSource(std::make_shared<MemorySound>(kRate, uint8_t(1), length_of_sound,
                                             [](int64_t frame, int) { return float(frame + 1) * kUnit; }));
        ASSERT_TRUE(player.Open(LVideoSource(source), sound));
    }

    void OnFrameShown(int64_t time) override
    {
        shown = time;
        times.push_back(time);
    }
    void OnEnded() override { ended++; }
    void OnReadStopped() override { failed++; }
    void OnNotifyData(int32_t, const void*, int64_t) override
    {
        // The lower 24 bits hold the time; the mask takes off the alpha.
        if (LShownPicture taken; pictures->TakePicture(taken) && taken.image->IsValid())
            picture = int64_t(*reinterpret_cast<const uint32_t*>(std::as_const(*taken.image).GetData()) & 0xFFFFFF);
    }

    bool WaitFor(const std::function<bool()>& condition) { return desktop::waitUntil(condition); }

    const TemporaryFolder folder;
    const std::string sound_file = folder.Path() + "/heard.wav";
    const std::shared_ptr<LThreadImageNotify> pictures = std::make_shared<LThreadImageNotify>(Address());
    std::shared_ptr<NumberedFilm> source;
    int64_t shown = -1, picture = -1;
    std::vector<int64_t> times;
    int ended = 0, failed = 0;
    // Declared last, so that it is destroyed before the members that its reports write to.
    VideoPreviewPlayer player{pictures, *this};
};

TEST_F(PlayerThreads, PictureTimeAndSoundAgree)
{
    Open(60'000, 60'000);
    EXPECT_TRUE(WaitFor([&] { return picture == 0; }));
    const auto agree_from = [&](int64_t from) {
        // The upper limit keeps out a time from before the seek: 40000 must not pass for one after
        // 5000.
        EXPECT_TRUE(WaitFor([&] { return shown >= from + 300 && shown < from + 1000; })) << from << ", " << shown;
        EXPECT_NEAR(shown, picture, kFrameTime);
        EXPECT_NEAR(LastHeard(sound_file), shown, 2 * kFrameTime); // a device is some milliseconds ahead
    };
    player.Play();
    agree_from(0);
    player.Seek(20'010);
    agree_from(20'010);
    player.Pause();
    desktop::handleEvents();
    const int64_t stands_at = shown;
    player.Seek(40'000);
    EXPECT_TRUE(WaitFor([&] { return picture == 40'000 && shown == 40'000; })) << stands_at;
    player.Seek(5'000);
    player.Play();
    agree_from(5'000);
}

TEST_F(PlayerThreads, GoesWhereItIsWantedLast)
{
    Open(60'000, 0);
    EXPECT_TRUE(WaitFor([&] { return picture == 0; }));
    source->time_to_seek = 100;
    const int before = source->seeks;
    times.clear();
    // Fifty seeks are asked for in a row, but at most three may reach the film: the others are
    // dropped in favour of later ones.
    for (int64_t position = 1000; position <= 50'000; position += 1000)
        player.Seek(position);
    EXPECT_TRUE(WaitFor([&] { return picture == 50'000 && shown == 50'000; }));
    EXPECT_LE(source->seeks - before, 3);
    EXPECT_THAT(times, ElementsAre(50'000)) << "the position never jumps back to one that was left";
}

TEST_F(PlayerThreads, TellsTheTimeOfThePictureWhereAFilmCantBeSought)
{
    Open(60'000, 0);
    EXPECT_TRUE(WaitFor([&] { return picture == 0; }));
    source->can_seek = false;
    player.Seek(20'000);
    // The refused seek leaves the film where it was, so the next picture is the one at 40, and
    // that time must be told, not the 20000 asked for.
    EXPECT_TRUE(WaitFor([&] { return picture == kFrameTime && shown == kFrameTime; })) << shown;
}

TEST_F(PlayerThreads, PlaysOnWhenTheSoundIsShorter)
{
    Open(1'000, 300);
    player.Play();
    EXPECT_TRUE(WaitFor([&] { return ended == 1; })) << shown;
    EXPECT_EQ(picture, 960);
    EXPECT_FALSE(player.IsPlaying());
    player.Seek(0);
    player.Play();
    EXPECT_TRUE(WaitFor([&] { return ended == 2; })) << "it can be seen again";
}

TEST_F(PlayerThreads, ClosesInEveryState)
{
    for (const int state : {0, 1, 2, 3, 4}) {
        Open(60'000, 60'000);
        if (state > 0)
            player.Play();
        if (state == 2)
            WaitFor([&] { return shown > 0; });
        if (state == 3)
            player.Seek(30'000);
        if (state == 4) {
            // The next read waits until it is cancelled, so closing has to cancel it to get the
            // film back.
            source->is_stuck = true;
            player.Seek(10'000);
        }
        player.Close();
        EXPECT_EQ(source.use_count(), 1) << "nobody holds the film any more, " << state;
        // Reports sent before closing may still be queued; none of them may arrive now.
        times.clear();
        desktop::handleEvents();
        EXPECT_THAT(times, IsEmpty());
    }
}

} // namespace
