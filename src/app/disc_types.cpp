// The compilation always has one disc type. Changing it keeps what the new type can hold.

#include "app/commands.h"
#include "app/main_dialog.h"
#include "app/media_extensions.h"
#include "discrec/driver/drive_list.h"
#include "foundation/files/paths.h"
#include "foundation/settings/settings.h"
#include "foundation/system/system_info.h"
#include "foundation/texts/text_utilities.h"
#include "windows/content_view.h"
#include "windows/dialogs/message_box.h"

#include <algorithm>

namespace {

// How the window shows a disc type.
struct TypeLook {
    int disk_type;
    int32_t command; // of its menu item and toolbar button
    const char* burn_text;
};

constexpr TypeLook kLooks[] = {
    {kAudioCd, kMakeAudioCd, "Burn Audio CD"},
    {kVideoDvd, kMakeVideoDvd, "Burn Video DVD"},
    {kVideoBluRay, kMakeVideoBluRay, "Burn Video Blu-ray"},
    {kDataCd, kMakeDataCd, "Burn Data CD"},
    {kDataCdUdf, kMakeDataCd, "Burn Data CD"},
    {kDataCdHybrid, kMakeDataCd, "Burn Data CD"},
    {kDataDvd, kMakeDataDvd, "Burn Data DVD"},
    {kDataDvdUdf, kMakeDataDvd, "Burn Data DVD"},
    {kDataDvdHybrid, kMakeDataDvd, "Burn Data DVD"},
    {kDataHdDvd, 0, "Burn Data HD DVD"},
    {kDataHdDvdUdf, 0, "Burn Data HD DVD"},
    {kDataHdDvdHybrid, 0, "Burn Data HD DVD"},
    {kDataBluRay, kMakeDataBluRay, "Burn Data Blu-ray"},
    {kDataBluRayUdf, kMakeDataBluRay, "Burn Data Blu-ray"},
    {kDataBluRayHybrid, kMakeDataBluRay, "Burn Data Blu-ray"},
    {kMp3Cd, kMakeMp3Cd, "Burn MP3 CD"},
    {kMp3Dvd, kMakeMp3Dvd, "Burn MP3 DVD"},
};

const TypeLook& LookOf(int disk_type)
{
    const auto look = std::find_if(
        std::begin(kLooks), std::end(kLooks), [disk_type](const TypeLook& l) { return l.disk_type == disk_type; });
    return look == std::end(kLooks) ? kLooks[3] : *look;
}

bool IsKnown(int disk_type)
{
    return LookOf(disk_type).disk_type == disk_type;
}

enum class FileSystem : int32_t { IsoJoliet, Hybrid, Udf }; // as in the pull-down list

FileSystem FileSystemOf(int disk_type)
{
    switch (disk_type) {
    case kDataCdHybrid:
    case kDataDvdHybrid:
    case kDataHdDvdHybrid:
    case kDataBluRayHybrid:
        return FileSystem::Hybrid;
    case kDataCdUdf:
    case kDataDvdUdf:
    case kDataHdDvdUdf:
    case kDataBluRayUdf:
        return FileSystem::Udf;
    default:
        return FileSystem::IsoJoliet;
    }
}

} // namespace

int MainDialog::DataTypeFor(int cd, int udf, int hybrid) const
{
    const FileSystem file_system = FileSystemOf(m_disk_type);
    return file_system == FileSystem::Hybrid ? hybrid : file_system == FileSystem::Udf ? udf : cd;
}

void MainDialog::HideDiscTypeControls()
{
    for (int32_t id : {kEditAudio, kNormalizeButton, kVideoSettings, kPullDownLabel, kNormalizeList, kAspectList,
             kFileSystemList, kTrackBar, kMp3Settings})
        ShowItem(id, false);
}

