#include "app/disc_looks.h"
#include "app/main_dialog.h"
#include "compilation/disc_types.h"
#include "films/settingsui/show_settings.h"
#include "foundation/settings/settings.h"
#include "windows/content_view.h"

// The main window's part of the settings for films: the dialog, and the shape of the television in its list.

void MainDialog::EditVideoSettings()
{
    VideoOutputSettings settings = GetVideoSettings(m_compilation.Content());
    if (ShowVideoOutputSettingsDialog(ContentView(), settings))
        ShowAspect(); // the defaults have one, too
    UpdateCapacityText();
}

void MainDialog::ShowAspect()
{
    if (!IsFamily(DiscFamily::Video))
        return;
    const VideoOutputSettings settings = GetVideoSettings(m_compilation.Content());
    const bool is_wide = m_compilation->disk_type == kVideoBluRay ? settings.m2ts.widescreen : settings.vob.widescreen;
    PullDownSelectText(kAspectList, is_wide ? kWidescreenTv : kStandardTv);
}

void MainDialog::StoreAspect()
{
    LSettings::SetInt(VideoOutputSettings::kSection,
        m_compilation->disk_type == kVideoBluRay ? "M2TS_WideScreen" : "VOB_WideScreen",
        PullDownGetSelectedText(kAspectList) == kWidescreenTv);
}
