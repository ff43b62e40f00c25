/*
 * Keeps a position that is moved on by a sound or by a clock, or stands still without either.
 * Changes between these go through Follow, which first settles the position reached so far; only
 * StandAt sets another one.
 */
#include "films/preview/playing_time.h"

#include "sound/sound_player.h"

#include <algorithm>

int64_t LPlayingTime::Now()
{
    std::lock_guard guard(m_lock);
    if (m_sound)
        m_position = std::max(m_position, m_sound->GetPosition()); // which is 0 when the sound has gone
    if (m_start)
        return m_position + std::chrono::duration_cast<std::chrono::milliseconds>(Clock::now() - *m_start).count();
    return m_position;
}

void LPlayingTime::StandAt(int64_t position)
{
    std::lock_guard guard(m_lock);
    m_position = position;
    m_sound = nullptr;
    m_start.reset();
}

void LPlayingTime::Stop()
{
    Follow(nullptr, {});
}

void LPlayingTime::FollowSound(const LSoundPlayer& sound)
{
    Follow(&sound, {});
}

void LPlayingTime::RunAlone()
{
    Follow(nullptr, Clock::now());
}

void LPlayingTime::Follow(const LSoundPlayer* sound, std::optional<Clock::time_point> start)
{
    // Now locks m_lock itself, and a std::mutex can't be locked twice by one thread, so this has
    // to come before the guard.
    const int64_t position = Now();
    std::lock_guard guard(m_lock);
    m_position = position;
    m_sound = sound;
    m_start = start;
}
