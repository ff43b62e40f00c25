#pragma once

#include "foundation/containers/ptr.h"

#include <cerrno>
#include <cstdint>

// Where sound ends: a file, or an encoder before one. Frames are those of LSoundSourceBase. One thread uses it.
//
// Errors are remembered. A file counts as written only once Finish has said so; a writer that goes without it was given
// up and leaves nothing behind.
class LSoundWriter : public LReferenceCounted {
public:
    LSoundWriter(int32_t sample_rate, uint8_t channels) : m_sample_rate(sample_rate), m_channels(channels)
    {
        if (channels == 0) {
            m_channels = 1;
            m_error = 1;
        }
    }

    int32_t GetSampleRate() const { return m_sample_rate; }
    uint8_t GetChannels() const { return m_channels; }
    int64_t GetFramesWritten() const { return m_frames_written; }
    uint8_t GetError() const { return m_error; } // as errno; 1: unknown, 0: all is well

    virtual void Write(const float* interleaved, int64_t frames) = 0;
    virtual void Truncate(int64_t /* frames */) {} // cuts the output back, where the format can

    // Writes what is still missing: the last block, sizes, an index. False when anything has failed since the start.
    virtual bool Finish() = 0;

protected:
    // Remembers why something has failed first.
    void Check(bool is_good)
    {
        if (!is_good && m_error == 0)
            m_error = uint8_t(errno != 0 ? errno : EIO);
    }

    int64_t m_frames_written = 0;
    uint8_t m_error = 0;

private:
    int32_t m_sample_rate;
    uint8_t m_channels;
};

// Stands for a writer that could not be made: it takes everything and has failed from the start.
class LSoundWriterNull : public LSoundWriter {
public:
    LSoundWriterNull() : LSoundWriter(44100, 1) { m_error = 1; }

    void Write(const float*, int64_t) override {}
    bool Finish() override { return false; }
};
