#pragma once

#include "media/encoders/ffmpeg_mpeg2_encoder.h"

#include <deque>
#include <memory>
#include <vector>

// Encodes the pictures of a DVD on all processors. One MPEG-2 encoder hardly uses two; but groups of pictures don't
// need each other, so several encoders take turns.
class DvdVideoEncoder : public LVideoEncoder {
public:
    DvdVideoEncoder();
    ~DvdVideoEncoder() override;

    bool Open(const LVideoDescription& film, const Mpeg2Settings& settings);

    const AVCodecContext* GetCodec() const; // null before

    bool Encode(LVideoFrame& frame) override; // waits while the encoders have enough to do
    bool Flush() override;
    bool GetPacket(EncodedPacket& packet) override; // waits after Flush

private:
    class Worker;

    // One group of pictures; then the next encoder has its turn.
    struct Turn {
        Worker* worker;
        std::vector<SharedPicture> pictures;
        std::vector<int64_t> times; // of the pictures, in steps of the time base
    };

    void TakeFirstTurn();
    void FailForMissing(const std::string& reason); // pictures are missing
    std::vector<EncodedPacket> EncodeAnew(const Turn& turn, int detail_step);
    void CheckBuffer(const Turn& turn, std::vector<EncodedPacket>& packets);
    void Deliver(const Turn& turn, std::vector<EncodedPacket>& packets);

    LVideoDescription m_film;
    Mpeg2Settings m_settings;
    LRational m_time_base;
    size_t m_turn_length = 0;        // pictures
    int64_t m_last_step = INT64_MIN; // the time of the last picture
    bool m_wants_key_frame = false;  // as soon as the last turn is long enough
    std::vector<std::unique_ptr<Worker>> m_workers;
    std::deque<Turn> m_turns; // the last one is still being filled
    size_t m_turns_begun = 0;
    bool m_is_flushed = false;

    std::deque<EncodedPacket> m_packets;
    int64_t m_pictures_done = 0;
    int64_t m_last_reference = EncodedPacket::kNoTime; // when the last picture is shown that others need
    int64_t m_buffer_level = 0;                        // bits in the player's buffer after these packets
    int64_t m_level_in_player = 0;                     // the same when it reads as fast as it can
};
