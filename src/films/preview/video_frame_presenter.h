#pragma once

#include "films/preview/playing_time.h"
#include "films/preview/thread_image_notify.h"
#include "foundation/threads/notifications.h"
#include "foundation/threads/task_progress.h"
#include "video/sources/video_source.h"

#include <memory>
#include <mutex>
#include <optional>

// Shows the pictures of a film when their time has come. A thread has the film for itself and hears from the main
// thread where to go and whether to play; neither waits for the other, so that a slow disc holds up no window.
class VideoFramePresenter {
public:
    VideoFramePresenter(const LVideoSource& film, std::shared_ptr<LThreadImageNotify> view, LNotifyAddress player)
        : m_film(film), m_view(std::move(view)), m_player(std::move(player))
    {
    }

    // On the main thread.
    void Seek(int64_t position); // the last one counts; its picture is shown also while nothing is played
    bool IsSeeking();            // or its news were not taken yet
    void SetPlaying(bool is_playing);
    LPlayingTime& Time() { return m_time; }

    // The player is told when there are some.
    struct News {
        std::optional<int64_t> reached = {}; // the position, or the next one that there is
        std::optional<int64_t> time = {};    // that is shown now
        bool has_ended = false;
        bool has_failed = false; // the rest can't be read
        bool is_late = false;    // the pictures don't keep up with the time
    };
    News TakeNews();

    void Run(LTaskProgress& thread); // until the thread is to stop; the film is let go then
    const LSignalObject& HasStopped() const { return m_has_stopped; }

private:
    std::optional<int64_t> TakeSeek();
    bool IsWantedElsewhere();
    void GoTo(LTaskProgress& thread, int64_t position);
    void PlayOn(LTaskProgress& thread);
    bool ReadFrame(LTaskProgress& thread); // false when there is no next one
    void ShowNext();
    void Tell(const News& news);
    void WaitForWish(LTaskProgress& thread, uint32_t milliseconds);

    LPlayingTime m_time;

    // The thread's.
    LVideoSource m_film;
    const std::shared_ptr<LThreadImageNotify> m_view;
    LVideoFrame m_next;
    int64_t m_last_time = 0;
    int64_t m_shown_at = 0;
    bool m_is_at_end = false; // of the frames; the last one is still to be seen

    const LNotifyAddress m_player;
    LSignalObject m_has_wish, m_has_stopped;
    std::mutex m_lock; // for what follows
    std::optional<int64_t> m_seek;
    bool m_is_seeking = false;
    bool m_is_playing = false;
    News m_news;
    bool m_player_knows = false; // that there are some
};
