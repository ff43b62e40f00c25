#pragma once

#include "foundation/threads/notifications.h"
#include "sound/level_meter.h"
#include "sound/sound_source.h"

#include <memory>
#include <mutex>

class LPlayback;
namespace platform {
class SoundOutput;
}

// Hears what a player does, on the main thread. Times are milliseconds.
class LSoundPlayerNotify {
public:
    virtual void OnPlay() {}
    virtual void OnEnd() {}  // before OnStop: the sound has been heard to its end
    virtual void OnStop() {} // also by Stop, or because another one is played
    virtual void OnPosition(LSoundTime /* position */) {}
    virtual void OnLevels(const LLevels&) {}
    virtual void OnNoDevice() {} // after OnStop: nothing could be heard

protected:
    ~LSoundPlayerNotify() = default;
};

// Plays one sound after the other. All but the position belongs to the main thread, and nothing waits for the sound
// server or for a source that is slow to answer.
class LSoundPlayer : private LQueuedNotifyDataHandler {
public:
    LSoundPlayer();
    ~LSoundPlayer() override;

    void SetNotify(LSoundPlayerNotify* notify); // null: nobody

    // The source belongs to the player's thread until Stop or the end. False when it has an error.
    bool Play(const LSoundSource& source, LSoundTime from = 0, bool is_paused = false);

    // False when the source still holds up its thread. It stays there: whoever needs the sound opens it again.
    bool Stop();

    void Pause() { SetPaused(true); }
    void Resume() { SetPaused(false); }
    void Seek(LSoundTime milliseconds); // a paused sound stays so

    bool IsPlaying() const { return m_playback != nullptr; } // also while it is paused
    bool IsPaused() const { return m_is_paused; }

    // What is heard now, to a few milliseconds: a clock for pictures, which stands still while nothing comes. From any
    // thread.
    LSoundTime GetPosition() const;

private:
    void SetPaused(bool is_paused);
    void OnNotifyData(int32_t code, const void* data, int64_t number) override;

    LSoundPlayerNotify* m_notify;
    bool m_is_paused = false;

    mutable std::mutex m_lock; // other threads ask for the position
    std::shared_ptr<LPlayback> m_playback;
    std::unique_ptr<platform::SoundOutput> m_output;
};
