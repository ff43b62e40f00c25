/*
 * Converts songs on several threads and hands them to the caller's thread in list order.
 * ConvertSongs fills a shared Work and starts the Mp3Makers, which pick songs under its lock,
 * while TakeSongs waits for each song in turn. A song that needs converting is its maker's until
 * is_ready is set, and then the caller's. What a maker reports is kept in its song, and the
 * caller's thread passes it on.
 */
#include "compilation/mp3_conversion.h"

#include "discrec/writejobs/mp3_file.h"
#include "foundation/files/paths.h"
#include "foundation/threads/run_or_leave.h"
#include "foundation/threads/thread.h"
#include "platform/base/volumes.h"
#include "platform/optical/drives.h"

#include <algorithm>
#include <list>
#include <memory>
#include <mutex>
#include <thread>

namespace {

struct Work {
    struct Song : ConvertedSong { // its maker's alone until it is ready
        double fraction = 0;
        bool is_ready = false;
        std::string told; // to the person, beside the error
    };

    std::vector<Song> songs;
    int level = 0;

    std::mutex lock; // for what follows, and for how far the songs are
    size_t next = 0;
    LSignalObject one_is_ready;
};

class Mp3Maker : public LThread {
public:
    explicit Mp3Maker(Work& work) : m_work(work) {}
    ~Mp3Maker() override { StopAndWait(); }

private:
    void Run() override
    {
        while (!IsCancelled() && TakeNext()) {
            m_song->result = MakeMp3File(*this, m_song->track, m_work.level, m_song->error);
            // Result, error and told were written without the lock. Setting is_ready under it is
            // what hands them over: WaitForSong reads is_ready under the same lock before it
            // touches them.
            const std::lock_guard guard(m_work.lock);
            m_song->fraction = 1;
            m_song->is_ready = true;
            m_work.one_is_ready.Set();
        }
    }
    bool TakeNext()
    {
        const std::lock_guard guard(m_work.lock);
        while (m_work.next < m_work.songs.size() && m_work.songs[m_work.next].is_ready)
            m_work.next++;
        if (m_work.next == m_work.songs.size())
            return false;
        m_song = &m_work.songs[m_work.next++];
        return true;
    }

    void SetProgress(double fraction) override
    {
        const std::lock_guard guard(m_work.lock);
        // The bar never goes back: at 0.4, a report of 0.2 leaves 0.4, and 1.2 counts as 1.
        m_song->fraction = std::clamp(fraction, m_song->fraction, 1.0);
    }
    void ShowError(std::string_view text) override { m_song->told += text; }

    Work& m_work;
    Work::Song* m_song = nullptr;
};

// A drive that goes to and fro between the songs of a disc takes far longer than one processor.
bool HasToReadOneByOne(LTaskProgress& progress, const std::vector<LAudioCDTrack>& songs)
{
    const auto is_slow = [](const LAudioCDTrack& song) {
        return platform::isOnFtpServer(song.path) || !platform::opticalDriveOf(song.path).empty();
    };
    // No answer counts as not slow, and the songs are then read side by side.
    return LFindOrLeave(progress, [songs, is_slow](LTaskProgress&) {
        return std::ranges::any_of(songs, is_slow);
    }).value_or(false);
}

LTaskResult WaitForSong(LTaskProgress& progress, Work& work, const Work::Song& song)
{
    constexpr uint32_t kBetweenLooks = 100;
    for (;;) {
        // Reset comes before the look at is_ready. After it, a song that got ready in between
        // would lose its signal and be noticed only when the wait runs out.
        work.one_is_ready.Reset();
        double all = 0;
        {
            const std::lock_guard guard(work.lock);
            if (song.is_ready)
                return song.result;
            for (const Work::Song& each : work.songs)
                all += each.fraction;
        }
        progress.SetProgress(all / work.songs.size());
        if (progress.WaitForSignal(work.one_is_ready, kBetweenLooks) == LWaitResult::Cancelled)
            return LTaskResult::Cancelled;
    }
}

LTaskResult TakeSongs(LTaskProgress& progress, Work& work, const std::function<LTaskResult(ConvertedSong& song)>& take)
{
    for (Work::Song& song : work.songs) {
        progress.SetTextF(0, "Converting %s...", LGetFileTitle(song.track.path));
        if (WaitForSong(progress, work, song) == LTaskResult::Cancelled)
            return LTaskResult::Cancelled;
        if (!song.told.empty())
            progress.ShowError(song.told);
        if (const LTaskResult taken = take(song); taken != LTaskResult::Done)
            return taken;
    }
    return LTaskResult::Done;
}

} // namespace

LTaskResult ConvertSongs(LTaskProgress& progress, const std::vector<LAudioCDTrack>& songs, int level,
    const std::function<LTaskResult(ConvertedSong& song)>& take)
{
    constexpr size_t kMost = 16; // each has files open
    if (songs.empty())
        return LTaskResult::Done;
    const size_t processors = HasToReadOneByOne(progress, songs) ? 1 : std::thread::hardware_concurrency();
    Work work;
    work.level = level;
    // All songs are in the vector before the first maker starts: makers keep pointers into it,
    // which a growing vector would break.
    for (const LAudioCDTrack& track : songs) {
        Work::Song& song = work.songs.emplace_back();
        song.track = track;
        if (HasMp3File(track, level)) {
            song.result = LTaskResult::Done;
            song.fraction = 1;
            song.is_ready = true;
        }
    }

    progress.SetDeterminate();
    progress.SetText("Please wait...", 1);
    std::list<Mp3Maker> makers;
    bool has_makers = false;
    // From 1 to 16 makers, but no more than songs: 8 processors and 3 songs give 3.
    // hardware_concurrency may be 0, which counts as 1.
    for (size_t i = 0; i < std::clamp<size_t>(processors, 1, std::min(kMost, songs.size())); i++)
        has_makers |= makers.emplace_back(work).Start();
    for (size_t i = 0; !has_makers && i < songs.size(); i++)
        work.songs[i].is_ready = true; // the system gives no thread: they have failed
    const LTaskResult result = TakeSongs(progress, work, take);
    // All are asked to stop before the destructors wait for one after the other. The makers are
    // declared after work, so they are gone before it is.
    for (Mp3Maker& maker : makers)
        maker.RequestStop();
    return result;
}
