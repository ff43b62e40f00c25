#pragma once

#include "platform/audio/sound_output.h"

#include <chrono>
#include <mutex>
#include <utility>

namespace platform {

// An output as its thread sees it. It belongs to that thread and to the SoundOutput together, so neither has to wait
// for the other.
class OutputThread {
public:
    OutputThread(SoundFormat format, std::shared_ptr<SoundSupply> supply, bool is_paused)
        : m_format(format), m_supply(std::move(supply)), m_wishes{.is_paused = is_paused}
    {
    }
    virtual ~OutputThread() = default;

    void run();

    struct Wishes {
        bool is_paused = false;
        bool discards = false;
        bool ends = false;
    };
    void wish(bool Wishes::*wish, bool value = true);
    int64_t heardFrames() const;

protected:
    using Clock = std::chrono::steady_clock;

    virtual bool play() = 0; // until it is to end; false when it can't go on
    virtual void wake() = 0; // there are new wishes; on the thread of who has them
    Wishes takeWishes();     // what is to be discarded is told once
    bool isEnding() const;   // what has been heard doesn't change any more then

    void take(int32_t* samples, size_t frames); // the next ones of the sound
    void setHeard(int64_t frames, Clock::time_point when, bool goes_on);

    const SoundFormat m_format;
    int64_t m_taken = 0; // frames

private:
    int64_t heardNow() const;

    const std::shared_ptr<SoundSupply> m_supply;

    mutable std::mutex m_lock; // for what follows
    Wishes m_wishes;
    int64_t m_heard = 0; // at this time:
    Clock::time_point m_heard_when;
    bool m_goes_on = false; // more is heard since, up to the last frame taken:
    int64_t m_last = 0;
};

std::shared_ptr<OutputThread> makeServerOutput(SoundFormat format, std::shared_ptr<SoundSupply> supply, bool is_paused);
std::shared_ptr<OutputThread> makeFileOutput(
    const char* path, SoundFormat format, std::shared_ptr<SoundSupply> supply, bool is_paused);

} // namespace platform
