#pragma once

#include "video/settingsui/encoder_settings_dialog.h"

#include <span>

// The formats of film files that differ only in their codecs.
struct FilmFileFormat {
    VideoFormat format;
    const char* title;
    std::span<const int32_t> video_codecs;
    std::span<const int32_t> audio_codecs;
    bool can_be_lossless; // pictures may stay as they are
    bool has_large_bitrates;
};

class FFmpegFormatSettingsDialog : public EncoderSettingsDialog {
public:
    explicit FFmpegFormatSettingsDialog(const VideoOutputSettings& present);

private:
    const char* Title() const override { return m_format.title; }
    std::vector<SettingsRow> Rows() override;
    bool HasDefaultsButton() const override { return false; }
    void TakeDefaults(const VideoOutputSettings&) override {}
    void OnUpdate() override;
    void OnCommand(int32_t command, int32_t extra) override;
    bool OnOK() override;

    std::vector<SettingsRow::Item> CodecItems(std::span<const int32_t> codecs) const;

    const FilmFileFormat& m_format;
    int32_t m_channels; // 0: as many as the film has
};
