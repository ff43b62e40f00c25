// The one road by which files enter the compilation.

#include "app/main_dialog.h"
#include "app/media_extensions.h"
#include "app/natural_order.h"
#include "app/raw_options_dialog.h"
#include "audioformats/open_audio_file.h"
#include "audioformats/raw_audio.h"
#include "discrec/driver/drive_list.h"
#include "foundation/files/folders.h"
#include "foundation/files/paths.h"
#include "foundation/files/standard_folders.h"
#include "foundation/settings/settings.h"
#include "foundation/texts/text_utilities.h"
#include "foundation/threads/threaded_task.h"
#include "platform/optical/drives.h"
#include "sound/convert_format.h"
#include "sound/limiter.h"
#include "windows/content_view.h"
#include "windows/dialogs/message_box.h"
#include "windows/dialogs/progress_dialog.h"
#include "windows/file_panels.h"

#include <algorithm>
#include <cerrno>
#include <cstring>
#include <functional>
#include <iterator>
#include <unistd.h>
#include <utility>

using namespace std::string_view_literals;

namespace {

// Takes files from the panels, from a drop or from a new folder, and turns each into a track, a
// video title or a node of the data tree. AddPaths runs the work under a progress window; AddPath
// and AddFolderContent call each other to walk folders, and AddOne picks the method for the disc
// family as it is at that moment. The Added result steers the walk: Skipped goes on, StopAll ends
// everything, TypeChanged tries the same item again. Reasons for files left out gather in
// m_left_out and m_not_needed and are told together at the end.
constexpr size_t kMostAudioTracks = 99;
// 2^32 - 1 bytes. The test in AddDataItem is "larger than", so a file of 4294967295 bytes still
// goes on an ISO disc and one of 4294967296 bytes doesn't.
constexpr uint64_t kLargestIsoFile = 4294967295;

// Names that the desktop keeps for itself.
bool IsHidden(std::string_view name, DiscFamily family)
{
    // A data disc is to hold what the folder holds, so other names with a leading dot, such as
    // ".profile", stay in. Music and video discs drop all of those.
    if (family == DiscFamily::Data)
        return LCompareNoCase(name, ".DS_Store") == 0;
    return name.starts_with(".") || name.starts_with("__MACOSX");
}

bool IsProject(const std::string& path)
{
    return LStrToLower(LGetFileExtension(path)) == ".ovp";
}

bool IsDiscImage(const std::string& path)
{
    const std::string extension = LStrToLower(LGetFileExtension(path));
    // A folder may be called "backup.iso" as well, and has to be walked like other folders.
    return (extension == ".iso" || extension == ".img") && !LIsFolder(path);
}

// Moves the paths that meet the condition out of the vector and returns them. The partition is
// stable, so both the rest and the taken ones keep the order that OnDrop has sorted them into. The
// taken ones must be copied before erase, which ends their life in the vector.
template<class Condition>
std::vector<std::string> TakeOut(std::vector<std::string>& paths, Condition condition)
{
    const auto others = std::stable_partition(paths.begin(), paths.end(), std::not_fn(condition));
    std::vector<std::string> taken(others, paths.end());
    paths.erase(others, paths.end());
    return taken;
}

std::string ListOfNames(const std::vector<std::string>& paths, const char* remark = "")
{
    std::vector<std::string> lines;
    for (const std::string& path : paths)
        lines.push_back(LGetFileNameFromPath(path) + remark);
    return Shorten(lines);
}

} // namespace

void MainDialog::OnAddFiles()
{
    const DiscFamily family = GetDiscFamily(m_disk_type);
    if (IsAudioCdFull())
        return;
    struct Panel {
        std::string folder;
        std::string_view filter;
    };
    // The filters hold names and patterns with zero characters between them. The sv suffix keeps
    // the whole length; made from a plain char pointer, the view would end at the first zero,
    // after "Audio Files".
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
    if (!chosen || paths.empty() || IsOnBurner(paths))
        return;
    // Stored only once the choice is accepted, so neither a canceled panel nor a folder on the
    // destination drive becomes the next starting place.
    LSettings::SetString("Settings", "LoadFromFolder", folder);
    if (IsProject(paths.back()))
        OpenDocumentPath(paths.back());
    else
        AddPaths("Add Files", paths, ListGetSelectedRow(kList));
}

