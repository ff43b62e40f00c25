/*
 * Packs stereo floats into packets of uncompressed 24-bit sound, each with a header of four bytes.
 * Write converts and queues the bytes, and GetPacket cuts them into pieces of equal size. Flush
 * only lets GetPacket fill up a last, shorter piece.
 */
#include "media/encoders/bluray_sound_encoder.h"

#include "sound/pcm_samples.h"

#include <algorithm>

static constexpr int32_t kSampleRate = 96'000;
static constexpr uint8_t kChannels = 2;
static constexpr int64_t kFramesPerPacket = 480;
// 480 frames of 2 channels with 3 bytes each: 2,880 bytes, or 0x0B and 0x40 in the header.
static constexpr size_t kPacketSize = kFramesPerPacket * kChannels * 3;

bool BluraySoundEncoder::Open(int32_t sample_rate, uint8_t channels)
{
    return (sample_rate == kSampleRate && channels == kChannels) ||
           Fail("The sound of Blu-ray discs is written in stereo at 96,000 Hz.");
}

bool BluraySoundEncoder::Write(const float* interleaved, int64_t frames)
{
    if (m_is_flushed)
        return false;
    // GetPacket only moves m_taken on, so the bytes it has used are dropped here, once for each
    // call.
    m_samples.erase(m_samples.begin(), m_samples.begin() + m_taken);
    m_taken = 0;
    m_numbers.resize(frames * kChannels);
    LConvertFloatToInt32(m_numbers.data(), interleaved, m_numbers.size());
    for (const int32_t number : m_numbers) {
        // The highest byte goes first, and the lowest 8 bits are dropped.
        const uint8_t upper[] = {uint8_t(number >> 24), uint8_t(number >> 16), uint8_t(number >> 8)};
        m_samples.insert(m_samples.end(), std::begin(upper), std::end(upper));
    }
    return true;
}

bool BluraySoundEncoder::Flush()
{
    m_is_flushed = true;
    return true;
}

bool BluraySoundEncoder::GetPacket(EncodedPacket& packet)
{
    const size_t size = std::min(m_samples.size() - m_taken, kPacketSize);
    // Before Flush a short rest waits for more sound. Afterwards 1,000 bytes, say, become a packet
    // with 1,880 zeros behind them.
    if (size == 0 || (size < kPacketSize && !m_is_flushed))
        return false;
    const uint8_t is_first = m_position == 0 ? 0x20 : 0;
    const uint8_t header[] = {
        kPacketSize >> 8, kPacketSize & 0xFF, 0x34 /* stereo, 96 kHz */, uint8_t(0xC0 | is_first)};
    const auto samples = m_samples.begin() + m_taken;
    packet.data.assign(std::begin(header), std::end(header));
    packet.data.insert(packet.data.end(), samples, samples + size);
    packet.data.resize(sizeof header + kPacketSize); // the last one ends with silence
    packet.pts = packet.dts = m_position;
    packet.timeBase = {1, kSampleRate};
    packet.flags = EncodedPacket::kKeyFrame;
    m_taken += size;
    m_position += kFramesPerPacket;
    return true;
}
