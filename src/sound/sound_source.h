#pragma once

#include "sound/sound_time.h"

#include <cstdint>
#include <memory>
#include <utility>

// Why a source has nothing but silence.
enum LSoundError : uint8_t {
    kSoundHealthy = 0,
    kSoundFailed = 1,
    kSoundInputFailed = 2, // of a filter
    kSoundCorrupt = 3,     // damaged, or not of the format
    kSoundUnreadable = 4,
    kSoundNoCodec = 5,
    kSoundEncrypted = 6,
    kSoundBadCompression = 7,
    kSoundTooManyBlocks = 8,
    kSoundNoMemory = 9,
    kSoundCacheMissing = 19,
    kSoundMissing = 20, // a film without sound, a text
};

// A stream of samples that is read block by block: a file, a decoder, or a filter before one. Samples are floats from
// -1 to 1, a frame holds one for each channel, and positions and lengths count frames. A stream never fails on the way:
// what it can't deliver is silence, and GetError tells that from the sound's own: after opening, and while it is read.
class LSoundSourceBase {
public:
    // An impossible rate or count of channels is an error of the stream; it gets usual ones then. The peak is the
    // largest sample that can come.
    LSoundSourceBase(int32_t sample_rate, uint8_t channels, float peak);
    virtual ~LSoundSourceBase() = default;
    LSoundSourceBase(const LSoundSourceBase&) = delete;
    LSoundSourceBase& operator=(const LSoundSourceBase&) = delete;

    int32_t GetSampleRate() const { return m_sample_rate; }
    uint8_t GetChannels() const { return m_channels; }
    float GetPeak() const { return m_peak; }
    virtual uint8_t GetError() const { return m_error; }
    virtual bool HasGaps() const { return false; } // in what was read: silence in place of damaged sound

    // Of a file that has just been opened: so much of its end isn't there, though it tells of it, as after a copy that
    // broke off. What lacks less than a second is whole.
    LSoundTime GetMissing() const { return m_missing >= m_sample_rate ? m_missing : 0; }
    void SetMissing(LSoundTime frames) { m_missing = frames; }

    // For who plays it or writes it on a disc, before anything is read: a song of notes is as long as these, but its
    // last chord sounds on.
    virtual void LetRingOut() {}

    // Always fills the buffer with that many frames: silence before the beginning and after the end.
    virtual void Read(float* buffer, int64_t frames) = 0;
    virtual LSoundTime GetPosition() const = 0;
    virtual LSoundTime GetLength() const = 0; // as far as it is known by now
    virtual void Seek(LSoundTime /* frame */) {}
    virtual bool Control(uint32_t /* code */, void* /* data */) { return false; } // true when the source knew the code

    // More may still come, as from a file that is being written: whoever has reached the end waits and reads on.
    virtual bool IsPending() const { return false; }
    virtual void WaitForData(uint32_t milliseconds);

protected:
    void SetSampleRate(int32_t sample_rate);
    void SetChannels(uint8_t channels);

    float m_peak;
    uint8_t m_error = kSoundHealthy;

private:
    int32_t m_sample_rate;
    uint8_t m_channels;
    LSoundTime m_missing = 0;
};

// Silence of length 0.
class LSoundSourceNull : public LSoundSourceBase {
public:
    explicit LSoundSourceNull(uint8_t error);

    void Read(float* buffer, int64_t frames) override;
    LSoundTime GetPosition() const override { return 0; }
    LSoundTime GetLength() const override { return 0; }
};

// Holds a source, which lives as long as somebody does so. It is never empty: without a source of its own it has the
// silent one that all share. Handles may be given from thread to thread; the source itself is used by one at a time.
class LSoundSource {
public:
    LSoundSource();
    explicit LSoundSource(int error); // silence; with kSoundHealthy it counts as opened
    explicit LSoundSource(std::shared_ptr<LSoundSourceBase> source);
    LSoundSource(const LSoundSource&) = default; // moving copies, so that nothing is left empty
    LSoundSource& operator=(const LSoundSource&) = default;

    void Reset() { *this = LSoundSource(); }
    LSoundSourceBase* operator->() const { return m_source.get(); }
    bool operator==(const LSoundSource&) const = default; // the same source

private:
    std::shared_ptr<LSoundSourceBase> m_source;
};

// A step on the sound's way. What it doesn't change is the input's.
class LSoundFilter : public LSoundSourceBase {
public:
    uint8_t GetError() const override
    {
        return m_error == kSoundHealthy && m_input->GetError() != kSoundHealthy ? uint8_t(kSoundInputFailed) : m_error;
    }
    bool HasGaps() const override { return m_input->HasGaps(); }
    LSoundTime GetPosition() const override { return m_input->GetPosition(); }
    LSoundTime GetLength() const override { return m_input->GetLength(); }
    void Seek(LSoundTime frame) override { m_input->Seek(frame); }
    bool Control(uint32_t code, void* data) override { return m_input->Control(code, data); }
    bool IsPending() const override { return m_input->IsPending(); }
    void WaitForData(uint32_t milliseconds) override { m_input->WaitForData(milliseconds); }

protected:
    LSoundFilter(LSoundSource input, int32_t sample_rate, uint8_t channels, float peak)
        : LSoundSourceBase(sample_rate, channels, peak), m_input(std::move(input))
    {
    }

    LSoundSource m_input;
};
