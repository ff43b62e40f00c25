// The one road by which files enter the compilation.

#include "app/commands.h"
#include "app/main_dialog.h"
#include "app/media_extensions.h"
#include "app/natural_order.h"
#include "discrec/driver/drive_list.h"
#include "foundation/files/folders.h"
#include "foundation/files/paths.h"
#include "foundation/files/standard_folders.h"
#include "foundation/settings/settings.h"
#include "foundation/texts/text_utilities.h"
#include "platform/optical/drives.h"
#include "sound/time_texts.h"
#include "windows/content_view.h"
#include "windows/dialogs/message_box.h"
#include "windows/dialogs/progress_dialog.h"
#include "windows/file_panels.h"

#include <algorithm>
#include <cerrno>
#include <cstring>
#include <sys/stat.h>
#include <unistd.h>

using namespace std::string_view_literals;

namespace {

constexpr int kMostAudioTracks = 99;
constexpr uint64_t kLargestIsoFile = 4294967295;

// Names that the desktop keeps for itself.
bool IsHidden(std::string_view name, DiscFamily family)
{
    if (family == DiscFamily::Data)
        return LCompareNoCase(name, ".DS_Store") == 0;
    return name.starts_with(".") || name.starts_with("__MACOSX");
}

} // namespace

void MainDialog::OnAddFiles()
{
    const DiscFamily family = GetDiscFamily(m_disk_type);
    if (m_disk_type == kAudioCd && EntryCount() >= kMostAudioTracks)
        return;
    struct Panel {
        std::string folder;
        std::string_view filter;
    };
    const Panel panel =
        family == DiscFamily::Audio
            ? Panel{LGetMusicFolder(),
                  "Audio Files\0*.mp3;*.wav;*.flac;*.ogg;*.m4a;*.aac;*.wma;*.aiff;*.opus\0All Files\0*\0"sv}
        : family == DiscFamily::Video
            ? Panel{LGetMoviesFolder(),
                  "Video Files\0*.mp4;*.mkv;*.avi;*.mov;*.mpg;*.mpeg;*.wmv;*.webm;*.vob\0All Files\0*\0"sv}
            : Panel{LGetDocumentsFolder(), {}};
    std::string folder = LSettings::GetString("Settings", "LoadFromFolder", panel.folder);
    LStringListTemplate<char> paths;
    const bool chosen = family == DiscFamily::Data
                            ? LBrowseForFilesOrFolders(ContentView(), paths, "Locate File(s)", folder)
                            : LBrowseForFiles(ContentView(), paths, "Locate File(s)", folder, panel.filter);
    if (!chosen || paths.empty() || IsOnBurner(paths.front()))
        return;
    LSettings::SetString("Settings", "LoadFromFolder", folder);
    if (LStrToLower(LGetFileExtension(paths.back())) == ".ovp") {
        OpenProject(paths.back());
        return;
    }
    AddPaths("Add Files", paths, ListGetSelectedRow(kList));
}

void MainDialog::OnAddFolder()
{
    if (m_disk_type == kAudioCd && EntryCount() >= kMostAudioTracks)
        return;
    std::string path;
    const std::string start = LSettings::GetString("Settings", "LoadFromFolder", LGetDocumentsFolder());
    if (!LBrowseForFolder(ContentView(), path, "Select a Folder to add its contents to the disc.", {}, start) ||
        IsOnBurner(path))
        return;
    LSettings::SetString("Settings", "LoadFromFolder", path);
    const int32_t count = EntryCount();
    AddFolderPath(path);
    if (!IsFamily(DiscFamily::Data) && EntryCount() == count &&
        LSettings::GetInt32("Settings", "NoWarnNoAudioFiles") == 0) {
        LMessageBox box(ContentView(),
            "There were no valid media files in the selected folder. Select the correct folder to add media to this "
            "disc.",
            "Orvelle Disc Burning");
        box.suppressionTitle = "Do not tell me this again";
        box.Run();
        LSettings::SetInt("Settings", "NoWarnNoAudioFiles", box.suppressed);
    }
}

bool MainDialog::IsOnBurner(const std::string& path)
{
    const std::string drive = platform::opticalDriveOf(path);
    if (drive.empty() || drive != GetDriveDevice(m_burn_settings.CDDrive) || m_suppress_prompts)
        return false;
    LMessageBox box(ContentView(),
        "The file being added is already on the destination drive.  Did you mean to copy the disc?",
        "Same Source and Destination");
    box.style = LMessageBox::Style::Warning;
    box.button1 = "Copy disc";
    box.button2 = "No";
    if (box.Run() == 1)
        SetTimer(kCopyDiscLater, 0);
    return true;
}

