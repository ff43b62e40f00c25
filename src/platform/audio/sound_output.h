#pragma once

#include <cstddef>
#include <cstdint>
#include <memory>

namespace platform {

struct SoundFormat {
    int rate = 44100;
    int channels = 2;
};

// Where an output takes its sound from. Both are called on the output's own thread.
class SoundSupply {
public:
    virtual ~SoundSupply() = default;

    // Fills the buffer: interleaved samples that use all 32 bits. It must not wait, so what isn't there yet is silence.
    // Of all frames taken before, so many have been heard.
    virtual void take(int32_t* samples, size_t frames, int64_t heard) = 0;

    virtual void outputFailed() = 0; // there is none, or it has gone; nothing is taken any more
};

class OutputThread;

// Plays one sound where the desktop sends it. The sound server turns every usual format into what the speakers can do.
// It may also be slow to answer, or dead: nothing here waits for it.
//
// With ORVELLE_SOUND=FILE.wav in the environment nobody hears anything: the sound is taken as fast as a device would,
// and added to that file.
class SoundOutput {
public:
    SoundOutput(SoundFormat format, std::shared_ptr<SoundSupply> supply, bool is_paused);
    ~SoundOutput(); // silences it
    SoundOutput(const SoundOutput&) = delete;
    SoundOutput& operator=(const SoundOutput&) = delete;

    void setPaused(bool is_paused); // it goes on where it has stopped
    void discard();                 // all that was taken and has not been heard
    int64_t heardFrames() const;    // of those taken; discarded ones count, too

private:
    const std::shared_ptr<OutputThread> m_thread;
};

} // namespace platform
