/*
 * Couples a thread that presents the pictures with a sound player, and keeps both on one playing
 * time. Open starts the thread and asks for the first picture; Play and Seek then wait until the
 * presenter reports that the place is reached, and Start lets sound and time run from there. Where
 * no sound can be played, the time runs alone. News from the presenter arrives in OnNotifyData,
 * which acts on it before it tells the listener.
 */
#include "films/preview/video_preview_player.h"

#include "foundation/threads/detached_thread.h"
#include "platform/ui/power.h"

#include <utility>

namespace {

class PresenterThread : public LThread {
public:
    explicit PresenterThread(std::shared_ptr<VideoFramePresenter> presenter) : m_presenter(std::move(presenter)) {}
    ~PresenterThread() override { StopAndWait(); }

private:
    void Run() override { m_presenter->Run(*this); }

    const std::shared_ptr<VideoFramePresenter> m_presenter;
};

// One film is played at a time. A thread that a disc holds up when its film is closed is left to itself.
LDetachedThreadList& Threads()
{
    // Created once and not destroyed, so a thread that is still held up can outlast the player,
    // and no destructor has to wait for it at exit.
    static auto& threads = *new LDetachedThreadList;
    return threads;
}

constexpr uint32_t kLongestWaitForThread = 500;

} // namespace

VideoPreviewPlayer::VideoPreviewPlayer(std::shared_ptr<LThreadImageNotify> view, FramePresenterListener& listener)
    : m_view(std::move(view)), m_listener(listener)
{
    m_sound_player.SetNotify(this);
}

bool VideoPreviewPlayer::Open(const LVideoSource& film, const LSoundSource& sound)
{
    Close();
    if (!film.IsValid())
        return false;
    const auto presenter = std::make_shared<VideoFramePresenter>(film, m_view, Address());
    presenter->Seek(0);
    if (!Threads().Start(std::make_unique<PresenterThread>(presenter)))
        return false;
    // Stored after the thread has started: if that fails, m_presenter stays null and the other
    // methods treat the player as closed.
    m_presenter = presenter;
    m_sound = sound;
    return true;
}

void VideoPreviewPlayer::Close()
{
    // Has to come before the exchange, since Pause still uses m_presenter while the film plays.
    Pause();
    const auto presenter = std::exchange(m_presenter, nullptr);
    if (!presenter)
        return;
    Threads().RequestStopAll();
    m_sound_player.Stop();
    m_sound.Reset();
    presenter->HasStopped().Wait(kLongestWaitForThread);
}

void VideoPreviewPlayer::Play()
{
    if (!m_presenter || m_is_playing)
        return;
    m_is_playing = true;
    m_awake = platform::preventIdleSleep("Playing a film");
    m_presenter->SetPlaying(true);
    // During a seek the start is left to OnNotifyData, once the place is reached.
    if (!m_presenter->IsSeeking())
        Start();
}

void VideoPreviewPlayer::Pause()
{
    if (!std::exchange(m_is_playing, false))
        return;
    m_presenter->SetPlaying(false);
    m_presenter->Time().Stop();
    m_sound_player.Pause();
    m_awake.reset();
}

// The sound waits at the new place until its picture is there.
void VideoPreviewPlayer::Seek(int64_t position)
{
    if (!m_presenter)
        return;
    m_presenter->Seek(position);
    m_sound_player.Pause();
    m_sound_player.Seek(position);
}

void VideoPreviewPlayer::Start()
{
    LPlayingTime& time = m_presenter->Time();
    // A sound that was paused, as by Seek, is resumed; otherwise it is begun at the present time
    // of the film.
    if (m_sound_player.IsPlaying())
        m_sound_player.Resume();
    else if (m_sound->GetError() != kSoundHealthy || !m_sound_player.Play(m_sound, time.Now()))
        return time.RunAlone();
    time.FollowSound(m_sound_player);
}

void VideoPreviewPlayer::OnNotifyData(int32_t, const void*, int64_t)
{
    if (!m_presenter)
        return;
    const VideoFramePresenter::News news = m_presenter->TakeNews();
    if (news.reached) {
        // The time is set to the reached place first, because Start reads it to begin the sound
        // there.
        m_presenter->Time().StandAt(*news.reached);
        if (m_is_playing)
            Start();
    }
    if (news.has_ended || news.has_failed)
        Pause();
    else if (news.is_late)
        Seek(m_presenter->Time().Now()); // the sound waits there
    // Any of these may close the film.
    if (news.time)
        m_listener.OnFrameShown(*news.time);
    if (news.has_failed)
        m_listener.OnReadStopped();
    else if (news.has_ended)
        m_listener.OnEnded();
}

// The sound may be shorter than the film, or its device may have gone: the pictures go on.
void VideoPreviewPlayer::OnStop()
{
    if (m_presenter && m_is_playing && !m_presenter->IsSeeking())
        m_presenter->Time().RunAlone();
}

void VideoPreviewPlayer::OnNoDevice()
{
    m_sound.Reset();
    m_listener.OnNoSoundDevice();
}