void MainDialog::OnAddFolder()
{
    if (IsAudioCdFull())
        return;
    std::string path;
    const std::string start = LSettings::GetString("Settings", "LoadFromFolder", LGetDocumentsFolder());
    if (!LBrowseForFolder(ContentView(), path, "Select a Folder to add its contents to the disc.", {}, start) ||
        IsOnBurner({path}))
        return;
    LSettings::SetString("Settings", "LoadFromFolder", path);
    const int32_t count = EntryCount();
    AddFolderPath(path);
    // An unchanged count means that nothing in the folder was taken. A data disc is exempt, since
    // there the folder itself becomes an entry, even an empty one.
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

bool MainDialog::IsAudioCdFull() const
{
    // Only kAudioCd has the limit; the other types of the audio family may hold more tracks. With
    // 98 tracks one more can be added, with 99 the answer is true.
    return m_disk_type == kAudioCd && m_tracks.size() >= kMostAudioTracks;
}

// True means that the caller must add nothing, whichever button was pressed. Without a device for
// the chosen drive, or with prompts suppressed, the answer is false and the files are added like
// others. One path on the burner is enough to stop all of them.
bool MainDialog::IsOnBurner(const std::vector<std::string>& paths)
{
    const std::string burner = GetDriveDevice(m_burn_settings.CDDrive);
    if (burner.empty() || m_suppress_prompts || std::ranges::none_of(paths, [&burner](const std::string& path) {
            return platform::opticalDriveOf(path) == burner;
        }))
        return false;
    LMessageBox box(ContentView(),
        "The file being added is already on the destination drive.  Did you mean to copy the disc?",
        "Same Source and Destination");
    box.style = LMessageBox::Style::Warning;
    box.button1 = "Copy disc";
    box.button2 = "No";
    // Only a timer is set here, so the caller gets its answer and returns before the copying is
    // begun.
    if (box.Run() == 1)
        SetTimer(kCopyDiscLater, 0);
    return true;
}

void MainDialog::OnNewFolder()
{
    LTreeItem created = nullptr;
    // With no parent given, AddDataItem puts the folder into the selected one, or the root. It may
    // also ask or refuse, as in a VIDEO_TS folder, so selecting and renaming depend on Added::Yes.
    if (AddDataItem({.path = "Folder", .time = time(nullptr), .is_folder = true}, nullptr, &created) == Added::Yes) {
        TreeSelectItem(kTree, created);
        OnRename();
    }
}

void MainDialog::OnDrop(const std::vector<std::string>& dropped)
{
    std::vector<std::string> paths = dropped;
    // The order of a drop isn't that of the names. Sorting here decides the order of the tracks,
    // as AddPaths takes the paths one after the other.
    std::ranges::sort(paths, [](const auto& a, const auto& b) { return CompareNamesNatural(a, b) < 0; });
    if (const auto project = std::ranges::find_if(paths, IsProject); project != paths.end()) {
        if (LAskTwoButtons(ContentView(),
                "This file appears to be an Orvelle Project.  Do you want to load it as a project?",
                "Orvelle Project (.ovp)", "Load Project", "Load as file")) {
            OpenDocumentPath(*project);
            return;
        }
        // "Load as file" makes sense on a data disc only. On the others the whole drop ends here,
        // also for the files beside the project.
        if (!IsFamily(DiscFamily::Data))
            return;
    }
    if (paths.empty() || IsOnBurner(paths))
        return;

    // This must come before the step for audio discs: after a change of type the remaining paths
    // are checked there as well. Songs are taken out in any case, so without the change they are
    // ignored. Folders stay in, and their files are judged one by one later.
    if (IsFamily(DiscFamily::Video)) {
        const std::vector<std::string> songs = TakeOut(paths, [](const std::string& path) {
            return !LIsFolder(path) && IsAddableAudioExtension(LGetFileExtension(path));
        });
        if (!songs.empty() &&
            LAskTwoButtons(ContentView(),
                LFormat("%s\n\nThis is an audio file but currently Orvelle is set to create a Video Disc. Change to an "
                        "Audio Disk?",
                    ListOfNames(songs)),
                "Audio File", "Change to Audio", "Ignore this file")) {
            ChangeToAudioType();
            // Asked again because the change of type may not have come about; only then do the
            // songs return, in front of the others.
            if (IsFamily(DiscFamily::Audio))
                paths.insert(paths.begin(), songs.begin(), songs.end());
        }
    }
    if (IsFamily(DiscFamily::Audio)) {
        const std::vector<std::string> others = TakeOut(paths, [](const std::string& path) {
            return !LIsFolder(path) && !LIsAudioFileExtension(LGetFileExtension(path));
        });
        if (!others.empty())
            ShowInfoBox(ListOfNames(others, ": Unsupported file for this disk type"), "File ignored");
    }
    // Dropped songs go to the top of the list: three of them take rows 0, 1 and 2, since AddOne
    // moves the row on. With -1 the row isn't moved, and new entries go to the end.
    if (!paths.empty())
        AddPaths("Add Files", paths, IsFamily(DiscFamily::Audio) ? 0 : -1);
}

LTreeItem MainDialog::AddFolderPath(const std::string& path)
{
    LTreeItem created = nullptr;
    // The item is only created on a data disc, so only there can a canceled folder be discarded as
    // a whole. It is set before its content is walked, and is thus known even when the walk was
    // cut short. After discarding, the result is null, because the item is gone.
    if (AddPaths("Add Folder", {path}, -1, &created) != LTaskResult::Cancelled || !created || m_suppress_prompts ||
        !LAskTwoButtons(ContentView(), "Would you like to discard the files which were added during this operation?",
            "Discard Files", "Discard", "No"))
        return created;
    RemoveFiles({NodeOf(created)});
    UpdateCapacityText();
    OnUpdate();
    return nullptr;
}

// The row is a copy of the caller's, but the paths below share it by reference, so that a second
// path continues behind the first. Cancelled is also the answer when the question about a disc
// image has settled the matter and nothing is to be added.
LTaskResult MainDialog::AddPaths(
    const char* title, const std::vector<std::string>& paths, int32_t insert_row, LTreeItem* created)
{
    if (paths.size() == 1 && EntryCount() == 0 && !m_suppress_prompts && IsDiscImage(paths[0]) &&
        !IsFamily(DiscFamily::Audio) && AskWhetherToBurnImage(paths[0]))
        return LTaskResult::Cancelled;
    if (m_on_tool_page && !m_changing_type)
        ChangeDiscType(m_disk_type); // shows it
    // The settings of a raw format are asked for once in each operation, not once for all time.
    m_known_raw_formats.clear();
    SetTimer(kCapacityWhileAdding, 2000);
    LProgressDialog window(title);
    const LTaskResult result = window.Run(ContentView(), [&](LTaskProgress& progress) {
        progress.SetText("Adding files...", 0);
        progress.SetIndeterminate();
        for (const std::string& path : paths) {
            progress.SetText(LGetFileNameFromPath(path), 1);
            const FileToAdd item = ExamineFile(path);
            // Told here because AddPath passes over such a path in silence.
            if (!item.has_content && !item.error)
                m_left_out.push_back(LFormat("%s: neither a file nor a folder.", path));
            const LTaskResult added = AddPath(progress, item, insert_row, nullptr, created);
            if (added != LTaskResult::Done)
                return added;
        }
        return LTaskResult::Done;
    });
    KillTimer(kCapacityWhileAdding);
    for (const LTreeItem item : {TreeGetRoot(kTree), TreeGetSelectedItem(kTree)})
        TreeExpandItem(kTree, item); // the new files lie in one of them
    UpdateCapacityText();
    UpdateListBackground();
    OnUpdate();
    // While the type is being changed the reasons stay in their members, until a later call tells
    // them.
    if (!m_changing_type)
        TellWhatWasLeftOut();
    return result;
}

void MainDialog::LeaveOut(const std::string& path, int error)
{
    m_left_out.push_back(LFormat("%s: %s", path, strerror(error)));
}

// In one box for all files; a script hears it with its answer.
void MainDialog::TellWhatWasLeftOut(const char* caption)
{
    // Emptied while being read, so the next operation doesn't repeat them. For a script,
    // m_not_needed is left as it is and only m_left_out goes to m_missing_paths.
    std::vector<std::string> left_out = std::exchange(m_left_out, {});
    if (m_suppress_prompts) {
        m_missing_paths.insert(m_missing_paths.end(), left_out.begin(), left_out.end());
        return;
    }
    std::ranges::move(std::exchange(m_not_needed, {}), std::back_inserter(left_out));
    if (!left_out.empty())
        ShowWarningBox(Shorten(left_out), caption);
}

// True means that there is nothing left to add. The answers of LAskThreeButtons don't follow the
// order of the labels: 1 is the first, 3 the middle one and 2 is Cancel. So "Add as a file" gives
// 3 and lets AddPaths go on, while 1 and 2 end it.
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

LTaskResult MainDialog::AddPath(
    LTaskProgress& progress, const FileToAdd& item, int32_t& insert_row, LTreeItem parent, LTreeItem* created)
{
    if (progress.IsCancelled())
        return LTaskResult::Cancelled;
    if (!item.has_content && !item.error)
        return LTaskResult::Done;
    // A folder needs both rights: reading to list its names, and execution to reach what they
    // stand for. An error that ExamineFile has met comes first; errno counts only when access was
    // called and failed. Either way the walk goes on with the next file.
    if (item.error || access(item.path.c_str(), item.is_folder ? R_OK | X_OK : R_OK) != 0) {
        LeaveOut(item.path, item.error ? item.error : errno);
        return LTaskResult::Done;
    }

    LTreeItem folder_item = nullptr;
    Added added;
    // After TypeChanged the same item is judged by the rules of the new type. A file of 5 GB is
    // first refused by ISO; once the disc is UDF, the second pass adds it.
    while ((added = AddOne(progress, item, insert_row, parent, &folder_item)) == Added::TypeChanged)
        ;
    m_modified |= added == Added::Yes;
    if (created)
        *created = folder_item;
    if (added == Added::StopAll || progress.IsCancelled())
        return LTaskResult::Cancelled;
    // Music and video discs have no folders, so a folder is skipped there but its files are still
    // wanted. On a data disc a skipped folder has no place in the tree, and its content must not
    // land elsewhere.
    if (!item.is_folder || (IsFamily(DiscFamily::Data) && added == Added::Skipped))
        return LTaskResult::Done;
    const LTaskResult result = AddFolderContent(progress, item.path, insert_row, folder_item);
    if (folder_item)
        TreeExpandItem(kTree, folder_item);
    return result;
}

LTaskResult MainDialog::AddFolderContent(
    LTaskProgress& progress, const std::string& folder, int32_t& insert_row, LTreeItem item)
{
    const DiscFamily family = GetDiscFamily(m_disk_type);
    std::vector<std::string> names;
    LFolderIterator entry;
    for (bool more = entry.Open(folder); more; more = entry.Next())
        if (!IsHidden(entry.Name(), family))
            names.push_back(entry.Name());
    // The names read before the error are still added; the folder is reported as incomplete.
    if (entry.Error())
        LeaveOut(folder, entry.Error());
    // Compared byte by byte, so "10.mp3" comes before "2.mp3", unlike the natural order of OnDrop.
    std::sort(names.begin(), names.end());
    const bool with_creation_time = WantsCreationTime();
    for (const std::string& name : names) {
        progress.SetText(name, 1);
        const FileToAdd file = ExamineFile(LMakePath(folder, name), with_creation_time);
        if (const std::string target = FindDeadLink(file); !target.empty())
            m_not_needed.push_back(
                LFormat("%s: left out, because it is a link to %s, which isn't there.", file.path, target));
        // Each level of folders is a further call of AddPath and of this method, with no limit to
        // the depth, so such a folder must not be entered.
        if (file.is_folder && LeadsBack(file.path))
            continue;
        const LTaskResult result = AddPath(progress, file, insert_row, item, nullptr);
        if (result != LTaskResult::Done)
            return result;
    }
    return LTaskResult::Done;
}

MainDialog::Added MainDialog::AddOne(
    LTaskProgress& progress, const FileToAdd& item, int32_t& insert_row, LTreeItem parent, LTreeItem* created)
{
    switch (GetDiscFamily(m_disk_type)) {
    case DiscFamily::Audio: {
        const Added added = item.is_folder ? Added::Skipped : AddAudioFile(progress, item, insert_row);
        // Only for a track that was really added, else a skipped file would leave the next one a
        // row too low. -1 stays -1, which means the end of the list.
        if (added == Added::Yes && insert_row >= 0)
            insert_row++; // files that are added together stay in their order
        return added;
    }
    case DiscFamily::Video:
        return item.is_folder ? Added::Skipped : AddVideoFile(item);
    case DiscFamily::Data:
        return AddDataItem(item, parent, created);
    }
    return Added::Skipped;
}

// "Continue" leaves out this one file, "Cancel" ends the whole operation. Once the box is
// suppressed, later files are skipped without a word, also in later operations, as nothing here
// resets the member.
MainDialog::Added MainDialog::AskWhetherToGoOn(const std::string& text, const char* caption)
{
    if (m_suppress_prompts || m_no_invalid_media_message)
        return Added::Skipped;
    LMessageBox box(ContentView(), text, caption);
    box.button1 = "Continue";
    box.button2 = "Cancel";
    box.suppressionTitle = "Do not tell me this again";
    const int answer = box.Run();
    m_no_invalid_media_message = box.suppressed;
    return answer == 1 ? Added::Skipped : Added::StopAll;
}

bool MainDialog::ChooseRawFormat(std::string_view extension)
{
    const std::string_view section = LFindRawAudioSection(extension);
    if (section.empty() || m_suppress_prompts || m_known_raw_formats.contains(section))
        return true;
    if (!RunRawEncoderOptionsDialog(ContentView(), section))
        return false;
    // Remembered only after the dialog was confirmed. If it was canceled, the file is skipped and
    // the next one of that format asks again.
    m_known_raw_formats.insert(section);
    return true;
}

// The sound of a track as an audio CD wants it.
MainDialog::Added MainDialog::OpenTrackSource(LTaskProgress& progress, const std::string& path, LSoundSource& source)
{
    constexpr int32_t kSampleRate = 44100;
    constexpr uint8_t kChannels = 2;
    LSoundSource opened;
    const LTaskResult result = LRunThreaded(
        progress, [&opened, &path](LTaskProgress& task) { return LOpenAudioFileSource(opened, path, task, true); });
    if (result == LTaskResult::Cancelled)
        return Added::StopAll;
    if (result == LTaskResult::Done) {
        // The limiter stands behind the conversion and so works on the very sound that the track
        // gets. The caller's source is set in this case alone.
        source = LLimiterPlugin().CreateFilter(LConvertSoundFormat(opened, kSampleRate, kChannels));
        return Added::Yes;
    }
    const std::string reason = LDescribeAudioOpenError(opened, path);
    if (!m_suppress_prompts)
        return AskWhetherToGoOn(reason, "Orvelle Disc Burning");
    if (LIsAudioFileExtension(LGetFileExtension(path))) // others lie beside songs
        m_left_out.push_back(reason);
    return Added::Skipped;
}

MainDialog::Added MainDialog::AddAudioFile(LTaskProgress& progress, const FileToAdd& item, int32_t insert_row)
{
    // The source is opened to find out whether the file can be read and how long it plays. The
    // track keeps path, title, duration and size, but not the source.
    const std::string extension = LGetFileExtension(item.path);
    if (IsNonMediaExtension(extension))
        return Added::Skipped; // covers and lists of songs
    if (!ChooseRawFormat(extension))
        return Added::Skipped;
    LSoundSource source;
    if (const Added opened = OpenTrackSource(progress, item.path, source); opened != Added::Yes)
        return opened;
    // Tested after opening, so a file that is no song doesn't raise this message on a full disc.
    if (IsAudioCdFull()) {
        if (m_suppress_prompts) {
            m_left_out.push_back(LFormat("%s: an audio CD holds at most %d tracks.", item.path, kMostAudioTracks));
            return Added::Skipped;
        }
        ShowProductErrorBox(
            "You have exceeded the maximum number of tracks for an audio CD (99). Please review your list.");
        return Added::StopAll;
    }
    if (m_disk_type != kAudioCd && LStrToLower(extension) != ".mp3") {
        m_left_out.push_back(LFormat("%s: only MP3 files can be added to an MP3 disc yet.", item.path));
        return Added::Skipped;
    }
    auto track = std::make_unique<LAudioCDTrack>();
    track->path = item.path;
    track->title = LGetFileTitle(item.path);
    track->duration = LSamplesToMs(source->GetLength(), source->GetSampleRate());
    track->size = item.size;
    // A negative row means the end, and one past the end is cut down: row 5 with 3 tracks becomes
    // 3. The list shows the track at the same index, so both stay in step.
    const size_t row = insert_row < 0 ? m_tracks.size() : std::min<size_t>(insert_row, m_tracks.size());
    m_tracks.insert(m_tracks.begin() + row, std::move(track));
    ShowTrack(int32_t(row), LGetFileTitle(item.path));
    return Added::Yes;
}

MainDialog::Added MainDialog::AddVideoFile(const FileToAdd& item)
{
    // Judged by the extension alone; the file isn't opened. What none of the cases names becomes a
    // title at the end.
    const std::string extension = LStrToLower(LGetFileExtension(item.path));
    if (IsNonMediaExtension(extension))
        return AskWhetherToGoOn(
            LFormat("Only video files can be added to a Video DVD, file \"%s\" skipped.", item.path),
            "Orvelle Disc Burning");
    if (IsAddableAudioExtension(extension))
        return AskWhetherToMakeAudioDisc(item.path);
    if (extension == ".ifo" || extension == ".bup")
        return AskWhetherToGoOn(
            LFormat("This does not appear to be a valid video file: %s", item.path), "Adding Video File");
    auto title = std::make_unique<VideoTitleEntry>();
    title->path = item.path;
    m_titles.push_back(std::move(title));
    ShowTitle(int32_t(m_titles.size()) - 1, LGetFileTitle(item.path));
    return Added::Yes;
}

MainDialog::Added MainDialog::AskWhetherToMakeAudioDisc(const std::string& path)
{
    if (m_suppress_prompts || m_no_invalid_media_message)
        return Added::Skipped;
    LMessageBox box(ContentView(),
        LFormat("Audio files cannot be added to a Video DVD, file \"%s\", change to an Audio Disk or skip?", path),
        "Orvelle Disc Burning");
    box.button1 = "Change to Audio";
    box.button2 = "Skip";
    box.suppressionTitle = "Do not tell me this again";
    const int answer = box.Run();
    m_no_invalid_media_message = box.suppressed;
    if (answer == 1)
        ChangeToAudioType();
    // The family decides and not the button, since the change may not have come about. TypeChanged
    // without it would make AddPath ask about the same file over and over.
    return IsFamily(DiscFamily::Audio) ? Added::TypeChanged : Added::Skipped;
}

MainDialog::Added MainDialog::AddDataItem(const FileToAdd& item, LTreeItem parent, LTreeItem* created)
{
    if (GetDataFileSystem(m_disk_type) == DataFileSystem::IsoJoliet && item.size > kLargestIsoFile) {
        if (m_suppress_prompts) {
            m_left_out.push_back(LFormat("%s: too large for an ISO disc. Choose a UDF disc type.", item.path));
            return Added::Skipped;
        }
        const int answer = LAskThreeButtons(ContentView(),
            "This file is too large for an ISO data disc. Do you wish to convert this disc to a UDF disc capable of "
            "holding it?",
            "File Too Large", "Convert to UDF Disc", "Ignore File", "Cancel");
        if (answer == 1) {
            const int udf_type = GetDataType(GetDiskTypeClass(m_disk_type), DataFileSystem::Udf);
            SelectDiscType(udf_type);
            LSettings::SetInt("Settings", "DefaultDataType", udf_type);
        }
        // 3 is the middle button, "Ignore File", and 2 is "Cancel".
        return answer == 1 ? Added::TypeChanged : answer == 3 ? Added::Skipped : Added::StopAll;
    }

    if (!parent)
        parent = TreeGetSelectedItem(kTree);
    if (!parent)
        parent = TreeGetRoot(kTree);
    LFileSystemNode* folder = NodeOf(parent);
    // With a file selected, the new entry goes beside it. Node and tree item have to move up
    // together, or the tree would show the entry in another place than the compilation has it.
    if (!folder->IsFolder()) {
        folder = folder->Parent();
        parent = TreeGetParent(kTree, parent);
    }

    const std::string extension = LStrToLower(LGetFileExtension(item.path));
    const bool suits_video = extension == ".vob" || extension == ".ifo" || extension == ".bup";
    if (LCompareNoCase(folder->Name(), "VIDEO_TS") == 0 && !suits_video) {
        if (m_suppress_prompts) {
            m_not_needed.push_back(
                LFormat("%s: left out, because it does not belong in a VIDEO_TS folder.", item.path));
            return Added::Skipped;
        }
        const int answer = LAskThreeButtons(ContentView(),
            "You are adding an invalid file to a VIDEO_TS folder. It is only valid to store .VOB, .IFO, .BUP files in "
            "this folder. Any other files may make the disc unplayable. Do you wish to ignore the file or add it "
            "anyway?",
            "Video DVD File", "Ignore", "Add Anyway", "Cancel");
        // Only "Add Anyway", which is 3, goes on to the adding below.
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
    // Set here as well as in AddPath, because OnNewFolder calls this method directly.
    m_modified = true;
    return Added::Yes;
}
