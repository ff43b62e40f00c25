/*
 * Joins the object that the program holds to the thread that plays. SoundOutput turns its calls
 * into wishes; OutputThread keeps them under a lock and wakes the thread, which fetches them with
 * takeWishes(). The other way, the thread reports positions with setHeard(), and heardFrames()
 * reckons on from the last report by the clock, without asking the device.
 */
#include "platform/audio/sound_output.h"

#include "platform/audio/output_thread.h"

#include <algorithm>
#include <cstdlib>
#include <system_error>
#include <thread>

namespace platform {

static std::shared_ptr<OutputThread> makeOutput(SoundFormat format, std::shared_ptr<SoundSupply> supply, bool is_paused)
{
    const char* const file = getenv("ORVELLE_SOUND");
    return file && *file ? makeFileOutput(file, format, std::move(supply), is_paused)
                         : makeServerOutput(format, std::move(supply), is_paused);
}

SoundOutput::SoundOutput(SoundFormat format, std::shared_ptr<SoundSupply> supply, bool is_paused)
    : m_thread(makeOutput(format, supply, is_paused))
{
    try {
        // The thread has its own share of the output, which therefore lives until run() returns,
        // even when the SoundOutput is long gone.
        std::thread([thread = m_thread] { thread->run(); }).detach();
    } catch (const std::system_error&) {
        supply->outputFailed();
    }
}

SoundOutput::~SoundOutput()
{
    m_thread->wish(&OutputThread::Wishes::ends);
}

void SoundOutput::setPaused(bool is_paused)
{
    m_thread->wish(&OutputThread::Wishes::is_paused, is_paused);
}

void SoundOutput::discard()
{
    m_thread->wish(&OutputThread::Wishes::discards);
}

int64_t SoundOutput::heardFrames() const
{
    return m_thread->heardFrames();
}

void OutputThread::run()
{
    if (!play())
        m_supply->outputFailed();
}

void OutputThread::wish(bool Wishes::*wish, bool value)
{
    {
        std::lock_guard guard(m_lock);
        m_wishes.*wish = value;
        if (m_wishes.ends) {
            // Freezes the position, and setHeard() leaves it alone from here on: what is cut from
            // a file must match what heardFrames() tells.
            m_heard = heardNow();
            m_goes_on = false;
        }
    }
    // Outside the lock, as wake() may call isEnding() and heardFrames(), which lock it again.
    wake();
}

OutputThread::Wishes OutputThread::takeWishes()
{
    std::lock_guard guard(m_lock);
    const Wishes wishes = m_wishes;
    // A pause is a state and stays; a discard happens once. Copied and cleared under one lock, so
    // that a new one isn't lost.
    m_wishes.discards = false;
    return wishes;
}

void OutputThread::take(int32_t* samples, size_t frames)
{
    // Called without the lock, so a slow supply doesn't hold up those who ask for the position.
    m_supply->take(samples, frames, heardFrames());
    m_taken += int64_t(frames);
    std::lock_guard guard(m_lock);
    m_last = m_taken;
}

void OutputThread::setHeard(int64_t frames, Clock::time_point when, bool goes_on)
{
    std::lock_guard guard(m_lock);
    if (m_wishes.ends)
        return;
    m_heard = frames;
    m_heard_when = when;
    m_goes_on = goes_on;
}

int64_t OutputThread::heardFrames() const
{
    std::lock_guard guard(m_lock);
    return heardNow();
}

bool OutputThread::isEnding() const
{
    std::lock_guard guard(m_lock);
    return m_wishes.ends;
}

// The caller holds m_lock. With 441 heard at 44100 Hz, 5 ms later it is 661; after 20 ms it would
// be 1323, but with 882 taken it stays at 882.
int64_t OutputThread::heardNow() const
{
    const std::chrono::duration<double> since = m_goes_on ? Clock::now() - m_heard_when : Clock::duration();
    return std::clamp<int64_t>(m_heard + int64_t(since.count() * m_format.rate), 0, m_last);
}

} // namespace platform
