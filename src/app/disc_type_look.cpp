// How the window shows the disc type of the compilation.

#include "app/disc_looks.h"
#include "app/main_dialog.h"
#include "app/main_tables.h"
#include "compilation/disc_types.h"
#include "compilation/mp3_disc.h"
#include "foundation/settings/settings.h"
#include "platform/ui/label.h"

#include <algorithm>
#include <iterator>
#include <utility>

namespace {

// Keeps a change from beginning inside another one.
class Changing {
public:
    // The flag must be tested before this is created. The destructor clears it without restoring
    // an earlier value, so a nested one would end the outer protection too soon.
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

// Brings menu, toolbar, button, lists and columns in line with the type the compilation has now.
// It changes no files, so it can be called again at any time.
void MainDialog::ShowDiscType()
{
    const DiskType disk_type = m_compilation->disk_type;
    const DiscFamily family = GetDiscFamily(disk_type);
    const DiscLook* const shown = FindDiscLook(disk_type);
    for (const DiscLook& look : kDiscLooks) {
        // Looks are compared by address: just the entry that was found gets its mark, and with a
        // null pointer all marks are cleared.
        CheckMenuItem(look.command, &look == shown);
        m_tool_bar.CheckItem(look.command, &look == shown);
    }
    const std::string title = GetBurnTitle(disk_type);
    const std::string tip = family == DiscFamily::Audio ? LFormat("Burn to %s", GetDiskTypeName(disk_type)) : title;
    ButtonSetText(kBurnButton, title);
    // An audio CD is the one type whose tip does not offer an image file.
    SetItemToolTip(kBurnButton, disk_type == kAudioCd ? tip : tip + " or Create an Image File", MainAccelerators());
    SetMenuItemTitle(kBurnDisc, title);

    // Three lists share one label, so the list and the text for it are picked together.
    const auto [list, label] = family == DiscFamily::Audio   ? std::pair{kNormalizeList, "Normalization:"}
                               : family == DiscFamily::Video ? std::pair{kAspectList, "TV Aspect Ratio:"}
                                                             : std::pair{kFileSystemList, "File System:"};
    static_cast<platform::Label*>(GetItem(kPullDownLabel))->describe(*GetItem(list));
    StaticTextSetText(kPullDownLabel, label);
    ShowAspect();
    ShowNormalizeLevel();
    for (const FileSystemLook& look : kFileSystemLooks)
        if (look.file_system == GetDiskTypeFacts(disk_type).file_system) {
            PullDownSelectText(kFileSystemList, look.title);
            SetItemToolTip(kFileSystemList, look.tip, {});
        }
    SetItemToolTip(kList,
        family == DiscFamily::Video ? "List of Video files to burn to disc" : "List of Audio files to burn to disc",
        {});
    for (int32_t column : {kTitleNumberColumn, kChapterColumn})
        ListShowColumn(kList, column, family == DiscFamily::Video);
    ListSetColumnEditable(kList, kNameColumn, disk_type != kAudioCd);
    // Audio, Video and Data count from 0, so their tabs are 1, 2 and 3. While a tool page is open
    // its tab is left alone.
    if (!m_on_tool_page)
        m_tool_bar.SelectTab(int32_t(family) + 1);
}

LTaskResult MainDialog::ChangeDiscType(DiskType disk_type)
{
    // Setting the controls below may lead back here; such an inner call ends without doing
    // anything.
    if (m_changing_type)
        return LTaskResult::Failed;
    Changing changing(m_changing_type);
    m_songs.Stop();
    // Has to be asked before the change, because afterwards IsFamily answers for the new type.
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

// False tells the caller that the command is not one for a disc type.
bool MainDialog::ChooseDiscType(int32_t command)
{
    const auto look = std::ranges::find(kDiscLooks, command, &DiscLook::command);
    if (look == std::end(kDiscLooks))
        return false;
    const bool is_data = GetDiscFamily(look->type) == DiscFamily::Data;
    // Data commands change only the kind of disc and keep the file system: with a UDF compilation,
    // the command for data CDs gives kDataCdUdf, not the type in the table.
    ChangeDiscType(
        is_data ? GetDataType(GetDiskTypeClass(look->type), GetDiskTypeFacts(m_compilation->disk_type).file_system)
                : look->type);
    return true;
}

void MainDialog::ShowCompilation()
{
    // Clears the flag while testing it, so ShowDiscType already selects the family's tab again.
    if (!std::exchange(m_on_tool_page, false))
        return;
    ShowDiscType();
    ShowChanges();
    LayOut();
}

static_assert(std::ranges::all_of(kNormalizeLooks,
                  [](const NormalizeLook& look) { return KnownNormalizeLevel(look.percent) == look.percent; }),
    "Another level would be chosen than the one that is shown.");

void MainDialog::SetNormalizeLevel(int percent)
{
    // The stored value is one of the known levels, so ShowNormalizeLevel can find it in its table.
    percent = KnownNormalizeLevel(percent);
    LSettings::SetInt("Settings", "NormalizeLevel", percent);
    ShowNormalizeLevel();
    UpdateCapacityText();
}

void MainDialog::ShowNormalizeLevel()
{
    // Reads the setting instead of taking a parameter, so it also serves ShowDiscType. A value
    // missing from the table clears all marks and leaves the list as it was.
    const int percent = LSettings::GetInt32("Settings", "NormalizeLevel");
    for (const NormalizeLook& look : kNormalizeLooks) {
        CheckMenuItem(look.command, look.percent == percent);
        if (look.percent == percent)
            PullDownSelectText(kNormalizeList, look.title);
    }
}
