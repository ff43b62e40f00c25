#include "sound/plugins/effect_plugin.h"

#include "foundation/files/file.h"
#include "foundation/files/paths.h"
#include "foundation/files/standard_folders.h"
#include "platform/audio/effects/effect.h"
#include "sound/levels.h"

#include <algorithm>
#include <cmath>
#include <filesystem>

namespace {

constexpr const char* kPresetExtension = ".aupreset";

enum : uint16_t { kUri = 0x2004, kState = 0x2005, kPresetNumber = 0x2006, kPresetName = 0x2007 };

// An effect for one side runs once for each; one for two gets a single one twice.
class LEffectFilter : public LSoundFilter {
public:
    LEffectFilter(const LSoundSource& input, const platform::EffectKind& kind, const std::vector<float>& values)
        : LSoundFilter(input, input->GetSampleRate(), input->GetChannels(), kNoFirmPeak)
        , m_kind(kind)
        , m_values(values)
        , m_inputs(kind.inputCount())
        , m_outputs(kind.outputCount())
    {
        Begin();
        m_sides.resize(2 * std::max({int(GetChannels()) + 1, m_inputs, m_outputs}), std::vector<float>(kBlock));
    }

    void Read(float* buffer, int64_t frames) override
    {
        for (; frames > 0; frames -= kBlock, buffer += kBlock * GetChannels()) {
            const int64_t count = std::min(frames, kBlock);
            m_input->Read(buffer, count);
            if (m_error == kSoundHealthy)
                Change(buffer, count);
        }
    }

    void Seek(LSoundTime frame) override
    {
        m_input->Seek(frame);
        Begin();
    }

private:
    static constexpr int64_t kBlock = 8192;

    void Begin()
    {
        m_effects.clear();
        for (int channel = 0; channel < GetChannels(); channel += m_inputs)
            m_effects.push_back(std::make_unique<platform::Effect>(m_kind, GetSampleRate(), m_values));
        for (const auto& effect : m_effects)
            if (!effect->isOpen())
                m_error = kSoundFailed;
    }

    void Change(float* buffer, int64_t frames)
    {
        const int channels = GetChannels();
        const size_t half = m_sides.size() / 2;
        for (int channel = 0; channel < channels; channel++)
            for (int64_t i = 0; i < frames; i++)
                m_sides[channel][i] = buffer[i * channels + channel];
        for (int first = 0; first < channels; first += m_inputs) {
            std::vector<const float*> inputs;
            std::vector<float*> outputs;
            for (int i = 0; i < m_inputs; i++)
                inputs.push_back(m_sides[std::min(first + i, channels - 1)].data());
            for (int i = 0; i < m_outputs; i++)
                outputs.push_back(m_sides[half + i].data());
            m_effects[first / m_inputs]->run(inputs, outputs, uint32_t(frames));
            for (int i = 0; i < m_inputs && first + i < channels; i++)
                for (int64_t frame = 0; frame < frames; frame++)
                    buffer[frame * channels + first + i] = outputs[std::min(i, m_outputs - 1)][frame];
        }
    }

    const platform::EffectKind& m_kind;
    const std::vector<float> m_values;
    const int m_inputs;
    const int m_outputs;
    std::vector<std::unique_ptr<platform::Effect>> m_effects;
    std::vector<std::vector<float>> m_sides; // the first half goes in, the second comes out
};

std::vector<float> StandardValues(const platform::EffectKind* kind)
{
    std::vector<float> values;
    if (kind)
        for (const platform::EffectControl& control : kind->controls())
            values.push_back(control.standard);
    return values;
}

} // namespace

bool LSoundPluginPreset::SaveToFile(const std::string& path) const
{
    return IsValid() && LReplaceFile(path, state);
}

bool LSoundPluginPreset::LoadFromFile(const std::string& path)
{
    name = std::filesystem::path(path).stem();
    return LReadFileBytes(path, state) && IsValid();
}

LEffectPlugin::LEffectPlugin(const std::string& uri)
    : m_uri(uri), m_kind(platform::EffectKind::find(uri)), m_values(StandardValues(m_kind))
{
}

LSoundSource LEffectPlugin::CreateFilter(const LSoundSource& input) const
{
    if (!m_kind || m_kind->inputCount() == 0 || m_kind->outputCount() == 0)
        return input;
    return LSoundSource(std::make_shared<LEffectFilter>(input, *m_kind, m_values));
}

std::unique_ptr<LSoundPlugin> LEffectPlugin::Clone() const
{
    return std::make_unique<LEffectPlugin>(m_uri);
}

std::string LEffectPlugin::GetName() const
{
    return m_kind ? m_kind->name() : "Unnamed Effect";
}

