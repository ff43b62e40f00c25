#include "sound/limiter.h"

#include <algorithm>
#include <array>
#include <vector>

namespace {

// The sound goes through in blocks. Three of them are held, so the gain can begin to fall before the loud one.
constexpr int kBlocks = 3;

class LLimiterFilter : public LSoundFilter {
public:
    LLimiterFilter(const LSoundSource& input, float threshold)
        : LSoundFilter(input, input->GetSampleRate(), input->GetChannels(), threshold)
        , m_threshold(threshold)
        , m_block_frames(std::clamp(GetSampleRate() / (input->IsPending() ? 70 : 35), 16, 8192))
    {
        for (std::vector<float>& block : m_blocks)
            block.resize(m_block_frames * GetChannels());
    }

    void Read(float* buffer, int64_t frames) override
    {
        if (!m_is_primed)
            Prime();
        const int channels = GetChannels();
        while (frames > 0) {
            if (m_index == m_block_frames)
                NextBlock();
            const int64_t count = std::min(frames, m_block_frames - m_index);
            const float* const block = &m_blocks[0][m_index * channels];
            if (m_gain >= 1 && m_step == 0) {
                std::copy_n(block, count * channels, buffer);
            } else {
                for (int64_t i = 0; i < count; i++) {
                    const float gain = m_gain + float(m_index + i) * m_step;
                    for (int channel = 0; channel < channels; channel++)
                        buffer[i * channels + channel] = block[i * channels + channel] * gain;
                }
            }
            buffer += count * channels;
            m_index += count;
            frames -= count;
        }
    }

    LSoundTime GetPosition() const override { return m_input->GetPosition() - FramesHeld(); }

    // While the input grows, what the blocks can't be filled with yet doesn't count.
    LSoundTime GetLength() const override
    {
        const int64_t missing = m_input->IsPending() ? kBlocks * m_block_frames : 0;
        return std::max<int64_t>(m_input->GetLength() - missing, 0);
    }

    void Seek(LSoundTime frame) override
    {
        m_input->Seek(frame);
        m_is_primed = false;
    }

private:
    int64_t FramesHeld() const { return m_is_primed ? kBlocks * m_block_frames - m_index : 0; }

    // The gain that a whole block stands.
    float ReadBlock(std::vector<float>& block)
    {
        m_input->Read(block.data(), m_block_frames);
        const float peak = LGetPeakLevel(block.data(), m_block_frames, GetChannels());
        return peak > m_threshold ? m_threshold / peak : 1;
    }

    void Prime()
    {
        for (int i = 0; i < kBlocks; i++)
            m_gains[i + 1] = ReadBlock(m_blocks[i]);
        m_gains[0] = m_gains[1];
        m_gain = m_gains[1];
        m_is_primed = true;
        m_index = 0;
        SetStep();
    }

    void NextBlock()
    {
        m_gain = m_target;
        std::ranges::rotate(m_blocks, m_blocks.begin() + 1);
        std::ranges::rotate(m_gains, m_gains.begin() + 1);
        m_gains.back() = ReadBlock(m_blocks.back());
        m_index = 0;
        SetStep();
    }

    // The gain moves in a straight line to one that this block and the next one stand. It rises slowly.
    void SetStep()
    {
        const float average = (m_gains[0] + m_gains[1] + m_gains[2] + m_gains[3]) / 4;
        m_target = std::min({average, m_gains[1], m_gains[2]});
        m_step = (m_target - m_gain) / float(m_block_frames);
    }

    float m_threshold;
    int64_t m_block_frames;
    std::array<std::vector<float>, kBlocks> m_blocks; // the first is being read
    std::array<float, kBlocks + 1> m_gains{};         // of the block before, and of these
    float m_gain = 1;                                 // at the beginning of the block
    float m_target = 1;                               // at its end
    float m_step = 0;                                 // for each frame
    int64_t m_index = 0;                              // in the block
    bool m_is_primed = false;
};

} // namespace

LSoundSource LLimiterPlugin::CreateFilter(const LSoundSource& input) const
{
    if (input->GetPeak() <= m_threshold)
        return input;
    return LSoundSource(std::make_shared<LLimiterFilter>(input, m_threshold));
}
