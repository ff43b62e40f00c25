/*
 * Two dialogs on top of the shared encoder dialog, one for the DVD part of the settings and one
 * for the Blu-ray part. Each supplies its title, its rows and the part that the defaults replace.
 */
#pragma once

#include "video/settingsui/encoder_settings_dialog.h"

// The settings of films on a DVD.
class DvdSettingsDialog : public EncoderSettingsDialog {
public:
    using EncoderSettingsDialog::EncoderSettingsDialog;

private:
    const char* Title() const override { return "DVD Video Encoder Settings"; }
    std::vector<SettingsRow> Rows() override;
    // Only the DVD part is replaced, so the choices for other formats stay.
    void TakeDefaults(const VideoOutputSettings& defaults) override { settings.vob = defaults.vob; }
    void OnUpdate() override;
    void OnCommand(int32_t command, int32_t extra) override;
};

// The settings of films on a Blu-ray disc.
class BluraySettingsDialog : public EncoderSettingsDialog {
public:
    using EncoderSettingsDialog::EncoderSettingsDialog;

private:
    const char* Title() const override { return "Blu-ray Video Encoding Settings"; }
    std::vector<SettingsRow> Rows() override;
    void TakeDefaults(const VideoOutputSettings& defaults) override { settings.m2ts = defaults.m2ts; }
};