std::optional<LSoundPluginParameter> LEffectPlugin::GetParameter(int32_t index) const
{
    if (index < 0 || index >= GetParameterCount())
        return std::nullopt;
    const platform::EffectControl& control = m_kind->controls()[index];
    const double range = double(control.maximum) - control.minimum;
    const double value = range > 0 ? (double(m_values[index]) - control.minimum) / range : 0;
    return LSoundPluginParameter{LSoundPluginParameter::Fraction, control.name, "", 0, 1, std::clamp(value, 0.0, 1.0)};
}

void LEffectPlugin::SetParameter(int32_t index, double value)
{
    if (index < 0 || index >= GetParameterCount())
        return;
    const platform::EffectControl& control = m_kind->controls()[index];
    m_values[index] = float(control.minimum + (control.maximum - control.minimum) * value);
}

void LEffectPlugin::Reset()
{
    m_values = StandardValues(m_kind);
}

int32_t LEffectPlugin::GetPresetCount() const
{
    return m_kind ? int32_t(m_kind->presets().size()) : 0;
}

std::string LEffectPlugin::GetPresetName(int32_t index) const
{
    return index >= 0 && index < GetPresetCount() ? m_kind->presets()[index].name : "";
}

void LEffectPlugin::SelectPreset(int32_t index)
{
    if (index >= 0 && index < GetPresetCount())
        m_kind->readPreset(m_kind->presets()[index], m_values);
}

int32_t LEffectPlugin::GetCurrentPreset() const
{
    for (int32_t i = 0; i < GetPresetCount(); i++) {
        std::vector<float> values = m_values;
        if (m_kind->readPreset(m_kind->presets()[i], values) && values == m_values)
            return i;
    }
    return -1;
}

void LEffectPlugin::SaveSettings(LSdfWriter& file) const
{
    LSoundPlugin::SaveSettings(file);
    file.WriteTextChunk(kUri, m_uri);
    const std::string state = m_kind ? m_kind->stateText(m_values) : m_stored_state;
    if (file.BeginChunk(kState, LSdfKind::Bytes)) {
        file.WriteBytes(state.data(), state.size());
        file.EndChunk();
    }
    if (const int32_t preset = GetCurrentPreset(); preset >= 0) {
        file.WriteIntChunk(kPresetNumber, preset);
        file.WriteTextChunk(kPresetName, GetPresetName(preset));
    }
}

// The state says everything; the preset's number and name are for others.
void LEffectPlugin::LoadChunk(LSdfChunkIterator& chunk)
{
    std::string uri;
    std::vector<uint8_t> state;
    if (chunk->id == kUri && chunk.ReadString(uri)) {
        m_uri = uri;
        m_kind = platform::EffectKind::find(uri);
        Reset();
    } else if (chunk->id == kState && chunk.ReadBody(state)) {
        m_stored_state.assign(state.begin(), state.end());
        if (m_kind)
            m_kind->readState(m_stored_state, m_values);
    }
}

LSoundPluginPreset LEffectPlugin::GetStatePreset() const
{
    return {"", m_kind ? m_kind->stateText(m_values) : m_stored_state};
}

bool LEffectPlugin::ApplyPreset(const LSoundPluginPreset& preset)
{
    return m_kind && preset.IsValid() && m_kind->readState(preset.state, m_values);
}

std::string LEffectPlugin::PresetPath(const std::string& name) const
{
    if (name.empty() || LMakeValidFileName(name) != name)
        return "";
    const std::string folder = LGetAppDataSubfolder("Effect Presets") + "/" + LMakeValidFileName(GetName());
    std::error_code error;
    std::filesystem::create_directory(folder, error);
    return folder + "/" + name + kPresetExtension;
}

bool LEffectPlugin::SavePresetAs(const std::string& name) const
{
    const std::string path = PresetPath(name);
    return !path.empty() && !std::filesystem::exists(path) && GetStatePreset().SaveToFile(path);
}

bool LEffectPlugin::DeletePreset(const std::string& name) const
{
    const std::string path = PresetPath(name);
    std::error_code error;
    return !path.empty() && (std::filesystem::remove(path, error), !error);
}

std::vector<LSoundPluginPreset> LEffectPlugin::ListPresets() const
{
    std::vector<LSoundPluginPreset> presets;
    std::vector<float> unused = m_values;
    std::error_code error;
    const std::filesystem::path folder = std::filesystem::path(PresetPath("any")).parent_path();
    for (const auto& entry : std::filesystem::directory_iterator(folder, error)) {
        LSoundPluginPreset preset;
        if (entry.path().extension() == kPresetExtension && preset.LoadFromFile(entry.path()) && m_kind &&
            m_kind->readState(preset.state, unused))
            presets.push_back(std::move(preset));
    }
    std::ranges::sort(presets, {}, &LSoundPluginPreset::name);
    return presets;
}
