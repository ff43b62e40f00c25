#pragma once

#include <chrono>
#include <cstdint>
#include <mutex>
#include <optional>

class LSoundPlayer;

// How far a film has been played, in milliseconds: what has been heard of its sound, or, where there is none, the time
// that has passed. It stands still until one of the two is told to go on. For all threads.
class LPlayingTime {
public:
    int64_t Now();

    void StandAt(int64_t position);
    void Stop(); // where it is
    void FollowSound(const LSoundPlayer& sound);
    void RunAlone();

private:
    using Clock = std::chrono::steady_clock;

    void Follow(const LSoundPlayer* sound, std::optional<Clock::time_point> start);

    std::mutex m_lock; // for what follows
    int64_t m_position = 0;
    const LSoundPlayer* m_sound = nullptr;
    std::optional<Clock::time_point> m_start; // when it was at the position
};
