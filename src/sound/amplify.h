#pragma once

#include "sound/plugins/sound_plugin.h"

// Makes a source louder or quieter by a fixed factor.
class LAmplifyPlugin : public LSoundPlugin {
public:
    explicit LAmplifyPlugin(float gain = 1) : m_gain(gain) {}

    LSoundSource CreateFilter(const LSoundSource& input) const override;
    std::unique_ptr<LSoundPlugin> Clone() const override { return std::make_unique<LAmplifyPlugin>(m_gain); }
    std::string GetName() const override { return "Amplify"; }

    int32_t GetParameterCount() const override { return 1; } // the gain in percent
    std::optional<LSoundPluginParameter> GetParameter(int32_t index) const override;
    void SetParameter(int32_t index, double value) override;
    void Reset() override { m_gain = 1; }

    int32_t GetPresetCount() const override;
    std::string GetPresetName(int32_t index) const override;
    void SelectPreset(int32_t index) override;
    int32_t GetCurrentPreset() const override;

    void SaveSettings(LSdfWriter& file) const override;
    void LoadOldSettings(LSdfChunkIterator& chunk) override;

protected:
    void LoadChunk(LSdfChunkIterator& chunk) override;

private:
    double Percent() const;

    float m_gain;
};
