#pragma once

#include "films/settingsui/encoder_settings_dialog.h"

#include <optional>

// The settings of films on a DVD.
class DvdSettingsDialog : public EncoderSettingsDialog {
public:
    explicit DvdSettingsDialog(const VideoOutputSettings& present);
    void Save() const override;

private:
    std::vector<SettingsRow> Rows() override;
    void TakeDefaults(const VideoOutputSettings& defaults) override;
    void OnUpdate() override;
    void OnCommand(int32_t command, int32_t extra) override;

    // The television as long as nobody has chosen one: it suits the first film.
    std::optional<bool> m_found_pal, m_found_widescreen;
};

// The settings of films on a Blu-ray disc.
class BluraySettingsDialog : public EncoderSettingsDialog {
public:
    using EncoderSettingsDialog::EncoderSettingsDialog;

private:
    std::vector<SettingsRow> Rows() override;
    void TakeDefaults(const VideoOutputSettings& defaults) override { settings.m2ts = defaults.m2ts; }
};
