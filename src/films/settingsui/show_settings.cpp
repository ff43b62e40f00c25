/*
 * Opens the settings dialog that suits the format of the record. MakeDialog picks it, the person
 * works on the dialog's own settings, and only after OK are these copied to the caller's record
 * and saved.
 */
#include "films/settingsui/show_settings.h"

#include "films/settingsui/disc_settings_dialogs.h"
#include "films/settingsui/film_file_dialog.h"
#include "films/settingsui/other_format_dialogs.h"
#include "films/settingsui/output_options_dialog.h"

#include <memory>

static std::unique_ptr<EncoderSettingsDialog> MakeDialog(const VideoOutputSettings& settings)
{
    if (settings.format == VideoFormat::Vob)
        return std::make_unique<DvdSettingsDialog>(settings);
    if (settings.format == VideoFormat::M2ts)
        return std::make_unique<BluraySettingsDialog>(settings);
    if (GetFilmFormat(settings.format).HasCodecChoice())
        return std::make_unique<FFmpegFormatSettingsDialog>(settings);
    // Asked after the codec check, so a format with a codec choice doesn't get here. Null leads to
    // the plain size and rate dialog.
    if (auto dialog = MakeOtherFormatDialog(settings))
        return dialog;
    return std::make_unique<VideoOutputOptionsDialog>(settings);
}

bool ShowVideoOutputSettingsDialog(platform::View* parent, VideoOutputSettings& settings)
{
    const std::unique_ptr<EncoderSettingsDialog> dialog = MakeDialog(settings);
    if (!dialog->Show(parent))
        return false;
    settings = dialog->settings;
    dialog->Save();
    return true;
}
