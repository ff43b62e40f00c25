/*
 * Decodes two kinds of four-bit ADPCM, where a code gives the change from the sample before it and
 * also adapts the size of the next step. The open functions wrap a file in a block source, whose
 * DecodeBlock turns one block of bytes into floats. Blocks of a WAV file begin with their own
 * state and can be decoded in any order. VOX data has no such states, so they are gathered while
 * reading.
 */
#include "audioformats/adpcm_sources.h"

#include "audioformats/block_source.h"
#include "foundation/little_endian.h"
#include "sound/levels.h"

#include <algorithm>

namespace {

// By how much the step's place in its table changes, for each magnitude. The highest of the four bits is the sign.
constexpr int kStepChanges[8] = {-1, -1, -1, -1, 2, 4, 6, 8};

class LVoxFileSource : public LBlockSource {
public:
    LVoxFileSource(LFile file, int32_t sample_rate, LSoundTime length)
        : LBlockSource(std::move(file), sample_rate, kNoFirmPeak, {4096, 8192}, length)
    {
    }

private:
    struct State {
        int step = 0;
        int sample = 0;

        float Decode(int code);
    };

    // A block whose starting state is known is decoded alone. Otherwise decoding runs on from the
    // last known state: with only state 0 known, a request for block 3 decodes blocks 0 to 3, each
    // over the one before, and leaves block 3 in out.
    void DecodeBlock(int64_t number, float* out) override
    {
        for (int64_t i = std::min<int64_t>(number, int64_t(m_states.size()) - 1); i <= number; i++) {
            State state = m_states[i];
            const uint8_t* const bytes = ReadBlock(i);
            // The high half of a byte comes first here; in the WAV format it is the low half.
            for (int k = 0; k < m_block.samples; k++)
                out[k] = state.Decode(k % 2 == 0 ? bytes[k / 2] >> 4 : bytes[k / 2] & 15);
            if (i + 1 == int64_t(m_states.size()))
                m_states.push_back(state);
        }
    }

    std::vector<State> m_states = {{}}; // at the start of each block, as far as it has been read
};

// The sample isn't clamped. Taking off a 64th of it each time bounds it instead: the largest
// change is 16 * 15 * 1552 = 372480, and the sample can't pass 64 times that, which fits an int.
// From the initial state, code 7 adds 16 * 15 * 16 = 3840 and moves the step to 8.
float LVoxFileSource::State::Decode(int code)
{
    constexpr int kSteps[] = {16, 17, 19, 21, 23, 25, 28, 31, 34, 37, 41, 45, 50, 55, 60, 66, 73, 80, 88, 97, 107, 118,
        130, 143, 157, 173, 190, 209, 230, 253, 279, 307, 337, 371, 408, 449, 494, 544, 598, 658, 724, 796, 876, 963,
        1060, 1166, 1282, 1411, 1552};
    constexpr int kLastStep = std::size(kSteps) - 1;
    constexpr float kScale = 0.25118864f / (1 << 17);
    const int magnitude = code & 7;
    const int change = 16 * (2 * magnitude + 1) * kSteps[step];
    sample += (code & 8 ? -change : change) - sample / 64;
    step = std::clamp(step + kStepChanges[magnitude], 0, kLastStep);
    return float(sample) * kScale;
}

// Each block begins with a plain sample and the step.
class LImaAdpcmWaveSource : public LBlockSource {
public:
    static constexpr int kHeader = 4;

    LImaAdpcmWaveSource(LFile file, int64_t data_size, int32_t sample_rate, int block_align)
        : LBlockSource(std::move(file), sample_rate, kSoundFullScale, {block_align, SamplesIn(block_align)},
              data_size / block_align * SamplesIn(block_align) + SamplesIn(int(data_size % block_align)))
    {
    }

private:
    // The header carries one sample and each byte after it two, so 256 bytes give 505. A last
    // block that is cut off counts only if its header is whole.
    static int SamplesIn(int bytes) { return bytes < kHeader ? 0 : 2 * (bytes - kHeader) + 1; }
    void DecodeBlock(int64_t number, float* out) override;
};

void LImaAdpcmWaveSource::DecodeBlock(int64_t number, float* out)
{
    constexpr int kSteps[] = {7, 8, 9, 10, 11, 12, 13, 14, 16, 17, 19, 21, 23, 25, 28, 31, 34, 37, 41, 45, 50, 55, 60,
        66, 73, 80, 88, 97, 107, 118, 130, 143, 157, 173, 190, 209, 230, 253, 279, 307, 337, 371, 408, 449, 494, 544,
        598, 658, 724, 796, 876, 963, 1060, 1166, 1282, 1411, 1552, 1707, 1878, 2066, 2272, 2499, 2749, 3024, 3327,
        3660, 4026, 4428, 4871, 5358, 5894, 6484, 7132, 7845, 8630, 9493, 10442, 11487, 12635, 13899, 15289, 16818,
        18500, 20350, 22385, 24623, 27086, 29794, 32767};
    constexpr int kLastStep = std::size(kSteps) - 1;
    constexpr float kLargest = 524287.f / 16;

    const uint8_t* const bytes = ReadBlock(number);
    int sample = int16_t(ReadLittle16(bytes));
    // The byte can be as high as 255, but there are just 89 steps.
    int step = std::min<int>(bytes[2], kLastStep);
    out[0] = float(sample) / kLargest;
    for (int i = 1; i < m_block.samples; i++) {
        const uint8_t both = bytes[kHeader + (i - 1) / 2];
        const int code = i % 2 ? both & 15 : both >> 4;
        const int size = kSteps[step];
        // With a size of 16, code 5 gives 2 + 16 + 4 = 22, and code 13, which has the sign bit
        // too, takes 22 off.
        const int change =
            (size >> 3) + (code & 4 ? size : 0) + (code & 2 ? size >> 1 : 0) + (code & 1 ? size >> 2 : 0);
        sample = std::clamp(sample + (code & 8 ? -change : change), -32768, 32767);
        step = std::clamp(step + kStepChanges[code & 7], 0, kLastStep);
        out[i] = float(sample) / kLargest;
    }
}

} // namespace

LSoundSource LOpenVoxFile(const std::string& path, int32_t sample_rate)
{
    LFile file = LOpenToRead(path);
    if (!file.IsOpen())
        return LSoundSource(kSoundUnreadable);
    // Two samples a byte; the size has to be asked before the file is moved away.
    const LSoundTime length = 2 * std::max<int64_t>(file.Size(), 0);
    return LSoundSource(std::make_shared<LVoxFileSource>(std::move(file), sample_rate, length));
}

LSoundSource LOpenImaAdpcmWave(LFile file, int64_t data_size, int32_t sample_rate, int block_align)
{
    constexpr int kLargestBlock = 32768;
    // The lower bound also keeps block_align from being zero, as the constructor divides by it.
    return LSoundSource(std::make_shared<LImaAdpcmWaveSource>(
        std::move(file), data_size, sample_rate, std::clamp(block_align, LImaAdpcmWaveSource::kHeader, kLargestBlock)));
}
