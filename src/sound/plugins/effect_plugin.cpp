/*
 * Runs sound through the platform's audio effects and keeps their settings and presets.
 * LEffectPlugin finds an effect by its address and holds a value for each control; CreateFilter
 * gives a copy of these to a LEffectFilter, which splits the sound into channels, runs the effects
 * and joins the channels again. A preset is the effect's state as bytes, from which the owning
 * effect can be told. When the effect isn't found, the loaded state is kept and saved again, and
 * sound passes unchanged.
 */
#include "sound/plugins/effect_plugin.h"

#include "foundation/files/file.h"
#include "foundation/files/paths.h"
#include "foundation/files/standard_folders.h"
#include "platform/audio/effects/effect.h"
#include "sound/levels.h"

#include <algorithm>
#include <filesystem>

namespace {

constexpr const char* kPresetExtension = ".aupreset";

// These numbers mark the chunks in saved settings, so changing one makes LoadChunk pass over what
// was saved before.
enum : uint16_t { kUri = 0x2004, kState = 0x2005, kPresetNumber = 0x2006, kPresetName = 0x2007 };

// An effect for one side runs once for each; one for two gets a single one twice.
class LEffectFilter : public LSoundFilter {
public:
    // The kind is kept by reference and must outlive the filter. The values are copied: later
    // changes to the plugin need a new filter.
    LEffectFilter(const LSoundSource& input, const platform::EffectKind& kind, const std::vector<float>& values)
        : LSoundFilter(input, input->GetSampleRate(), input->GetChannels(), kNoFirmPeak)
        , m_kind(kind)
        , m_values(values)
        , m_together(std::min(kind.inputCount(), kind.outputCount()))
        , m_before(GetChannels(), std::vector<float>(kBlock))
        , m_after(GetChannels() + kind.outputCount(), std::vector<float>(kBlock))
    {
        Begin();
    }

    void Read(float* buffer, int64_t frames) override
    {
        for (; frames > 0; frames -= kBlock, buffer += kBlock * GetChannels()) {
            const int64_t count = std::min(frames, kBlock);
            m_input->Read(buffer, count);
            // With an effect that couldn't be opened, the input is passed on as it is.
            if (m_error == kSoundHealthy)
                Change(buffer, count);
        }
    }

    void Seek(LSoundTime frame) override
    {
        m_input->Seek(frame);
        // Effects may remember earlier sound, such as an echo. New ones start without it.
        Begin();
    }

private:
    static constexpr int64_t kBlock = 8192;

    // Connects fresh effects to the channel buffers, each m_together channels further on. For
    // stereo, an effect with one input and one output is made twice; one with two of each is made
    // once.
    void Begin()
    {
        m_effects.clear();
        for (int first = 0; first < GetChannels(); first += m_together) {
            std::vector<const float*> inputs;
            std::vector<float*> outputs;
            // Inputs beyond m_together repeat the same channels, and those beyond the last channel
            // get the last one. A mono sound thus goes into both inputs of a stereo effect.
            for (int i = 0; i < m_kind.inputCount(); i++)
                inputs.push_back(m_before[std::min(first + i % m_together, GetChannels() - 1)].data());
            for (int i = 0; i < m_kind.outputCount(); i++)
                outputs.push_back(m_after[first + i].data());
            m_effects.push_back(std::make_unique<platform::Effect>(m_kind, GetSampleRate(), m_values, inputs, outputs));
            if (!m_effects.back()->isOpen())
                m_error = kSoundFailed;
        }
    }

    void Change(float* buffer, int64_t frames)
    {
        const int channels = GetChannels();
        // Effects want each channel by itself, while the buffer has them interleaved.
        for (int channel = 0; channel < channels; channel++)
            for (int64_t i = 0; i < frames; i++)
                m_before[channel][i] = buffer[i * channels + channel];
        // The order matters where effects have more outputs than m_together. With one input and
        // two outputs on stereo, the first effect writes channels 0 and 1, and the second then
        // replaces 1 with its own first output.
        for (const auto& effect : m_effects)
            effect->run(uint32_t(frames));
        for (int channel = 0; channel < channels; channel++)
            for (int64_t i = 0; i < frames; i++)
                buffer[i * channels + channel] = m_after[channel][i];
    }

