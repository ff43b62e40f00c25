/*
 * Plays a sound through an LPlayback that is shared by a detached reading thread and the output.
 * The thread can outlast Stop, and even the player, so it holds its own reference. The main thread
 * alone changes the playback and the output, and does so under the lock, because GetPosition reads
 * both from other threads.
 */
#include "sound/sound_player.h"

#include "sound/limiter.h"
#include "sound/playback.h"

#include <system_error>
#include <thread>
#include <utility>

using namespace std::chrono_literals;

// Stands in for a missing listener, so m_notify is never null.
static struct : LSoundPlayerNotify {
} s_nobody;

LSoundPlayer::LSoundPlayer() : m_notify(&s_nobody) {}

LSoundPlayer::~LSoundPlayer()
{
    // Otherwise Stop would call OnStop on a listener that may already be gone.
    m_notify = &s_nobody;
    Stop();
}

void LSoundPlayer::SetNotify(LSoundPlayerNotify* notify)
{
    m_notify = notify ? notify : &s_nobody;
}

bool LSoundPlayer::Play(const LSoundSource& sound, LSoundTime from, bool is_paused)
{
    Stop();
    if (sound->GetError() != kSoundHealthy)
        return false;
    LSoundSource source = LLimiterPlugin().CreateFilter(sound);
    const int32_t rate = source->GetSampleRate();
    const uint8_t channels = source->GetChannels();
    const auto playback = std::make_shared<LPlayback>(rate, channels, LMsToSamples(from, rate), Address());
    try {
        std::thread([playback, source]() mutable { playback->ReadAhead(source); }).detach();
    } catch (const std::system_error&) {
        // Nothing has been stored yet, so the player simply stays stopped.
        return false;
    }
    {
        std::lock_guard guard(m_lock);
        m_playback = playback;
        m_output = std::make_unique<platform::SoundOutput>(platform::SoundFormat{rate, channels}, playback, is_paused);
    }
    m_is_paused = is_paused;
    m_notify->OnPlay();
    return true;
}

bool LSoundPlayer::Stop()
{
    std::unique_lock guard(m_lock);
    const std::shared_ptr<LPlayback> playback = std::exchange(m_playback, nullptr);
    m_output.reset();
    // Waiting for the thread can take up to 500 ms, and GetPosition mustn't be held up that long.
    guard.unlock();
    if (!playback)
        return true;
    const bool is_free = playback->Stop(500ms);
    m_notify->OnStop();
    return is_free;
}

void LSoundPlayer::SetPaused(bool is_paused)
{
    if (!m_output)
        return;
    m_is_paused = is_paused;
    m_output->setPaused(is_paused);
}

void LSoundPlayer::Seek(LSoundTime milliseconds)
{
    if (m_playback)
        m_playback->Seek(LMsToSamples(milliseconds, m_playback->SampleRate()), *m_output);
}

LSoundTime LSoundPlayer::GetPosition() const
{
    std::lock_guard guard(m_lock);
    return m_playback ? LSamplesToMs(m_playback->PositionAt(m_output->heardFrames()), m_playback->SampleRate()) : 0;
}

void LSoundPlayer::OnNotifyData(int32_t, const void*, int64_t)
{
    using State = LPlayback::State;
    if (!m_playback)
        return;
    const LPlayback::News news = m_playback->TakeNews();
    // This comes before Stop, after which the position would be 0.
    if (news.state == State::Playing || news.state == State::Ended)
        m_notify->OnPosition(GetPosition());
    if (news.levels)
        m_notify->OnLevels(*news.levels);
    if (news.state == State::Ended)
        m_notify->OnEnd();
    if (news.state != State::Playing)
        Stop();
    // The news is a copy, so its state is still known after Stop has let go of the playback.
    if (news.state == State::NoDevice)
        m_notify->OnNoDevice();
}