void MainDialog::SelectDiscType(int disk_type)
{
    m_disk_type = disk_type;
    LSettings::SetInt("Settings", "DiskType", disk_type);
    const TypeLook& look = LookOf(disk_type);
    for (const TypeLook& other : kLooks) {
        if (!other.command)
            continue;
        CheckMenuItem(other.command, other.command == look.command);
        m_tool_bar.CheckItem(other.command, other.command == look.command);
    }
    ButtonSetText(kBurnButton, look.burn_text);
    SetMenuItemTitle(kBurnDisc, LFormat("&%s...", look.burn_text));

    static constexpr const char* kLabels[] = {"Normalization:", "TV Aspect Ratio:", "File System:"};
    StaticTextSetText(kPullDownLabel, kLabels[int(GetDiscFamily(disk_type))]);
    static constexpr const char* kTips[] = {
        "Use an ISO+Joliet Filesystem", "Use an Hybrid UDF + ISO+Joliet Filesystem", "Use a UDF Filesystem"};
    const auto file_system = int32_t(FileSystemOf(disk_type));
    PullDownSelect(kFileSystemList, file_system);
    SetItemToolTip(kFileSystemList, kTips[file_system], {});
    for (int32_t column : {kTitleNumberColumn, kChapterColumn})
        ListShowColumn(kList, column, IsFamily(DiscFamily::Video));
    ListSetColumnEditable(kList, kNameColumn, disk_type != kAudioCd);
    if (!m_on_tool_page)
        m_tool_bar.SelectTab(int32_t(GetDiscFamily(disk_type)) + 1);
    CheckMenuItem(kSelectBurner, m_burn_settings.CDDrive != kImageFileDrive);
    CheckMenuItem(kWriteToImageFile, m_burn_settings.CDDrive == kImageFileDrive);
}

void MainDialog::ApplyDiscType()
{
    ChangeDiscType(LSettings::GetInt32("Settings", "DiskType", kAudioCd));
}

void MainDialog::ChangeDiscType(int disk_type)
{
    switch (GetDiscFamily(disk_type)) {
    case DiscFamily::Audio:
        ChangeToAudioType(disk_type);
        break;
    case DiscFamily::Video:
        ChangeToVideoType(disk_type);
        break;
    case DiscFamily::Data:
        ChangeToDataType(disk_type);
        break;
    }
}

static void CollectFiles(const LFileSystemNode& folder, std::vector<std::string>& paths)
{
    for (const auto& child : folder.GetChildren()) {
        if (child->IsFolder())
            CollectFiles(*child, paths);
        else
            paths.push_back(child->SourcePath());
    }
}

std::vector<std::string> MainDialog::TakeSourcePaths()
{
    std::vector<std::string> paths;
    for (const auto& track : m_tracks)
        paths.push_back(track->path);
    for (const auto& title : m_titles)
        paths.push_back(title->path);
    CollectFiles(*m_files.GetRoot(), paths);
    ClearCompilation();
    return paths;
}

