#pragma once

#include "foundation/files/file.h"

#include <cstdint>
#include <optional>
#include <span>
#include <vector>

// The four bytes before each frame of an MPEG stream, layer III.
struct LMP3FrameHeader {
    int version = 0; // 0: MPEG-1, 1: MPEG-2, 2: MPEG 2.5; each halves the sampling rates
    bool has_crc = false;
    int bit_rate = 0; // bits per second
    int sample_rate_index = 0;
    bool is_padded = false; // by one byte
    int channel_mode = 0;
    int mode_extension = 0;

    int SampleRate() const;
    int Channels() const { return channel_mode == 3 ? 1 : 2; }
    bool HasMiddleAndSide() const { return channel_mode == 1 && (mode_extension & 2); } // in place of left and right
    bool HasIntensityStereo() const { return channel_mode == 1 && (mode_extension & 1); }
    int Granules() const { return version == 0 ? 2 : 1; }
    int Samples() const { return 576 * Granules(); } // of each channel
    int Size() const;                                // of the frame in bytes, with this header
    int SideInfoStart() const { return has_crc ? 6 : 4; }
    int SideInfoSize() const;

    // Of one stream: only the other fields change from frame to frame.
    bool IsSameKind(const LMP3FrameHeader& other) const
    {
        return version == other.version && sample_rate_index == other.sample_rate_index &&
               Channels() == other.Channels();
    }
};

// None for other layers, and for streams whose frames don't tell their size.
std::optional<LMP3FrameHeader> LParseMP3FrameHeader(const uint8_t* bytes);

struct LMP3Frame {
    LMP3FrameHeader header;
    int64_t start = 0; // in the file

    int64_t End() const { return start + header.Size(); }
};

// The part of a file that holds frames, and maybe tags and damage between them.
class LMP3FileWindow {
public:
    explicit LMP3FileWindow(LFile file); // from where the file stands

    bool IsOpen() const { return m_file.IsOpen(); }
    int Error() const { return m_file.Error(); }
    int64_t Start() const { return m_start; }
    int64_t End() const { return m_end; } // without the tag of old players

    // Fewer bytes at the end. They stay until the next call.
    std::span<const uint8_t> Read(int64_t offset, int64_t byte_count);

    // From that place on. What looks like a frame is one when another of its kind follows where it ends.
    std::optional<LMP3Frame> FindFirstFrame(int64_t offset);

    // The next frame of the kind; what stands right there needs no other behind it. A few frames of other kinds are
    // passed over: after more of them another recording has begun.
    std::optional<LMP3Frame> FindNextFrame(const LMP3FrameHeader& kind, int64_t offset);

private:
    std::optional<LMP3FrameHeader> ReadHeader(int64_t offset);
    int64_t BehindTags(int64_t offset);
    bool IsFollowed(const LMP3Frame& frame);

    LFile m_file;
    int64_t m_start = 0;
    int64_t m_end = 0;
    std::vector<uint8_t> m_buffer;
    int64_t m_buffer_start = 0;
};