void MainDialog::OnNewFolder()
{
    LTreeItem created = nullptr;
    if (AddDataItem({.path = "Folder", .time = time(nullptr), .is_folder = true}, nullptr, &created) == Added::Yes) {
        TreeSelectItem(kTree, created);
        OnRename();
    }
}

void MainDialog::OnDrop(const std::vector<std::string>& dropped)
{
    std::vector<std::string> paths = dropped;
    std::sort(paths.begin(), paths.end(),
        [](const std::string& a, const std::string& b) { return CompareNamesNatural(a, b) < 0; });
    if (paths.size() == 1 && LStrToLower(LGetFileExtension(paths[0])) == ".ovp" &&
        LAskTwoButtons(ContentView(),
            "This file appears to be an Orvelle Project.  Do you want to load it as a project?",
            "Orvelle Project (.ovp)", "Load Project", "Load as file")) {
        if (AskToSave("Your project has been modified, would you like to save it?", "Save Project", false))
            OpenProject(paths[0]);
        return;
    }
    if (!paths.empty() && !IsOnBurner(paths[0]))
        AddPaths("Add Files", paths, -1);
}

LTreeItem MainDialog::AddFolderPath(const std::string& path, int32_t insert_row)
{
    if (!LFileExists(path))
        return nullptr;
    const FileToAdd item = ExamineFile(FindWholePath(path));
    LTreeItem created = nullptr;
    SetTimer(kCapacityWhileAdding, 2000);
    LProgressDialog window(item.is_folder ? "Add Folder" : "Add Files");
    const LTaskResult result = window.Run(ContentView(), [&](LTaskProgress& progress) {
        progress.SetText("Adding Files", 0);
        progress.SetIndeterminate();
        return AddPath(progress, item, insert_row, nullptr, &created, false);
    });
    KillTimer(kCapacityWhileAdding);

    if (result == LTaskResult::Cancelled && created && item.is_folder && !m_suppress_prompts &&
        LAskTwoButtons(ContentView(), "Would you like to discard the files which were added during this operation?",
            "Discard Files", "Discard", "No")) {
        LFileSystemNode* const node = NodeOf(created);
        TreeDeleteItem(kTree, created);
        node->Parent()->RemoveChild(node);
        created = nullptr;
    }
    TreeExpandItem(kTree, TreeGetRoot(kTree));
    UpdateCapacityText();
    UpdateListBackground();
    OnUpdate();
    return created;
}

LTaskResult MainDialog::AddPaths(const char* title, const std::vector<std::string>& paths, int32_t insert_row)
{
    const bool offer_image = paths.size() == 1 && m_files_added == 0;
    SetTimer(kCapacityWhileAdding, 2000);
    LProgressDialog window(title);
    const LTaskResult result = window.Run(ContentView(), [&](LTaskProgress& progress) {
        progress.SetText("Adding files...", 0);
        progress.SetIndeterminate();
        for (const std::string& path : paths) {
            progress.SetText(LGetFileNameFromPath(path), 1);
            const LTaskResult added = AddPath(progress, ExamineFile(path), insert_row, nullptr, nullptr, offer_image);
            if (added != LTaskResult::Done)
                return added;
        }
        return LTaskResult::Done;
    });
    KillTimer(kCapacityWhileAdding);
    TreeExpandItem(kTree, TreeGetRoot(kTree));
    UpdateCapacityText();
    UpdateListBackground();
    OnUpdate();
    return result;
}

bool MainDialog::AskWhetherToBurnImage(const std::string& path)
{
    const int answer = LAskThreeButtons(ContentView(),
        "This file is an ISO image of a disc. Do you want to directly burn this image to a disc or just add it to the "
        "current compilation?",
        "ISO Image File", "Write ISO to Disc", "Add as a file", "Cancel");
    if (answer == 1) {
        m_image_to_write = path;
        SetTimer(kWriteImageLater, 0);
    }
    return answer != 3;
}

