#pragma once

#include "films/settingsui/encoder_settings_dialog.h"

// For the formats that differ only in their codecs.
class FFmpegFormatSettingsDialog : public EncoderSettingsDialog {
public:
    explicit FFmpegFormatSettingsDialog(const VideoOutputSettings& present);

private:
    std::vector<SettingsRow> Rows() override;
    bool HasDefaultsButton() const override { return false; }
    void TakeDefaults(const VideoOutputSettings&) override {}
    void OnUpdate() override;
    void OnCommand(int32_t command, int32_t extra) override;
    bool OnOK() override;

    std::vector<SettingsRow::Item> CodecItems(std::span<const int32_t> codecs) const;

    const CodecChoice& m_codecs;
    int32_t m_channels; // 0: as many as the film has
};
