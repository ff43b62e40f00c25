/*
 * Puts usual values in place of an impossible rate or count of channels and notes the error, so
 * that later code may divide by the rate and size its buffers by the channels. Handles without a
 * source get a silent one instead of a null pointer, so that operator-> works on each of them
 * without asking.
 */
#include "sound/sound_source.h"

#include "sound/levels.h"

#include <algorithm>
#include <chrono>
#include <thread>

LSoundSourceBase::LSoundSourceBase(int32_t sample_rate, uint8_t channels, float peak) : m_peak(peak)
{
    SetSampleRate(sample_rate);
    SetChannels(channels);
}

void LSoundSourceBase::SetSampleRate(int32_t sample_rate)
{
    constexpr int32_t kHighest = 64 * 48000; // damaged files claim anything, which a resampler has no memory for
    const bool is_possible = sample_rate > 0 && sample_rate <= kHighest;
    // Exactly 64 * 48000 = 3072000 still passes; 3072001, 0 and -1 become 44100.
    m_sample_rate = is_possible ? sample_rate : 44100;
    if (!is_possible)
        m_error = kSoundCorrupt;
}

void LSoundSourceBase::SetChannels(uint8_t channels)
{
    m_channels = std::max<uint8_t>(channels, 1);
    if (channels == 0)
        m_error = kSoundCorrupt;
}

void LSoundSourceBase::WaitForData(uint32_t milliseconds)
{
    std::this_thread::sleep_for(std::chrono::milliseconds(milliseconds));
}

LSoundSourceNull::LSoundSourceNull(uint8_t error) : LSoundSourceBase(11025, 1, kNoFirmPeak)
{
    // The rate and channel above are valid, so the base leaves no error and only this one counts.
    m_error = error;
}

void LSoundSourceNull::Read(float* buffer, int64_t frames)
{
    std::fill_n(buffer, frames, 0.f);
}

static const std::shared_ptr<LSoundSourceBase>& LGetSharedEmptySource()
{
    // Never destroyed: handles may outlive everything else.
    static const auto& source = *new std::shared_ptr<LSoundSourceBase>(new LSoundSourceNull(kSoundFailed));
    return source;
}

LSoundSource::LSoundSource() : m_source(LGetSharedEmptySource()) {}

LSoundSource::LSoundSource(int error) : m_source(std::make_shared<LSoundSourceNull>(uint8_t(error))) {}

LSoundSource::LSoundSource(std::shared_ptr<LSoundSourceBase> source)
    : m_source(source ? std::move(source) : LGetSharedEmptySource())
{
}
