#include "films/preview/video_frame_presenter.h"

#include <algorithm>
#include <utility>

static constexpr uint32_t kLongestWaitForFrame = 30000;
static constexpr int64_t kTimeIsToldEvery = 45;

// On a slow computer a late picture is left out, as long as some are to be seen.
static constexpr int64_t kLate = 40;
static constexpr int64_t kLongestWithoutPicture = 150;
static constexpr int64_t kTooLate = 500;

static constexpr int64_t kLongestLastPicture = 1000; // a film that was cut off has lost what comes then

void VideoFramePresenter::Seek(int64_t position)
{
    std::lock_guard guard(m_lock);
    m_seek = position;
    m_is_seeking = true;
    m_news = {};
    m_time.StandAt(position);
    m_has_wish.Set();
}

bool VideoFramePresenter::IsSeeking()
{
    std::lock_guard guard(m_lock);
    return m_is_seeking;
}

void VideoFramePresenter::SetPlaying(bool is_playing)
{
    std::lock_guard guard(m_lock);
    m_is_playing = is_playing;
    m_has_wish.Set();
}

VideoFramePresenter::News VideoFramePresenter::TakeNews()
{
    std::lock_guard guard(m_lock);
    m_player_knows = false;
    if (m_news.reached)
        m_is_seeking = false;
    return std::exchange(m_news, {});
}

void VideoFramePresenter::Tell(const News& news)
{
    std::lock_guard guard(m_lock);
    if (m_seek)
        return; // it is of a place where nobody wants to be any more
    if (news.reached)
        m_news.reached = news.reached;
    if (news.time)
        m_news.time = news.time;
    m_news.has_ended |= news.has_ended;
    m_news.has_failed |= news.has_failed;
    m_news.is_late |= news.is_late;
    if (!std::exchange(m_player_knows, true))
        LPostQueuedNotifyCode(m_player, 0);
}

std::optional<int64_t> VideoFramePresenter::TakeSeek()
{
    std::lock_guard guard(m_lock);
    m_has_wish.Reset();
    return std::exchange(m_seek, std::nullopt);
}

void VideoFramePresenter::WaitForWish(LTaskProgress& thread, uint32_t milliseconds)
{
    thread.WaitForSignal(m_has_wish, milliseconds);
}

void VideoFramePresenter::Run(LTaskProgress& thread)
{
    while (!thread.IsCancelled()) {
        if (const auto position = TakeSeek()) {
            GoTo(thread, *position);
            continue;
        }
        std::unique_lock guard(m_lock);
        const bool is_playing = m_is_playing;
        guard.unlock();
        is_playing ? PlayOn(thread) : WaitForWish(thread, kNoTimeLimit);
    }
    m_next.Clear();
    m_film = {};
    m_has_stopped.Set();
}

// A search is not given up for a newer one: while the mouse drags the position, pictures are to be seen.
void VideoFramePresenter::GoTo(LTaskProgress& thread, int64_t position)
{
    const bool is_found = m_film->Seek(position); // else the next picture is shown, and its time
    m_is_at_end = false;
    m_next.Clear();
    if (!ReadFrame(thread)) {
        if (!thread.IsCancelled())
            Tell({.reached = position, .time = position, .has_failed = m_film->HasError()});
        return;
    }
    // Behind the last picture that one stays.
    const int64_t reached = m_shown_at = is_found ? std::max(position, m_next.GetTime()) : m_next.GetTime();
    ShowNext();
    Tell({.reached = reached, .time = reached});
}

bool VideoFramePresenter::ReadFrame(LTaskProgress& thread)
{
    if (m_film->ReadFrame(thread, m_next, kLongestWaitForFrame))
        return true;
    m_next.Clear();
    m_is_at_end = true;
    return false;
}

void VideoFramePresenter::ShowNext()
{
    m_last_time = m_next.GetTime();
    m_view->PostImage(m_next.GetImage());
    m_next.Clear();
}

void VideoFramePresenter::PlayOn(LTaskProgress& thread)
{
    if (!m_next.IsValid() && !m_is_at_end && !ReadFrame(thread) && thread.IsCancelled())
        return;
    const int64_t longest = std::max(kLongestLastPicture, m_film->GetFrameLength());
    const int64_t due =
        m_is_at_end ? std::min(m_film->FindEndAfter(m_last_time), m_last_time + longest) : m_next.GetTime();
    const int64_t now = m_time.Now();
    if (IsWantedElsewhere())
        return; // the time is that of the other place already
    if (due > now) {
        WaitForWish(thread, uint32_t(std::min(due - now, kTimeIsToldEvery)));
        if (due - now > kTimeIsToldEvery)
            Tell({.time = m_time.Now()});
    } else if (!m_is_at_end) {
        if (now - due > kLate && now - m_shown_at < kLongestWithoutPicture) {
            m_last_time = due;
            m_next.Clear();
            return;
        }
        m_shown_at = now;
        ShowNext();
        Tell({.time = m_last_time, .is_late = now - due > kTooLate});
    } else {
        SetPlaying(false);
        Tell({.has_ended = !m_film->HasError(), .has_failed = m_film->HasError()});
    }
}

bool VideoFramePresenter::IsWantedElsewhere()
{
    std::lock_guard guard(m_lock);
    return m_seek.has_value();
}
