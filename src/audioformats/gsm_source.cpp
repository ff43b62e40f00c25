#include "audioformats/gsm_source.h"

#include "audioformats/bit_reader.h"
#include "audioformats/block_source.h"
#include "audioformats/gsm_decoder.h"

#include <algorithm>
#include <cstring>

namespace {

constexpr float kPeak = 32767 / 16384.f;

class LGsmSource : public LBlockSource {
protected:
    LGsmSource(LFile file, int64_t data_size, int32_t sample_rate, BlockSize block)
        : LBlockSource(std::move(file), sample_rate, kPeak, block, data_size / block.bytes * block.samples)
    {
    }

    virtual void Decode(const uint8_t* bytes, float* out) = 0;

    LGsmDecoder m_decoder;

private:
    // A frame goes on from those before it; a few of them are enough.
    void DecodeBlock(int64_t number, float* out) override
    {
        constexpr int64_t kRunUp = 50;
        if (number != m_next) {
            m_decoder = {};
            for (int64_t before = std::max<int64_t>(number - kRunUp, 0); before < number; before++)
                Decode(ReadBlock(before), out);
        }
        Decode(ReadBlock(number), out);
        m_next = number + 1;
    }

    int64_t m_next = 0;
};

class LGsmFileSource : public LGsmSource {
public:
    LGsmFileSource(LFile file, int64_t size) : LGsmSource(std::move(file), size, 8000, {33, LGsmDecoder::kSamples}) {}

private:
    void Decode(const uint8_t* bytes, float* out) override
    {
        constexpr int kMarkBits = 4;
        uint8_t copy[33 + LBitReader::kReadAhead] = {};
        memcpy(copy, bytes, 33);
        LBitReader bits(copy);
        bits.Skip(kMarkBits);
        m_decoder.DecodeFrame(LGsmDecoder::ReadFrame([&](int count) { return bits.Read(count); }), out);
    }
};

// Two frames to a block, without a mark; the lowest bits come first.
class LWavGsmSource : public LGsmSource {
public:
    LWavGsmSource(LFile file, int64_t data_size, int32_t sample_rate)
        : LGsmSource(std::move(file), data_size, sample_rate, {65, 2 * LGsmDecoder::kSamples})
    {
    }

private:
    void Decode(const uint8_t* bytes, float* out) override
    {
        int position = 0;
        const auto read = [&](int count) {
            int number = 0;
            for (int i = 0; i < count; i++, position++)
                number |= (bytes[position / 8] >> position % 8 & 1) << i;
            return number;
        };
        for (int i = 0; i < 2; i++)
            m_decoder.DecodeFrame(LGsmDecoder::ReadFrame(read), out + i * LGsmDecoder::kSamples);
    }
};

} // namespace

LSoundSource LOpenGsmSource(const std::string& path)
{
    LFile file = LOpenToRead(path);
    if (!file.IsOpen())
        return LSoundSource(kSoundUnreadable);
    constexpr uint8_t kMark = 0xD0; // in the upper half of every frame's first byte
    uint8_t first = 0;
    if (file.Read(&first, 1) != 1 || (first & 0xF0) != kMark || !file.Seek(0))
        return LSoundSource(kSoundCorrupt);
    const int64_t size = std::max<int64_t>(file.Size(), 0);
    return LSoundSource(std::make_shared<LGsmFileSource>(std::move(file), size));
}

LSoundSource LMakeWavGsmSource(LFile file, int64_t data_size, int32_t sample_rate)
{
    return LSoundSource(std::make_shared<LWavGsmSource>(std::move(file), data_size, sample_rate));
}
