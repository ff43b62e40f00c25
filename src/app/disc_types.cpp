// The compilation always has one disc type. Changing it keeps what the new type can hold.

#include "app/commands.h"
#include "app/main_dialog.h"
#include "app/main_tables.h"
#include "discrec/driver/drive_list.h"
#include "foundation/files/paths.h"
#include "foundation/settings/settings.h"
#include "foundation/texts/text_utilities.h"
#include "windows/content_view.h"
#include "windows/dialogs/message_box.h"

#include <algorithm>
#include <utility>

namespace {

// How the window shows the disc types from the first to the last.
struct TypeLook {
    // Both ends belong to the range. The first is also the number that ResolveType uses for every
    // ISO+Joliet type in it.
    int first, last;
    // 0 when the type has neither, as with HD DVD.
    int32_t command; // of the menu item and the toolbar button
    const char* burn_text;
    const char* burn_tip;
};

// The ranges must not overlap, since FindLook takes the first that fits.
constexpr TypeLook kLooks[] = {
    {kAudioCd, kAudioCd, kMakeAudioCd, "Burn Audio CD", "Burn to Audio CD"},
    {kVideoDvd, kVideoDvd, kMakeVideoDvd, "Burn Video DVD", "Burn Video DVD or Create an Image File"},
    {kVideoBluRay, kVideoBluRay, kMakeVideoBluRay, "Burn Video Blu-ray", "Burn Video Blu-ray or Create an Image File"},
    {kDataCd, kDataCdHybrid, kMakeDataCd, "Burn Data CD", "Burn Data CD or Create an Image File"},
    {kDataDvd, kDataDvdHybrid, kMakeDataDvd, "Burn Data DVD", "Burn Data DVD or Create an Image File"},
    {kDataHdDvd, kDataHdDvdHybrid, 0, "Burn Data HD DVD", "Burn Data HD DVD or Create an Image File"},
    {kDataBluRay, kDataBluRayHybrid, kMakeDataBluRay, "Burn Data Blu-ray", "Burn Data Blu-ray or Create an Image File"},
    {kMp3Cd, kMp3Cd, kMakeMp3Cd, "Burn MP3 CD", "Burn to MP3 CD or Create an Image File"},
    {kMp3Dvd, kMp3Dvd, kMakeMp3Dvd, "Burn MP3 DVD", "Burn to MP3 DVD or Create an Image File"},
};

// Null when there is no such type.
const TypeLook* FindLook(int disk_type)
{
    const auto look = std::find_if(std::begin(kLooks), std::end(kLooks),
        [disk_type](const TypeLook& l) { return disk_type >= l.first && disk_type <= l.last; });
    return look == std::end(kLooks) ? nullptr : look;
}

// By the class of the disc and its file system.
constexpr int kDataTypes[][3] = {
    {kDataCd, kDataCdHybrid, kDataCdUdf},
    {kDataDvd, kDataDvdHybrid, kDataDvdUdf},
    {kDataHdDvd, kDataHdDvdHybrid, kDataHdDvdUdf},
    {kDataBluRay, kDataBluRayHybrid, kDataBluRayUdf},
};

struct FamilySetting {
    const char* key; // of the type last used
    int otherwise;
};

// Indexed by DiscFamily, so the order has to be Audio, Video, Data.
constexpr FamilySetting kFamilySettings[] = {
    {"DefaultAudioType", kAudioCd}, {"DefaultVideoType", kVideoDvd}, {"DefaultDataType", kDataCd}};

// The type to change to; -1 when it is none of this family.
int ResolveType(int disk_type, DiscFamily family)
{
    const FamilySetting& setting = kFamilySettings[int(family)];
    // Both tests are needed: GetDiscFamily calls any number it does not know Data, and only
    // FindLook tells whether the type exists.
    const auto is_one = [family](int type) { return FindLook(type) && GetDiscFamily(type) == family; };
    // -1 asks for the type last used. A stored number of another family is ignored: kDataCd under
    // "DefaultVideoType" gives kVideoDvd.
    if (disk_type == -1) {
        const int last = LSettings::GetInt32("Settings", setting.key, setting.otherwise);
        disk_type = is_one(last) ? last : setting.otherwise;
    }
    if (!is_one(disk_type))
        return -1;
    // Audio and video types come through here too, because GetDataFileSystem answers IsoJoliet for
    // whatever its table lacks. Their ranges hold a single number, so they stay as they are.
    if (GetDataFileSystem(disk_type) == DataFileSystem::IsoJoliet)
        disk_type = FindLook(disk_type)->first; // it has more than one number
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

DiscFamily GetDiscFamily(int disk_type)
{
    // MP3 discs are data discs technically, but are made from a track list and so belong to Audio.
    if (disk_type == kAudioCd || disk_type == kMp3Cd || disk_type == kMp3Dvd)
        return DiscFamily::Audio;
    return disk_type == kVideoDvd || disk_type == kVideoBluRay ? DiscFamily::Video : DiscFamily::Data;
}

DataFileSystem GetDataFileSystem(int disk_type)
{
    // The row is the disc class and the column the file system, so the table must follow the order
    // of both enumerations.
    const auto& types = kDataTypes[int(GetDiskTypeClass(disk_type))];
    const auto* const found = std::find(std::begin(types), std::end(types), disk_type);
    // Numbers that are not in the row count as ISO+Joliet, which covers the further numbers of
    // that kind.
    return found == std::end(types) ? DataFileSystem::IsoJoliet : DataFileSystem(found - types);
}

int GetDataType(DiscClass disc_class, DataFileSystem file_system)
{
    // The reverse of GetDataFileSystem: Dvd with Udf gives kDataDvdUdf. The indices are not
    // checked, so both values must be real enumerators.
    return kDataTypes[int(disc_class)][int(file_system)];
}

void MainDialog::HideDiscTypeControls()
{
    for (int32_t id : {kEditAudio, kNormalizeButton, kVideoSettings, kPullDownLabel, kNormalizeList, kAspectList,
             kFileSystemList, kTrackBar, kMp3Settings})
        ShowItem(id, false);
}

// Sets the type and shows it, but leaves the files alone; fitting them to the type is up to the
// callers. The type must be one that FindLook knows, as the pointer is used without a test.
void MainDialog::SelectDiscType(int disk_type)
{
    m_disk_type = disk_type;
    LSettings::SetInt("Settings", "DiskType", disk_type);
    const TypeLook& look = *FindLook(disk_type);
    for (const TypeLook& other : kLooks) {
        // Without a command there is nothing to mark. When an HD DVD type is chosen, its 0 matches
        // no other entry and all marks are cleared.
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
    // Is 0 for audio and video types, so the index is valid for them too and the list goes back to
    // ISO+Joliet.
    const auto file_system = int32_t(GetDataFileSystem(disk_type));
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

void MainDialog::ApplyDiscType()
{
    const int disk_type = LSettings::GetInt32("Settings", "DiskType", kAudioCd);
    // A stored number that fits no known type starts the window with an audio CD.
    ChangeDiscType(FindLook(disk_type) ? disk_type : kAudioCd);
}

// Stays within the family or moves the files to another one, then refreshes the whole window. The
// refresh also runs when nothing changed, because the menu, toolbar or tab may have been altered
// by the click.
void MainDialog::ChangeDiscType(int disk_type, DiscFamily family)
{
    disk_type = ResolveType(disk_type, family);
    // Negative means that the type is not of the given family. An inner call, set off by controls
    // that are being updated, ends here as well.
    if (m_changing_type || disk_type < 0)
        return;
    Changing changing(m_changing_type);
    StopPlayback();
    m_on_tool_page = false; // it is to be seen
    // Taken before the change, since the focus at the end depends on whether the view was
    // exchanged.
    const bool stays = IsFamily(family);
    if (stays) {
        ChangeWithinFamily(disk_type);
    } else if (ConfirmSwitch(family)) {
        MoveToFamily(disk_type);
    } else {
        // Selecting the old type again puts the marks and lists back to what the compilation still
        // is.
        SelectDiscType(m_disk_type);
        m_missing_paths.push_back("The disc type was not changed.");
    }
    RefreshLabel();
    TreeExpandItem(kTree, TreeGetRoot(kTree));
    UpdateCapacityText();
    UpdateListBackground();
    OnUpdate();
    LayOut();
    if (!stays)
        SetFocus(IsFamily(DiscFamily::Data) ? kTree : kList); // the other view has gone, perhaps with the keyboard
}

void MainDialog::ChangeWithinFamily(int disk_type)
{
    // An MP3 disc of files that cannot be converted would not be one.
    const bool needs_converting = std::any_of(m_tracks.begin(), m_tracks.end(),
        [](const auto& track) { return LStrToLower(LGetFileExtension(track->path)) != ".mp3"; });
    // One track without the extension is enough to stay an audio CD; ".MP3" in capitals counts as
    // MP3. Between the two MP3 types no check is needed.
    if (m_disk_type == kAudioCd && disk_type != kAudioCd && needs_converting) {
        if (!m_suppress_prompts)
            TellNotYet("Converting audio files to MP3");
        // Resolving again also resets the stored last audio type, which ChangeDiscType had already
        // set to the MP3 type.
        disk_type = ResolveType(kAudioCd, DiscFamily::Audio);
    }
    const bool changes = disk_type != m_disk_type;
    // Only adds to the flag: going back to the same type must not hide earlier changes.
    m_modified |= changes;
    SelectDiscType(disk_type);
    // The last operand does the removing, so the order matters: files are dropped only after a
    // real change to a file system with an ISO part. ISO 9660 keeps the length of a file extent in
    // 32 bits, hence the limit near 4,294,967,296 bytes.
    if (changes && IsFamily(DiscFamily::Data) && GetDataFileSystem(disk_type) != DataFileSystem::Udf &&
        RemoveOversizeFiles()) {
        constexpr const char* kRemoved =
            "Files were present that exceed the maximum file size for the ISO Filesystem (4.3GB). These have been "
            "removed from the compilation.";
        // Without prompts the message joins the list of what was left out instead of stopping the
        // run.
        if (m_suppress_prompts)
            m_missing_paths.push_back(kRemoved);
        else
            ShowWarningBox(kRemoved, "Orvelle Disc Burning");
    }
}

// Data discs take every file.
bool MainDialog::ConfirmSwitch(DiscFamily family)
{
    if (family == DiscFamily::Data || EntryCount() == 0 || m_suppress_prompts)
        return true;
    // Data has returned above, so only these two names are possible.
    const char* const name = family == DiscFamily::Audio ? "Audio" : "Video";
    return LAskTwoButtons(ContentView(),
        LFormat("Files which are not compatible with the %s format will be removed from the file list.  Are you sure "
                "that you want to switch to %s?",
            name, name),
        "Confirm Switch", LFormat("Switch to %s", name), "Cancel");
}

// Everything needed to undo a move to another family. It owns the tracks and titles, so dropping
// it frees them.
struct MainDialog::Compilation {
    int disk_type;
    bool modified;
    int menu_template;
    LAbstractFileSystem files;
    std::vector<std::unique_ptr<LAudioCDTrack>> tracks;
    std::vector<std::unique_ptr<VideoTitleEntry>> titles;
    // The list's texts, one for each row; PutBack hands them to the rows again so that edited
    // names survive.
    std::vector<std::string> row_names;
};

std::vector<std::string> MainDialog::SourcePaths() const
{
    std::vector<std::string> paths;
    for (const auto& track : m_tracks)
        paths.push_back(track->path);
    for (const auto& title : m_titles)
        paths.push_back(title->path);
    // Folders are not kept: the files in the tree are reduced to their paths on the computer.
    for (const LFileSystemNode* file : FilesBelow(*m_files.GetRoot()))
        paths.push_back(file->SourcePath());
    return paths;
}

// Leaves the window with an empty one.
MainDialog::Compilation MainDialog::TakeCompilation()
{
    // Each exchange leaves an empty container behind, and the new file system keeps the label.
    // Type, flag and template are copied.
    Compilation taken{m_disk_type, m_modified, m_menu_template,
        std::exchange(m_files, LAbstractFileSystem(m_files.Label())), std::exchange(m_tracks, {}),
        std::exchange(m_titles, {}), {}};
    // Must come before ClearCompilation, after which the rows can no longer be read.
    for (int32_t row = 0; row < ListGetRowCount(kList); row++)
        taken.row_names.push_back(ListGetRowText(kList, row));
    ClearCompilation();
    return taken;
}

void MainDialog::PutBack(Compilation compilation)
{
    ClearCompilation();
    // The type comes before the rows, so that the list already has the right columns when they are
    // shown.
    SelectDiscType(compilation.disk_type);
    m_files = std::move(compilation.files);
    m_tracks = std::move(compilation.tracks);
    m_titles = std::move(compilation.titles);
    ShowFiles();
    // Rows and tracks have the same order, so the index serves both. The same holds for titles
    // below.
    for (size_t i = 0; i < m_tracks.size(); i++)
        ShowTrack(int32_t(i), compilation.row_names[i]);
    for (size_t i = 0; i < m_titles.size(); i++)
        ShowTitle(int32_t(i), compilation.row_names[i]);
    // Set last, so that nothing done while restoring leaves the compilation marked as changed.
    m_modified = compilation.modified;
    m_menu_template = compilation.menu_template;
}

// Takes the compilation apart and adds its source files again under the new type, so the usual
// checks decide what may stay. The old one is held until the outcome is known.
void MainDialog::MoveToFamily(int disk_type)
{
    // Collected first, since TakeCompilation empties the containers that the paths come from.
    const std::vector<std::string> paths = SourcePaths();
    Compilation old = TakeCompilation();
    SelectDiscType(disk_type);
    if (paths.empty()) {
        // An empty compilation that changes its type is not a change worth saving.
        m_modified = old.modified;
        return;
    }
    // The person knows that unsuitable files go.
    const bool suppressed = std::exchange(m_suppress_prompts, m_suppress_prompts || !IsFamily(DiscFamily::Data));
    const LTaskResult result = AddPaths(IsFamily(DiscFamily::Video) ? "Moving Video Files" : "Add Files", paths);
    m_suppress_prompts = suppressed;
    if (result == LTaskResult::Cancelled) {
        // Whatever was added before the cancellation is thrown away; the old compilation returns
        // whole, with its type and names.
        PutBack(std::move(old));
        m_missing_paths.push_back("The change of the disc type was cancelled.");
    } else {
        m_modified = true;
    }
    TellWhatWasLeftOut();
}

void MainDialog::SetNormalizeLevel(int percent)
{
    // 0 means off and must not be clamped. Other values are brought into range: 50 becomes 80 and
    // 130 becomes 100.
    if (percent != 0)
        percent = std::clamp(percent, 80, 100);
    LSettings::SetInt("Settings", "NormalizeLevel", percent);
    for (int32_t item = 0; item < int32_t(std::size(kNormalizeLevels)); item++) {
        // The commands must be numbered without gaps from kNormalizeOff, in the order of
        // kNormalizeLevels. A percentage that is not in that table leaves no menu item marked and
        // the list unchanged.
        CheckMenuItem(kNormalizeOff + item, kNormalizeLevels[item] == percent);
        if (kNormalizeLevels[item] == percent)
            PullDownSelect(kNormalizeList, item);
    }
}
