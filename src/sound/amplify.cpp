#include "sound/amplify.h"

#include "sound/levels.h"

#include <cmath>
#include <cstring>
#include <iterator>
#include <vector>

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

constexpr struct {
    const char* name;
    int32_t percent;
} kPresets[] = {{"Quarter Volume", 25}, {"Half Volume", 50}, {"Double Volume", 200}, {"Triple Volume", 300}};

enum : uint16_t { kOldGain = 0x2000, kGain = 0x2001 };

} // namespace

LSoundSource LAmplifyPlugin::CreateFilter(const LSoundSource& input) const
{
    return LSoundSource(std::make_shared<LAmplifyFilter>(input, m_gain));
}

double LAmplifyPlugin::Percent() const
{
    constexpr float kRounding = 0.001f; // 15 % became 15.000001
    return std::ceil(m_gain * 100 - kRounding);
}

std::optional<LSoundPluginParameter> LAmplifyPlugin::GetParameter(int32_t index) const
{
    if (index != 0)
        return std::nullopt;
    return LSoundPluginParameter{LSoundPluginParameter::Integer, "Gain Percentage", "%", 1, 400, Percent()};
}

void LAmplifyPlugin::SetParameter(int32_t index, double value)
{
    if (index == 0)
        m_gain = float(value / 100);
}

int32_t LAmplifyPlugin::GetPresetCount() const
{
    return int32_t(std::size(kPresets));
}

std::string LAmplifyPlugin::GetPresetName(int32_t index) const
{
    return index >= 0 && index < GetPresetCount() ? kPresets[index].name : "";
}

void LAmplifyPlugin::SelectPreset(int32_t index)
{
    if (index >= 0 && index < GetPresetCount())
        SetParameter(0, kPresets[index].percent);
}

int32_t LAmplifyPlugin::GetCurrentPreset() const
{
    for (int32_t i = 0; i < GetPresetCount(); i++)
        if (kPresets[i].percent == Percent())
            return i;
    return -1;
}

void LAmplifyPlugin::SaveSettings(LSdfWriter& file) const
{
    LSoundPlugin::SaveSettings(file);
    file.WriteFloatChunk(kGain, m_gain);
}

void LAmplifyPlugin::LoadOldSettings(LSdfChunkIterator& chunk)
{
    std::vector<uint8_t> body;
    if (chunk.ReadBody(body) && body.size() >= sizeof m_gain)
        memcpy(&m_gain, body.data(), sizeof m_gain);
}

void LAmplifyPlugin::LoadChunk(LSdfChunkIterator& chunk)
{
    constexpr float kOldUnit = 1 << 24;
    int32_t old_gain = 0;
    if (chunk->id == kGain) {
        chunk.ReadFloat(m_gain);
    } else if (chunk->id == kOldGain) {
        chunk.ReadInt(old_gain);
        m_gain = float(old_gain) / kOldUnit;
    }
}
