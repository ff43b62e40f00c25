/*
 * Fills places before the start and after the end with silence, so ReadFrom is asked only for
 * frames inside the sound.
 */
#include "sound/seekable_source.h"

#include <algorithm>

void LSeekableSource::Read(float* buffer, int64_t frames)
{
    while (frames > 0) {
        const int64_t left = GetLength() - m_position;
        // At -100, 300 frames begin with 100 silent ones.
        int64_t count = m_position < 0 ? std::min(frames, -m_position) : frames;
        if (m_position >= 0 && left > 0)
            count = ReadFrom(m_position, std::min(frames, left), buffer);
        else
            std::fill_n(buffer, count * GetChannels(), 0.f);
        buffer += count * GetChannels();
        m_position += count;
        frames -= count;
    }
}
