#pragma once

#include "sound/sound_source.h"

// A sound that can be read from any place, as those of files can.
class LSeekableSource : public LSoundSourceBase {
public:
    using LSoundSourceBase::LSoundSourceBase;

    void Read(float* buffer, int64_t frames) final;
    LSoundTime GetPosition() const final { return m_position; }
    void Seek(LSoundTime frame) final { m_position = frame; }

protected:
    // Writes what stands at a place of the sound, all or only the first of so many frames. Returns how many.
    virtual int64_t ReadFrom(LSoundTime place, int64_t frames, float* out) = 0;

private:
    LSoundTime m_position = 0;
};
