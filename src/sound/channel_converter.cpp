#include "sound/channel_converter.h"

#include <algorithm>
#include <vector>

namespace {

constexpr int64_t kBlock = 8192;
constexpr float k3dB = 0.70794576f;

// How much of each input channel goes into an output channel.
using Mix = std::vector<std::vector<float>>;

struct KnownMix {
    uint8_t from;
    uint8_t to;
    Mix mix;
};

// Channels stand as in WAV files: left, right, centre, low frequencies, then pairs of surround, and of
// seven one behind the listener before these. Three and five have no channel for low frequencies.
const KnownMix* FindKnownMix(uint8_t from, uint8_t to)
{
    constexpr float k = k3dB;
    static const std::vector<KnownMix> mixes = {
        {3, 2, {{1, 0, k}, {0, 1, k}}},
        {4, 2, {{0.5f, 0, 0.5f, 0}, {0, 0.5f, 0, 0.5f}}},
        {6, 1, {{0.5f, 0.5f, k, 0.5f, k / 2, k / 2}}},
        {8, 1, {{0.5f, 0.5f, k, 0.5f, k / 2, k / 2, 0.25f, 0.25f}}},
        {5, 2, {{1, 0, k, k, 0}, {0, 1, k, 0, k}}},
        {6, 2, {{1, 0, k, 0.5f, k, 0}, {0, 1, k, 0.5f, 0, k}}},
        {7, 2, {{1, 0, k, 0.5f, 0.5f, k, 0}, {0, 1, k, 0.5f, 0.5f, 0, k}}},
        {8, 2, {{1, 0, k, 0.5f, k, 0, 0.5f, 0}, {0, 1, k, 0.5f, 0, k, 0, 0.5f}}},
        {8, 6, {{1}, {0, 1}, {0, 0, 1}, {0, 0, 0, 1}, {0, 0, 0, 0, k, 0, k}, {0, 0, 0, 0, 0, k, 0, k}}},
    };
    const auto found = std::ranges::find_if(mixes, [&](const KnownMix& m) { return m.from == from && m.to == to; });
    return found == mixes.end() ? nullptr : &*found;
}

Mix MakeMix(uint8_t from, uint8_t to)
{
    if (const KnownMix* known = FindKnownMix(from, to))
        return known->mix;
    if (to == 1)
        return {std::vector<float>(from, 1)};
    Mix mix(to); // each channel is one of the input's, and when these are used up it begins with them again
    for (int channel = 0; channel < to; channel++) {
        mix[channel].resize(from);
        mix[channel][channel % from] = 1;
    }
    return mix;
}

// How much louder than its input a mix can be.
float LargestSum(const Mix& mix)
{
    float largest = 0;
    for (const std::vector<float>& factors : mix) {
        float sum = 0;
        for (float factor : factors)
            sum += factor;
        largest = std::max(largest, sum);
    }
    return largest;
}

class LChannelFilter : public LSoundFilter {
public:
    LChannelFilter(const LSoundSource& input, const Mix& mix)
        : LSoundFilter(input, input->GetSampleRate(), uint8_t(mix.size()), input->GetPeak() * LargestSum(mix))
        , m_block(input->GetChannels() * kBlock)
    {
        for (int to = 0; to < int(mix.size()); to++)
            for (int from = 0; from < int(mix[to].size()); from++)
                if (mix[to][from] != 0)
                    m_shares.push_back({from, to, mix[to][from]});
    }

    void Read(float* buffer, int64_t frames) override
    {
        for (int64_t done = 0; done < frames; done += kBlock)
            ReadBlock(buffer + done * GetChannels(), std::min(frames - done, kBlock));
    }

private:
    struct Share {
        int from;
        int to;
        float factor;
    };

    void ReadBlock(float* buffer, int64_t frames)
    {
        m_input->Read(m_block.data(), frames);
        const int from_channels = m_input->GetChannels();
        const int to_channels = GetChannels();
        std::fill_n(buffer, frames * to_channels, 0.f);
        for (const Share& share : m_shares)
            for (int64_t i = 0; i < frames; i++)
                buffer[i * to_channels + share.to] += m_block[i * from_channels + share.from] * share.factor;
    }

    std::vector<Share> m_shares;
    std::vector<float> m_block;
};

} // namespace

LSoundSource LChannelConverterPlugin::CreateFilter(const LSoundSource& input) const
{
    if (input->GetError() != kSoundHealthy || m_channels == 0 || m_channels == input->GetChannels())
        return input;
    return LSoundSource(std::make_shared<LChannelFilter>(input, MakeMix(input->GetChannels(), m_channels)));
}
