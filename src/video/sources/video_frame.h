#pragma once

#include "image/buffers/image_buffer.h"

#include <cstdint>
#include <memory>
#include <utility>

struct EncodedPacket;

// A picture of a film and when it is shown, in milliseconds from the start of the stream. Frames are moved from step to
// step; a copy is asked for by name.
class LVideoFrame {
public:
    // Flags pass through all filters as they are: those of a frame that is left out go to the next, and of those that
    // are repeated the first has them.
    static constexpr uint32_t kRepeatedAtEnd = 0x10000; // closes a film: the last picture once more
    static constexpr uint32_t kWantsKeyFrame = 0x20000; // playback begins here, as at a chapter
    static constexpr uint32_t kStartsClip = 0x40000;    // the first of a film among others in one title

    bool IsValid() const { return m_image.IsValid(); }

    LImageBuffer& GetImage() { return m_image; }
    const LImageBuffer& GetImage() const { return m_image; }
    int64_t GetTime() const { return m_time; }
    void SetTime(int64_t time) { m_time = time; }
    uint32_t GetFlags() const { return m_flags; }
    void SetFlags(uint32_t flags) { m_flags = flags; }

    // Instead of an image, what the film's file holds of the picture: for another file that takes it as it is.
    const std::shared_ptr<EncodedPacket>& GetPacket() const { return m_packet; }
    void SetPacket(std::shared_ptr<EncodedPacket> packet) { m_packet = std::move(packet); }

    void MoveFrom(LVideoFrame& other)
    {
        m_image.MoveFrom(other.m_image);
        m_packet = std::move(other.m_packet);
        m_time = std::exchange(other.m_time, 0);
        m_flags = std::exchange(other.m_flags, 0);
    }
    bool CopyFrom(const LVideoFrame& other)
    {
        m_time = other.m_time;
        m_flags = other.m_flags;
        m_packet = other.m_packet;
        return m_image.CopyFrom(other.m_image);
    }
    void Clear()
    {
        m_image.Clear();
        m_packet.reset();
        m_time = 0;
        m_flags = 0;
    }

private:
    LImageBuffer m_image;
    std::shared_ptr<EncodedPacket> m_packet;
    int64_t m_time = 0;
    uint32_t m_flags = 0;
};
