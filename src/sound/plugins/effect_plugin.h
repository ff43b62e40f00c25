#pragma once

#include "sound/plugins/plugin_info.h"

#include <vector>

namespace platform {
class EffectKind;
}

// The settings of an effect under a name, in a file of their own.
struct LSoundPluginPreset {
    std::string name;
    std::string state; // the effect's own text

    bool IsValid() const;
    LSoundPluginInfo GetPluginInfo() const; // whose it is
    bool SaveToFile(const std::string& path) const;
    bool LoadFromFile(const std::string& path); // takes the file's name
};

// An effect that somebody else has made and the system has installed.
class LEffectPlugin : public LSoundPlugin {
public:
    explicit LEffectPlugin(const std::string& uri); // without that effect it changes nothing

    LSoundSource CreateFilter(const LSoundSource& input) const override;
    std::unique_ptr<LSoundPlugin> Clone() const override; // in the first state
    std::string GetName() const override;
    LSoundPluginInfo GetInfo() const { return LSoundPluginInfo::Find(m_uri); }

    int32_t GetParameterCount() const override { return int32_t(m_values.size()); }
    std::optional<LSoundPluginParameter> GetParameter(int32_t index) const override;
    void SetParameter(int32_t index, double value) override;
    void Reset() override;

    int32_t GetPresetCount() const override;
    std::string GetPresetName(int32_t index) const override;
    void SelectPreset(int32_t index) override;
    int32_t GetCurrentPreset() const override;

    void SaveSettings(LSdfWriter& file) const override;

    LSoundPluginPreset GetStatePreset() const;          // as it is set now; with a name while that preset is unchanged
    bool ApplyPreset(const LSoundPluginPreset& preset); // false for one of another effect

    // Those of the person lie in a folder for each effect. No name replaces another, or leads out of it.
    bool SavePresetAs(const std::string& name) const;
    bool DeletePreset(const std::string& name) const; // true when there is none of this name any more
    std::vector<LSoundPluginPreset> ListPresets() const;

protected:
    void LoadChunk(LSdfChunkIterator& chunk) override;

private:
    std::string PresetPath(const std::string& name) const; // empty for an impossible name

    std::string m_uri;
    const platform::EffectKind* m_kind;
    std::vector<float> m_values;
    LSoundPluginPreset
        m_preset; // the last that was chosen or loaded; an effect that isn't here is stored with it again
    int32_t m_preset_number = -1;
};
