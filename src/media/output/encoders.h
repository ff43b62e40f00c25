#pragma once

#include "media/output/encoded_packet.h"
#include "video/sources/video_frame.h"

#include <string>

// Encoders are fed, and after each piece asked for packets until there are none. Flush tells that nothing follows; then
// the last packets come. Whoever has taken those looks at the failure reason: packets may just as well end because
// something went wrong. One thread uses an encoder.
class LEncoder {
public:
    virtual ~LEncoder() = default;

    virtual bool Flush() = 0;
    virtual bool GetPacket(EncodedPacket& packet) = 0;

    const std::string& GetFailureReason() const { return m_failure_reason; } // for the person; empty while all is well

protected:
    bool Fail(std::string reason) // false; the first reason is the one that counts
    {
        if (m_failure_reason.empty())
            m_failure_reason = std::move(reason);
        return false;
    }

private:
    std::string m_failure_reason;
};

class LVideoEncoder : public LEncoder {
public:
    // Pictures of the size that the encoder was opened for, in YUV420. It may keep the picture. One whose time doesn't
    // advance is left out.
    virtual bool Encode(LVideoFrame& frame) = 0;
};

class LAudioEncoder : public LEncoder {
public:
    virtual bool Write(const float* interleaved, int64_t frames) = 0; // takes them all
};

// What an encoder of sound is to make.
struct SoundEncoding {
    int32_t sample_rate;
    uint8_t channels;
    int64_t bits_per_second;
    int32_t packet_length = 0; // in samples, where the format wants a certain one
    int32_t quality = -1;      // on the codec's own scale; then there is no bitrate
};
