#pragma once

#include "foundation/files/file.h"
#include "sound/seekable_source.h"

#include <vector>

// A packed sound of one channel, in blocks of the same size from where its file stands.
class LBlockSource : public LSeekableSource {
public:
    LSoundTime GetLength() const override { return m_length; }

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
    int64_t ReadFrom(LSoundTime place, int64_t frames, float* out) override;

    LFile m_file;
    const int64_t m_data_start;
    const LSoundTime m_length;
    std::vector<uint8_t> m_bytes;
    std::vector<float> m_samples;
    int64_t m_decoded = -1; // the block that these samples are of
};
