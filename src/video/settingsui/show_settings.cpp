/*
 * Picks a dialog by the format in the settings, shows it, and once it is accepted copies its
 * settings back to the caller and saves them.
 */
#include "video/settingsui/show_settings.h"

#include "video/settingsui/disc_settings_dialogs.h"

#include <memory>

static std::unique_ptr<EncoderSettingsDialog> MakeDialog(const VideoOutputSettings& settings)
{
    switch (settings.format) {
    case VideoFormat::Vob:
        return std::make_unique<DvdSettingsDialog>(settings);
    case VideoFormat::M2ts:
        return std::make_unique<BluraySettingsDialog>(settings);
    default:
        // The caller then returns false and leaves its settings untouched.
        return nullptr;
    }
}

bool ShowVideoOutputSettingsDialog(platform::View* parent, VideoOutputSettings& settings)
{
    const std::unique_ptr<EncoderSettingsDialog> dialog = MakeDialog(settings);
    if (!dialog || !dialog->Show(parent))
        return false;
    settings = dialog->settings;
    settings.Save();
    return true;
}
