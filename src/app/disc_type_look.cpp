// How the window shows the disc type of the compilation.

#include "app/commands.h"
#include "app/main_dialog.h"
#include "app/main_tables.h"
#include "compilation/disc_types.h"
#include "foundation/settings/settings.h"

#include <algorithm>
#include <iterator>
#include <utility>

namespace {

struct TypeLook {
    DiskType type;   // of data discs the one with ISO 9660
    int32_t command; // of the menu item and the toolbar button
    const char* burn_text;
    const char* burn_tip;
};

constexpr TypeLook kLooks[] = {
    {kAudioCd, kMakeAudioCd, "Burn Audio CD", "Burn to Audio CD"},
    {kVideoDvd, kMakeVideoDvd, "Burn Video DVD", "Burn Video DVD or Create an Image File"},
    {kVideoBluRay, kMakeVideoBluRay, "Burn Video Blu-ray", "Burn Video Blu-ray or Create an Image File"},
    {kDataCd, kMakeDataCd, "Burn Data CD", "Burn Data CD or Create an Image File"},
    {kDataDvd, kMakeDataDvd, "Burn Data DVD", "Burn Data DVD or Create an Image File"},
    {kDataHdDvd, 0, "Burn Data HD DVD", "Burn Data HD DVD or Create an Image File"},
    {kDataBluRay, kMakeDataBluRay, "Burn Data Blu-ray", "Burn Data Blu-ray or Create an Image File"},
    {kMp3Cd, kMakeMp3Cd, "Burn MP3 CD", "Burn to MP3 CD or Create an Image File"},
    {kMp3Dvd, kMakeMp3Dvd, "Burn MP3 DVD", "Burn to MP3 DVD or Create an Image File"},
};

const TypeLook& FindLook(DiskType disk_type)
{
    if (GetDiscFamily(disk_type) == DiscFamily::Data)
        disk_type = GetDataType(GetDiskTypeClass(disk_type), DataFileSystem::IsoJoliet);
    return *std::ranges::find(kLooks, disk_type, &TypeLook::type);
}

// Keeps a change from beginning inside another one.
class Changing {
public:
    explicit Changing(bool& flag) : m_flag(flag) { m_flag = true; }
    ~Changing() { m_flag = false; }

private:
    bool& m_flag;
};

} // namespace

void MainDialog::HideDiscTypeControls()
{
    for (int32_t id : {kEditAudio, kNormalizeButton, kVideoSettings, kPullDownLabel, kNormalizeList, kAspectList,
             kFileSystemList, kTrackBar, kMp3Settings})
        ShowItem(id, false);
}

void MainDialog::ShowDiscType()
{
    const DiskType disk_type = m_compilation->disk_type;
    const TypeLook& look = FindLook(disk_type);
    for (const TypeLook& other : kLooks) {
        if (!other.command)
            continue;
        CheckMenuItem(other.command, other.command == look.command);
        m_tool_bar.CheckItem(other.command, other.command == look.command);
    }
    ButtonSetText(kBurnButton, look.burn_text);
    SetItemToolTip(kBurnButton, look.burn_tip, MainAccelerators());
    SetMenuItemTitle(kBurnDisc, look.burn_text);

    const DiscFamily family = GetDiscFamily(disk_type);
    static constexpr const char* kLabels[] = {"Normalization:", "TV Aspect Ratio:", "File System:"};
    StaticTextSetText(kPullDownLabel, kLabels[int(family)]);
    static constexpr const char* kTips[] = {
        "Use an ISO+Joliet Filesystem", "Use an Hybrid UDF + ISO+Joliet Filesystem", "Use a UDF Filesystem"};
    ShowAspect();
    const auto file_system = int32_t(GetDiskTypeFacts(disk_type).file_system);
    PullDownSelect(kFileSystemList, file_system);
    SetItemToolTip(kFileSystemList, kTips[file_system], {});
    SetItemToolTip(kList,
        family == DiscFamily::Video ? "List of Video files to burn to disc" : "List of Audio files to burn to disc",
        {});
    for (int32_t column : {kTitleNumberColumn, kChapterColumn})
        ListShowColumn(kList, column, family == DiscFamily::Video);
    ListSetColumnEditable(kList, kNameColumn, disk_type != kAudioCd);
    if (!m_on_tool_page)
        m_tool_bar.SelectTab(int32_t(family) + 1);
}

LTaskResult MainDialog::ChangeDiscType(DiskType disk_type)
{
    if (m_changing_type)
        return LTaskResult::Failed;
    Changing changing(m_changing_type);
    StopPlayback();
    const bool stays = IsFamily(GetDiscFamily(disk_type));
    const LTaskResult result = CommandLineRun::ChangeDiscType(disk_type);
    m_on_tool_page = false; // it is to be seen
    ShowDiscType();         // also when it has stayed: the toolbar may have another tab
    ShowChanges();
    LayOut();
    if (!stays)
        SetFocus(IsFamily(DiscFamily::Data) ? kTree : kList); // the other view has gone, perhaps with the keyboard
    return result;
}

void MainDialog::ChangeToFamily(DiscFamily family)
{
    // The type last used may be another window's or a script's.
    ChangeDiscType(IsFamily(family) ? m_compilation->disk_type : GetLastDiscType(family));
}

void MainDialog::ChangeToDataDisc(DiscClass disc)
{
    ChangeDiscType(GetDataType(disc, GetDiskTypeFacts(m_compilation->disk_type).file_system));
}

void MainDialog::ShowCompilation()
{
    if (!std::exchange(m_on_tool_page, false))
        return;
    ShowDiscType();
    ShowChanges();
    LayOut();
}

void MainDialog::SetNormalizeLevel(int percent)
{
    CommandLineRun::SetNormalizeLevel(percent);
    percent = LSettings::GetInt32("Settings", "NormalizeLevel");
    for (int32_t item = 0; item < int32_t(std::size(kNormalizeLevels)); item++) {
        CheckMenuItem(kNormalizeOff + item, kNormalizeLevels[item] == percent);
        if (kNormalizeLevels[item] == percent)
            PullDownSelect(kNormalizeList, item);
    }
}