LTaskResult MainDialog::AddPath(LTaskProgress& progress, const FileToAdd& item, int32_t insert_row, LTreeItem parent,
    LTreeItem* created, bool offer_image)
{
    if (progress.IsCancelled())
        return LTaskResult::Cancelled;
    const std::string extension = LStrToLower(LGetFileExtension(item.path));
    if (offer_image && !m_suppress_prompts && !item.is_folder && (extension == ".iso" || extension == ".img") &&
        AskWhetherToBurnImage(item.path))
        return LTaskResult::Cancelled;
    if (!item.has_content)
        return LTaskResult::Done;
    if (access(item.path.c_str(), item.is_folder ? R_OK | X_OK : R_OK) != 0) {
        m_missing_paths.push_back(LFormat("%s: %s", item.path, strerror(errno)));
        progress.ShowErrorF("The file \"%s\" cannot be read: %s.", item.path, strerror(errno));
        return LTaskResult::Done;
    }
    MarkModified();
    m_files_added++;

    LTreeItem folder_item = nullptr;
    Added added;
    while ((added = AddOne(progress, item, insert_row, parent, &folder_item)) == Added::TypeChanged)
        ;
    if (created)
        *created = folder_item;
    if (added == Added::StopAll || progress.IsCancelled())
        return LTaskResult::Cancelled;
    if (!item.is_folder || (IsFamily(DiscFamily::Data) && added == Added::Skipped))
        return LTaskResult::Done;
    return AddFolderContent(progress, item.path, folder_item);
}

LTaskResult MainDialog::AddFolderContent(LTaskProgress& progress, const std::string& folder, LTreeItem item)
{
    // A link may lead back to a folder that we are in.
    struct stat here;
    if (stat(folder.c_str(), &here) != 0)
        return LTaskResult::Done;
    for (std::string above = LGetFolderFromPath(folder); above.size() > 1; above = LGetFolderFromPath(above)) {
        struct stat outer;
        if (stat(above.c_str(), &outer) == 0 && outer.st_ino == here.st_ino && outer.st_dev == here.st_dev)
            return LTaskResult::Done;
    }

    const DiscFamily family = GetDiscFamily(m_disk_type);
    std::vector<std::string> names;
    LFolderIterator entry;
    for (bool more = entry.Open(folder); more; more = entry.Next())
        if (!IsHidden(entry.Name(), family))
            names.push_back(entry.Name());
    std::sort(names.begin(), names.end());
    const bool with_creation_time = WantsCreationTime();
    for (const std::string& name : names) {
        progress.SetText(name, 1);
        const FileToAdd file = ExamineFile(LMakePath(folder, name), with_creation_time);
        const LTaskResult result = AddPath(progress, file, -1, item, nullptr, false);
        if (result != LTaskResult::Done)
            return result;
    }
    return LTaskResult::Done;
}

MainDialog::Added MainDialog::AddOne(
    LTaskProgress&, const FileToAdd& item, int32_t insert_row, LTreeItem parent, LTreeItem* created)
{
    switch (GetDiscFamily(m_disk_type)) {
    case DiscFamily::Audio:
        return item.is_folder ? Added::Skipped : AddAudioFile(item, insert_row);
    case DiscFamily::Video:
        return item.is_folder ? Added::Skipped : AddVideoFile(item);
    case DiscFamily::Data:
        return AddDataItem(item, parent, created);
    }
    return Added::Skipped;
}

MainDialog::Added MainDialog::AddAudioFile(const FileToAdd& item, int32_t insert_row)
{
    const std::string extension = LGetFileExtension(item.path);
    if (!LIsAudioFileExtension(extension))
        return Added::Skipped;
    if (m_disk_type != kAudioCd && LStrToLower(extension) != ".mp3") {
        m_missing_paths.push_back(LFormat("%s: only MP3 files can be added to an MP3 disc yet.", item.path));
        if (m_suppress_prompts)
            return Added::Skipped;
        TellNotYet(LFormat("Converting \"%s\" to MP3", LGetFileNameFromPath(item.path)).c_str());
        return Added::Skipped;
    }
    if (m_disk_type == kAudioCd && m_tracks.size() >= kMostAudioTracks) {
        if (!m_suppress_prompts)
            ShowProductErrorBox(
                "You have exceeded the maximum number of tracks for an audio CD (99). Please review your list.");
        return Added::StopAll;
    }
    auto track = std::make_unique<LAudioCDTrack>();
    track->path = item.path;
    track->title = LGetFileTitle(item.path);
    track->size = item.size;
    const bool inserts = insert_row >= 0 && size_t(insert_row) < m_tracks.size();
    const int32_t row = inserts ? ListInsertRow(kList, insert_row, track->title) : ListAddRow(kList, track->title);
    ListSetItemText(kList, row, kPathColumn, item.path);
    ListSetItemText(kList, row, kDurationColumn, LFormatTimeHMSTenths(track->duration));
    m_tracks.insert(inserts ? m_tracks.begin() + insert_row : m_tracks.end(), std::move(track));
    return Added::Yes;
}