    const platform::EffectKind& m_kind;
    const std::vector<float> m_values;
    const int m_together; // sides that one effect changes
    // The effects are given the addresses of these buffers when they are made, so neither list may
    // be resized while they exist.
    std::vector<std::vector<float>> m_before;
    // Has room for outputs beyond the last channel, which are written but not copied back: a
    // stereo effect on mono sound uses two, and only the first is heard.
    std::vector<std::vector<float>> m_after;
    // Declared last and so destroyed first, while the buffers are still there.
    std::vector<std::unique_ptr<platform::Effect>> m_effects;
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

LSoundPluginInfo LSoundPluginPreset::GetPluginInfo() const
{
    return IsValid() ? LSoundPluginInfo::Find(platform::EffectKind::ownerOf(state)) : LSoundPluginInfo();
}

bool LSoundPluginPreset::IsValid() const
{
    return !platform::EffectKind::ownerOf(state).empty();
}

bool LSoundPluginPreset::SaveToFile(const std::string& path) const
{
    return IsValid() && LReplaceFile(path, state);
}

bool LSoundPluginPreset::LoadFromFile(const std::string& path)
{
    constexpr uintmax_t kLargest = 1 << 20; // no effect has that much to say
    std::error_code error;
    name = std::filesystem::path(path).stem();
    state.clear();
    // When the size can't be found out, file_size returns the largest number there is, which fails
    // this comparison too.
    return std::filesystem::file_size(path, error) <= kLargest && LReadFileBytes(path, state) && IsValid();
}

LEffectPlugin::LEffectPlugin(const std::string& uri)
    : m_uri(uri), m_kind(platform::EffectKind::find(uri)), m_values(StandardValues(m_kind))
{
}

LSoundSource LEffectPlugin::CreateFilter(const LSoundSource& input) const
{
    // Without inputs or outputs m_together would be 0, and the loop in Begin would never get on.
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
    // Controls are shown as a fraction of their range: from 20 to 220, a value of 70 is 0.25. A
    // control without a range shows 0 instead of dividing by it.
    const double value = range > 0 ? (double(m_values[index]) - control.minimum) / range : 0;
    return LSoundPluginParameter{LSoundPluginParameter::Fraction, control.name, "", 0, 1, std::clamp(value, 0.0, 1.0)};
}

void LEffectPlugin::SetParameter(int32_t index, double value)
{
    if (index < 0 || index >= GetParameterCount())
        return;
    const platform::EffectControl& control = m_kind->controls()[index];
    // The way back from the fraction: 0.25 between 20 and 220 is 70. The effect's control has the
    // last word on the value.
    m_values[index] = control.within(control.minimum + (double(control.maximum) - control.minimum) * value);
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
    // The state is remembered with the name, so that GetStatePreset can tell later whether the
    // values are still those of the preset.
    if (index >= 0 && index < GetPresetCount() && m_kind->readPreset(m_kind->presets()[index], m_values))
        m_preset = {GetPresetName(index), m_kind->stateText(m_values)};
}

int32_t LEffectPlugin::GetCurrentPreset() const
{
    for (int32_t i = 0; i < GetPresetCount(); i++) {
        // A copy, because readPreset writes into the values it is given, and looking must not
        // change the settings.
        std::vector<float> values = m_values;
        if (m_kind->readPreset(m_kind->presets()[i], values) && values == m_values)
            return i;
    }
    return -1;
}

void LEffectPlugin::SaveSettings(LSdfWriter& file) const
{
    LSoundPlugin::SaveSettings(file);
    // The address has to be written before the rest: on reading it, LoadChunk drops the state,
    // number and name it had.
    file.WriteTextChunk(kUri, m_uri);
    const LSoundPluginPreset preset = GetStatePreset();
    if (file.BeginChunk(kState, LSdfKind::Bytes)) {
        file.WriteBytes(preset.state.data(), preset.state.size());
        file.EndChunk();
    }
    // Without the effect, the number and name that were loaded are written again, so they survive
    // a save on a machine that lacks it.
    const int32_t number = m_kind ? GetCurrentPreset() : m_preset_number;
    if (number >= 0) {
        file.WriteIntChunk(kPresetNumber, number);
        file.WriteTextChunk(kPresetName, m_kind ? GetPresetName(number) : preset.name);
    }
}

// The state says everything; the preset's number is for others.
void LEffectPlugin::LoadChunk(LSdfChunkIterator& chunk)
{
    std::string uri;
    std::vector<uint8_t> state;
    if (chunk->id == kUri && chunk.ReadString(uri)) {
        m_uri = uri;
        m_kind = platform::EffectKind::find(uri);
        m_preset = {};
        m_preset_number = -1;
        // The list of values must fit the new effect's controls before a state is read into it.
        Reset();
    } else if (chunk->id == kState && chunk.ReadBody(state)) {
        // Kept even when the effect isn't there, since GetStatePreset then has nothing else to
        // save.
        m_preset.state.assign(state.begin(), state.end());
        if (m_kind)
            m_kind->readState(m_preset.state, m_values);
    } else if (chunk->id == kPresetNumber) {
        chunk.ReadInt(m_preset_number);
    } else if (chunk->id == kPresetName) {
        chunk.ReadString(m_preset.name);
    }
}

LSoundPluginPreset LEffectPlugin::GetStatePreset() const
{
    if (!m_kind)
        return m_preset;
    const std::string state = m_kind->stateText(m_values);
    // The name holds only while the state is the same text as when the preset was chosen. Once a
    // control is moved, the state has no name.
    return {state == m_preset.state ? m_preset.name : "", state};
}

bool LEffectPlugin::ApplyPreset(const LSoundPluginPreset& preset)
{
    if (!m_kind || !m_kind->readState(preset.state, m_values))
        return false;
    // The state is written anew instead of copied, because GetStatePreset compares it with text
    // made the same way. The same settings written differently would lose their name.
    m_preset = {preset.name, m_kind->stateText(m_values)};
    return true;
}

// The folder has the effect's address for its name: what effects are called may be the same, or depend on the language.
std::string LEffectPlugin::PresetPath(const std::string& name) const
{
    const std::string folder = LMakePath(LMakePath(LGetAppDataFolder(), "Effect Presets"), LMakeValidFileName(m_uri));
    // A name that would have to be altered for the file system is refused with an empty path;
    // otherwise two names could end up as one file.
    return name.empty() || LMakeValidFileName(name) != name ? "" : LMakePath(folder, name, kPresetExtension);
}

bool LEffectPlugin::SavePresetAs(const std::string& name) const
{
    const std::string path = PresetPath(name);
    std::error_code error;
    // An existing preset isn't overwritten; it has to be deleted first.
    if (path.empty() || std::filesystem::exists(path, error))
        return false;
    // An error here needs no look of its own: without the folder, saving fails and says so.
    std::filesystem::create_directories(LGetFolderFromPath(path), error);
    return GetStatePreset().SaveToFile(path);
}

bool LEffectPlugin::DeletePreset(const std::string& name) const
{
    const std::string path = PresetPath(name);
    std::error_code error;
    // A file that isn't there is no error for remove, so deleting a preset that is already gone
    // counts as done.
    return !path.empty() && (std::filesystem::remove(path, error), !error);
}

std::vector<LSoundPluginPreset> LEffectPlugin::ListPresets() const
{
    std::vector<LSoundPluginPreset> presets;
    std::error_code error;
    // The name only serves to get at the folder. If that doesn't exist yet, the error makes the
    // loop end at once, and the list is empty.
    for (const auto& entry : std::filesystem::directory_iterator(LGetFolderFromPath(PresetPath("any")), error)) {
        LSoundPluginPreset preset;
        // A file copied here from another effect's folder is left out, as its state belongs to
        // that effect.
        if (entry.path().extension() == kPresetExtension && preset.LoadFromFile(entry.path()) &&
            platform::EffectKind::ownerOf(preset.state) == m_uri)
            presets.push_back(std::move(preset));
    }
    // A folder's entries come in no particular order.
    std::ranges::sort(presets, {}, &LSoundPluginPreset::name);
    return presets;
}
