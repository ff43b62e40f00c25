#pragma once

#include "sound/sound_source.h"

// Hears what a player does, on the main thread. Times are milliseconds.
class LSoundPlayerNotify {
public:
    virtual void OnPlay() {}
    virtual void OnStop() {}
    virtual void OnPosition(LSoundTime& /* position */) {} // may be set to where the person wants to be instead

protected:
    ~LSoundPlayerNotify() = default;
};

// Plays one sound after the other. There is no sound output yet, so it takes none and stays silent.
class LSoundPlayer {
public:
    void SetNotify(LSoundPlayerNotify*) {}
    bool Play(const LSoundSource&) { return false; } // false: it can't be played
    void Stop() {}
    void Seek(LSoundTime) {}
    bool IsPlaying() const { return false; }
    LSoundTime GetPosition() const { return 0; }
};
