#include "sound/amplify.h"

#include "sound/levels.h"

namespace {

class LAmplifyFilter : public LSoundFilter {
public:
    LAmplifyFilter(const LSoundSource& input, float gain)
        : LSoundFilter(input, input->GetSampleRate(), input->GetChannels(), gain > 1 ? kNoFirmPeak : input->GetPeak())
        , m_gain(gain)
    {
    }

    void Read(float* buffer, int64_t frames) override
    {
        m_input->Read(buffer, frames);
        LApplyGain(buffer, frames * GetChannels(), m_gain);
    }

private:
    float m_gain;
};

} // namespace

LSoundSource LAmplifyPlugin::CreateFilter(const LSoundSource& input) const
{
    return LSoundSource(std::make_shared<LAmplifyFilter>(input, m_gain));
}