namespace {

struct FamilySetting {
    const char* key; // of the type last used
    int otherwise;
};

constexpr FamilySetting kFamilySettings[] = {
    {"DefaultAudioType", kAudioCd}, {"DefaultVideoType", kVideoDvd}, {"DefaultDataType", kDataCd}};

// The type to change to; -1 when it is none of this family.
int ResolveType(int disk_type, DiscFamily family)
{
    const FamilySetting& setting = kFamilySettings[int(family)];
    if (disk_type == -1)
        disk_type = LSettings::GetInt32("Settings", setting.key, setting.otherwise);
    if (!IsKnown(disk_type) || GetDiscFamily(disk_type) != family)
        return -1;
    LSettings::SetInt("Settings", setting.key, disk_type);
    return disk_type;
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

void MainDialog::ChangeToDataType(int disk_type)
{
    disk_type = ResolveType(disk_type, DiscFamily::Data);
    if (m_changing_type || disk_type < 0)
        return;
    Changing changing(m_changing_type);
    const bool was_data = IsFamily(DiscFamily::Data), was_modified = m_modified;
    const std::vector<std::string> paths = was_data ? std::vector<std::string>() : TakeSourcePaths();
    SelectDiscType(disk_type);
    RefreshLabel();
    if (!paths.empty())
        AddPaths("Add Files", paths, -1);
    m_modified = was_modified || !paths.empty();

    if (was_data && FileSystemOf(disk_type) != FileSystem::Udf && RemoveOversizeFiles())
        ShowWarningBox(
            "Files were present that exceed the maximum file size for the ISO Filesystem (4.3GB). These have "
            "been removed from the compilation.",
            "Orvelle Disc Burning");
    TreeExpandItem(kTree, TreeGetRoot(kTree));
    UpdateCapacityText();
    OnUpdate();
    LayOut();
}

void MainDialog::ChangeToAudioType(int disk_type)
{
    disk_type = ResolveType(disk_type, DiscFamily::Audio);
    if (m_changing_type || disk_type < 0)
        return;
    if (!IsFamily(DiscFamily::Audio) && EntryCount() > 0 && !m_suppress_prompts &&
        !LAskTwoButtons(ContentView(),
            "Files which are not compatible with the Audio format will be removed from the file list.  Are you sure "
            "that "
            "you want to switch to Audio?",
            "Confirm Switch", "Switch to Audio", "Cancel")) {
        SelectDiscType(m_disk_type);
        return;
    }
    Changing changing(m_changing_type);

    // An MP3 disc of files that cannot be converted would not be one.
    const bool becomes_mp3 = disk_type != kAudioCd && m_disk_type == kAudioCd;
    const bool needs_converting = std::any_of(m_tracks.begin(), m_tracks.end(),
        [](const auto& track) { return LStrToLower(LGetFileExtension(track->path)) != ".mp3"; });
    if (becomes_mp3 && needs_converting) {
        if (!m_suppress_prompts)
            TellNotYet("Converting audio files to MP3");
        LSettings::SetInt("Settings", "DefaultAudioType", kAudioCd);
        SelectDiscType(kAudioCd);
        return;
    }

    const bool was_audio = IsFamily(DiscFamily::Audio), was_modified = m_modified;
    std::vector<std::string> paths = was_audio ? std::vector<std::string>() : TakeSourcePaths();
    std::erase_if(paths, [](const std::string& path) { return !LIsAudioFileExtension(LGetFileExtension(path)); });
    SelectDiscType(disk_type);
    RefreshLabel();
    if (!paths.empty())
        AddPaths("Add Files", paths, -1);
    m_modified = was_modified || !paths.empty();
    UpdateCapacityText();
    UpdateListBackground();
    OnUpdate();
    LayOut();
}

void MainDialog::ChangeToVideoType(int disk_type)
{
    disk_type = ResolveType(disk_type, DiscFamily::Video);
    if (m_changing_type || disk_type < 0)
        return;
    if (!IsFamily(DiscFamily::Video) && EntryCount() > 0 && !m_suppress_prompts &&
        !LAskTwoButtons(ContentView(),
            "Files which are not compatible with the Video format will be removed from the file list.  Are you sure "
            "that "
            "you want to switch to Video?",
            "Confirm Switch", "Switch to Video", "Cancel")) {
        SelectDiscType(m_disk_type);
        return;
    }
    Changing changing(m_changing_type);
    const bool was_video = IsFamily(DiscFamily::Video), was_modified = m_modified;
    std::vector<std::string> paths = was_video ? std::vector<std::string>() : TakeSourcePaths();
    std::erase_if(paths, [](const std::string& path) {
        const std::string extension = LGetFileExtension(path);
        return IsNonMediaExtension(extension) || IsAddableAudioExtension(extension);
    });
    SelectDiscType(disk_type);
    RefreshLabel();
    if (!paths.empty())
        AddPaths("Moving Video Files", paths, -1);
    m_modified = was_modified || !paths.empty();
    UpdateCapacityText();
    UpdateListBackground();
    OnUpdate();
    LayOut();
}

void MainDialog::SetNormalizeLevel(int percent)
{
    static constexpr int kLevels[] = {0, 80, 90, 95, 100};
    const auto level = std::find(std::begin(kLevels), std::end(kLevels), percent);
    const auto item = int32_t(level == std::end(kLevels) ? 0 : level - std::begin(kLevels));
    LSettings::SetInt("Settings", "NormalizeLevel", kLevels[item]);
    CheckMenuRadioItem(kNormalizeOff, kNormalize100, kNormalizeOff + item);
    PullDownSelect(kNormalizeList, item);
}
