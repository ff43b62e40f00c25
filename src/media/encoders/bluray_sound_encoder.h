#pragma once

#include "media/output/encoders.h"

// Sound for Blu-ray discs, which is not compressed: stereo at 96,000 Hz, with 24 bits, in pieces of 5 ms.
class BluraySoundEncoder : public LAudioEncoder {
public:
    bool Open(int32_t sample_rate, uint8_t channels);

    bool Write(const float* interleaved, int64_t frames) override;
    bool Flush() override;
    bool GetPacket(EncodedPacket& packet) override;

private:
    std::vector<int32_t> m_numbers; // of one call
    std::vector<uint8_t> m_samples; // as they stand in packets
    size_t m_taken = 0;             // bytes of them that are in packets already
    int64_t m_position = 0;         // of the next packet
    bool m_is_flushed = false;
};