MainDialog::Added MainDialog::AddVideoFile(const FileToAdd& item)
{
    const std::string extension = LGetFileExtension(item.path);
    if (IsNonMediaExtension(extension) || IsAddableAudioExtension(extension)) {
        if (m_suppress_prompts || m_no_invalid_video_message)
            return Added::Skipped;
        LMessageBox box(ContentView(),
            LFormat("Only video files can be added to a Video DVD, file \"%s\" skipped.", item.path),
            "Orvelle Disc Burning");
        box.button1 = "Continue";
        box.button2 = "Cancel";
        box.suppressionTitle = "Do not tell me this again";
        const int answer = box.Run();
        m_no_invalid_video_message = box.suppressed;
        return answer == 1 ? Added::Skipped : Added::StopAll;
    }
    auto title = std::make_unique<VideoTitleEntry>();
    title->path = item.path;
    title->size = item.size;
    const int32_t row = ListAddRow(kList, LGetFileTitle(item.path));
    ListSetItemText(kList, row, kPathColumn, item.path);
    ListSetItemText(kList, row, kDurationColumn, LFormatTimeHMSTenths(0));
    ListSetItemText(kList, row, kChapterColumn, title->ChapterSummary());
    m_titles.push_back(std::move(title));
    RenumberTitles();
    return Added::Yes;
}

MainDialog::Added MainDialog::AddDataItem(const FileToAdd& item, LTreeItem parent, LTreeItem* created)
{
    const int udf_type = m_disk_type == kDataCd       ? kDataCdUdf
                         : m_disk_type == kDataDvd    ? kDataDvdUdf
                         : m_disk_type == kDataHdDvd  ? kDataHdDvdUdf
                         : m_disk_type == kDataBluRay ? kDataBluRayUdf
                                                      : 0;
    if (udf_type && item.size > kLargestIsoFile) {
        if (m_suppress_prompts) {
            m_missing_paths.push_back(LFormat("%s: too large for an ISO disc. Choose a UDF disc type.", item.path));
            return Added::Skipped;
        }
        const int answer = LAskThreeButtons(ContentView(),
            "This file is too large for an ISO data disc. Do you wish to convert this disc to a UDF disc capable of "
            "holding it?",
            "File Too Large", "Convert to UDF Disc", "Ignore File", "Cancel");
        if (answer == 1)
            SelectDiscType(udf_type);
        return answer == 1 ? Added::TypeChanged : answer == 3 ? Added::Skipped : Added::StopAll;
    }

    if (!parent)
        parent = TreeGetSelectedItem(kTree);
    if (!parent)
        parent = TreeGetRoot(kTree);
    LFileSystemNode* folder = NodeOf(parent);
    if (!folder->IsFolder()) {
        folder = folder->Parent();
        parent = TreeGetParent(kTree, parent);
    }

    const std::string extension = LStrToLower(LGetFileExtension(item.path));
    const bool suits_video = extension == ".vob" || extension == ".ifo" || extension == ".bup";
    if (LCompareNoCase(folder->Name(), "VIDEO_TS") == 0 && !suits_video && !m_suppress_prompts) {
        const int answer = LAskThreeButtons(ContentView(),
            "You are adding an invalid file to a VIDEO_TS folder. It is only valid to store .VOB, .IFO, .BUP files in "
            "this folder. Any other files may make the disc unplayable. Do you wish to ignore the file or add it "
            "anyway?",
            "Video DVD File", "Ignore", "Add Anyway", "Cancel");
        if (answer != 3)
            return answer == 1 ? Added::Skipped : Added::StopAll;
    }

    LFileSystemNode* const node =
        folder->AddChild(std::make_unique<LFileSystemNode>(item.path, item.is_folder, item.size, item.time));
    if (!node)
        return Added::Skipped;
    const LTreeItem tree_item = AddNodeToTree(node, parent);
    if (created)
        *created = tree_item;
    MarkModified();
    return Added::Yes;
}
