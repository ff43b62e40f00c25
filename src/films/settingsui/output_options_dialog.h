#pragma once

#include "controls/decimal_input.h"
#include "films/settingsui/encoder_settings_dialog.h"

// Size and frame rate of a film, for formats that have no other settings.
class VideoOutputOptionsDialog : public EncoderSettingsDialog {
public:
    using EncoderSettingsDialog::EncoderSettingsDialog;

private:
    const char* Title() const override { return "Video Output Options"; }
    std::vector<SettingsRow> Rows() override;
    bool HasDefaultsButton() const override { return false; }
    void TakeDefaults(const VideoOutputSettings&) override {}
    void OnInitDialog() override;
    void OnUpdate() override;
    void OnCommand(int32_t command, int32_t extra) override;
    bool OnOK() override;
    void KeepShape(bool by_width);

    int32_t m_shape = 0;
    int32_t m_frame_rate = 0; // stands for the field with decimals
    LDecimalInputControl m_rate_field;
    std::string m_fixed_rate; // why the frame rate can't be changed
    bool m_is_keeping_shape = false;
};
