#pragma once

#include "foundation/files/file.h"
#include "sound/sound_source.h"

#include <vector>

// A packed sound of one channel, in blocks of the same size from where its file stands.
class LBlockSource : public LSoundSourceBase {
public:
    void Read(float* buffer, int64_t frames) override;
    LSoundTime GetPosition() const override { return m_position; }
    LSoundTime GetLength() const override { return m_length; }
    void Seek(LSoundTime frame) override { m_position = frame; }

protected:
    struct BlockSize {
        int bytes;
        int samples;
    };

    LBlockSource(LFile file, int32_t sample_rate, float peak, BlockSize block, LSoundTime length);

    // Writes all samples of the block. Any may be asked for; usually it is the next one.
    virtual void DecodeBlock(int64_t number, float* out) = 0;

    const uint8_t* ReadBlock(int64_t number); // zeros where the file has ended
    const BlockSize m_block;

private:
    LFile m_file;
    const int64_t m_data_start;
    const LSoundTime m_length;
    LSoundTime m_position = 0;
    std::vector<uint8_t> m_bytes;
    std::vector<float> m_samples;
    int64_t m_decoded = -1; // the block that these samples are of
};
