// Files that the person chooses or drops: what has to be asked before they enter the compilation.

#include "app/main_dialog.h"
#include "app/raw_options_dialog.h"
#include "compilation/adding.h"
#include "compilation/disc_types.h"
#include "compilation/file_to_add.h"
#include "discrec/drives/drive_list.h"
#include "foundation/files/file_kind.h"
#include "foundation/files/folders.h"
#include "foundation/files/paths.h"
#include "foundation/files/standard_folders.h"
#include "foundation/settings/settings.h"
#include "foundation/texts/natural_order.h"
#include "foundation/texts/text_utilities.h"
#include "image/files/image_file_type.h"
#include "platform/base/volumes.h"
#include "platform/ui/item_view.h"
#include "windows/content_view.h"
#include "windows/dragging/promised_files.h"
#include "windows/file_panels.h"

#include <algorithm>
#include <functional>
#include <optional>
#include <span>

using namespace std::string_literals;

namespace {

std::string MakeMediaFilter(DiscFamily family)
{
    const std::string filter = family == DiscFamily::Audio ? "Audio Files\0"s + LGetFilePatterns(LFileKind::Song) +
                                                                 "," + LGetFilePatterns(LFileKind::RawSound)
                                                           : "Video Files\0"s + LGetFilePatterns(LFileKind::Film);
    return filter + "\0All Files\0*\0"s;
}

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
    const DiscFamily family = m_compilation->Family();
    if (IsAudioCdFull(m_compilation.Content()))
        return;
    const std::string usual_folder = family == DiscFamily::Audio   ? LGetMusicFolder()
                                     : family == DiscFamily::Video ? LGetMoviesFolder()
                                                                   : LGetDocumentsFolder();
    std::string folder = LSettings::GetString("Settings", "LoadFromFolder", usual_folder);
    LStringListTemplate<char> paths;
    const bool chosen = family == DiscFamily::Data
                            ? LBrowseForFilesOrFolders(ContentView(), paths, "Locate File(s)", folder)
                            : LBrowseForFiles(ContentView(), paths, "Locate File(s)", folder, MakeMediaFilter(family));
    if (!chosen || paths.empty() || IsOnBurner(paths))
        return;
    LSettings::SetString("Settings", "LoadFromFolder", folder);
    if (OfferProject(paths))
        return;
    AddPaths({.paths = paths, .row = m_is_beside_removed ? std::nullopt : SelectedRow()});
    OfferConverter();
}

void MainDialog::OnAddFolder()
{
    if (IsAudioCdFull(m_compilation.Content()))
        return;
    std::string path;
    const std::string start = LSettings::GetString("Settings", "LoadFromFolder", LGetDocumentsFolder());
    if (!LBrowseForFolder(ContentView(), path, "Select a Folder to add its contents to the disc.", {}, start) ||
        IsOnBurner({path}))
        return;
    LSettings::SetString("Settings", "LoadFromFolder", path);
    const size_t count = m_compilation->RowCount();
    if (AddFolderPath(path) == LTaskResult::Done)
        TellWhatSuited({path}, count);
    OfferConverter();
}

// Tables of a DVD or Blu-ray disc, and what cameras, receivers and players write beside "C01.MP4": "C01M01.XML". Only
// people write "C01 Plan.txt".
// The films and songs come without their extensions.
static bool BelongsToOneOf(const std::vector<std::string>& media, const std::string& file)
{
    const auto has_name = [&file](const std::string& path) {
        const char next = file.starts_with(path) ? file[path.size()] : ' ';
        return next != ' ' && next != '/' && !isdigit(uint8_t(next));
    };
    const LFileKind kind = LGetFileKind(file);
    const bool is_photo = ImageFileTypeFromPath(file) != ImageFileType::Unknown; // phones film a moment with each
    const bool is_letter = (kind == LFileKind::Unknown || kind == LFileKind::NoMedia) && LHasAlwaysContent(file);
    return kind == LFileKind::DvdTables || file.find("/BDMV/") != file.npos || file.find("/THMBNL/") != file.npos ||
           (!is_photo && !is_letter && std::ranges::any_of(media, has_name));
}

static bool IsSongOrFilm(const std::string& path)
{
    using enum LFileKind;
    const LFileKind kind = LGetFileKind(path);
    return kind == Song || kind == RareSong || kind == Recording || kind == RawSound || kind == Film;
}

// Whether the file lies in a folder of which a disc takes nothing. Albums have some of their own, with their pictures,
// and films with their subtitles.
// The songs and films come without their extensions.
static bool LiesInUselessFolder(const std::vector<std::string>& media, const std::string& file, bool is_music)
{
    constexpr std::string_view kOfAlbums[] = {"Art", "Artwork", "Booklet", "Cover", "Covers", "Scans"};
    constexpr std::string_view kOfFilms[] = {"Subs", "Subtitles"};
    const std::span<const std::string_view> own_folders =
        is_music ? std::span<const std::string_view>(kOfAlbums) : std::span<const std::string_view>(kOfFilms);
    const std::string folder = LGetFolderFromPath(file), above = LGetFolderFromPath(folder);
    const std::string name = LGetFileNameFromPath(folder);
    const auto is_name = [&name](std::string_view own) { return LCompareNoCase(name, own) == 0; };
    const auto lies_there = [&](const std::string& path) {
        return path.starts_with(folder + "/") || (is_music && LGetFolderFromPath(path) == above);
    };
    return std::ranges::none_of(media, lies_there) && std::ranges::none_of(own_folders, is_name);
}

// Of folders. Data discs take everything.
void MainDialog::TellWhatSuited(const std::vector<std::string>& paths, size_t rows_before)
{
    const size_t rows = m_compilation->RowCount(); // fewer on another kind of disc that the person has changed to
    if (IsFamily(DiscFamily::Data) || rows < rows_before || std::ranges::none_of(paths, LIsFolder))
        return;
    const size_t taken = rows - rows_before;
    if (taken == 0 && m_has_missing_files) // the person knows why
        return;
    const bool is_music = IsFamily(DiscFamily::Audio);
    std::vector<std::string> media = SourcePaths(m_compilation.Content()), songs_alone; // without the sound of films
    for (std::string& path : media) {
        const bool is_song = LGetFileKind(path) == LFileKind::Song;
        path.resize(path.size() - LGetFileExtension(path).size());
        if (is_song)
            songs_alone.push_back(path);
    }
    size_t left = 0;
    bool has_useless_folder = false;
    for (const std::string& file : m_compilation.Unplayed()) {
        const bool is_chosen =
            std::ranges::any_of(paths, [&](const std::string& path) { return file.starts_with(path + "/"); });
        const bool is_told = m_has_missing_files && IsSongOrFilm(file);
        if (!is_chosen || is_told || BelongsToOneOf(media, file))
            continue;
        left++;
        has_useless_folder |= LiesInUselessFolder(is_music ? songs_alone : media, file, is_music);
    }
    constexpr size_t kBesideAnAlbum = 5; // covers, texts and lists; others keep the pages of its booklet, too
    if (taken > 0 && !has_useless_folder && left <= kBesideAnAlbum + std::min(taken, songs_alone.size()))
        return;
    const char* const suits =
        IsFamily(DiscFamily::Audio) ? "A music disc only takes what can be heard" : "A film disc only takes films";
    const std::string text =
        taken > 0 ? LFormat("%s: %d of the files in the selected folder. The other %d are left out. For photos and "
                            "documents choose \"Data\".",
                        suits, int(taken), int(left))
                  : "There were no valid media files in the selected folder. Select the correct folder to add media to "
                    "this disc.";
    // Who wants to hear no more of booklets still hears of a holiday's photos.
    const char* const setting = taken == 0                    ? "NoWarnNoAudioFiles"
                                : IsFamily(DiscFamily::Audio) ? "NoWarnLeftOutOfMusic"
                                                              : "NoWarnLeftOutOfFilms";
    bool never_again = LSettings::GetInt32("Settings", setting) != 0;
    m_person->Ask({.text = text, .caption = "Orvelle Disc Burning", .never_again = &never_again});
    LSettings::SetInt("Settings", setting, never_again);
}

bool MainDialog::IsOnBurner(const std::vector<std::string>& paths)
{
    const std::string burner = GetDriveDevice(m_burn_settings.CDDrive);
    if (burner.empty() || !m_person->IsThere())
        return false;
    std::vector<FileToAdd> files = ExamineFiles(*m_person, paths);
    if (files.size() < paths.size())
        return true; // nobody wants to wait for them
    // Songs of a music CD are read before another disc has to go in.
    std::erase_if(files, [](const FileToAdd& file) { return !platform::driveOfMusicCd(file.path).empty(); });
    if (std::ranges::find(files, burner, &FileToAdd::drive) == files.end())
        return false;
    constexpr int kCopy = 0;
    constexpr const char* kCaption = "Same Source and Destination";
    if (m_person->Ask(
            {.text = "The file being added is already on the destination drive.  Did you mean to copy the disc?",
                .caption = kCaption,
                .buttons = {"Copy disc", "No"},
                .kind = LQuestion::Kind::Warning}) == kCopy) {
        m_last_source.reset();
        SetTimer(kCopyDiscLater, 0);
    } else {
        m_person->Ask({.text = "Nothing was added. Copy the files to the hard drive first, and add them from there.",
            .caption = kCaption});
    }
    return true;
}

void MainDialog::OnNewFolder()
{
    if (const LFileSystemNode* const created = AddNewFolder(*m_person, m_compilation, SelectedFolder())) {
        TreeSelectItem(kTree, created->AttachedObject());
        ShowChanges();
        OnRename();
    }
}

// False when the files are to be added. Among others a project is a file as they are: in its place they would be left
// out.
bool MainDialog::OfferProject(const std::vector<std::string>& paths)
{
    if (paths.size() != 1 || LGetFileKind(paths[0]) != LFileKind::Project)
        return false;
    constexpr int kLoad = 0, kAddAsFile = 1, kClosed = 2;
    const int answer =
        m_person->Ask({.text = "This file appears to be an Orvelle Project.  Do you want to load it as a project?",
            .caption = "Orvelle Project (.ovp)",
            .buttons = {"Load Project", "Load as file"},
            .if_closed = kClosed});
    if (answer == kLoad)
        OpenDocumentPath(paths[0]);
    return answer != kAddAsFile;
}

// What was dropped before fills the list, and something in it may be selected. The next folder or album isn't meant for
// the middle of it, unless it is dropped on a folder's name. Only a folder that was made here waits for more while it
// is selected itself.
LFileSystemNode* MainDialog::FolderForDrop(platform::Point place) const
{
    if (!IsFamily(DiscFamily::Data))
        return nullptr;
    const platform::ItemView& rows = Rows();
    platform::Item* const item = rows.isHidden() ? nullptr : rows.itemNamedAt(rows.fromWindow(place));
    if (item && NodeOf(item)->IsFolder())
        return NodeOf(item);
    LFileSystemNode& folder = SelectedFolder();
    const bool waits = &folder == NodeOf(TreeGetSelectedItem(kTree)) && !folder.SourcePath().starts_with('/');
    return waits ? &folder : m_compilation->files.GetRoot();
}

void MainDialog::OnDragOver(platform::Point place)
{
    const LFileSystemNode* const folder = FolderForDrop(place);
    Rows().frame(folder ? static_cast<platform::Item*>(folder->AttachedObject()) : nullptr);
}

void MainDialog::OnDragLeave()
{
    Rows().frame(nullptr);
}

void MainDialog::OnDrop(const std::vector<std::string>& dropped, platform::Point place)
{
    std::vector<std::string> paths = dropped;
    const std::vector<std::string> elsewhere =
        TakeOut(paths, [](const std::string& path) { return !path.starts_with('/'); });
    if (!elsewhere.empty())
        m_person->Ask({.text = ListOfNames(elsewhere, ": not on this computer. Copy it to the hard drive first"),
            .caption = "File ignored"});
    SortNaturally(paths);
    if (OfferProject(paths))
        return;
    if (paths.empty() || IsOnBurner(paths))
        return;

    const size_t count = m_compilation->RowCount();
    if (AddPaths({.paths = paths, .folder = FolderForDrop(place)}) == LTaskResult::Done)
        TellWhatSuited(paths, count);
}

LTaskResult MainDialog::AddFolderPath(const std::string& path)
{
    LFileSystemNode* created = nullptr;
    constexpr int kDiscard = 0, kNo = 1;
    const LTaskResult result = AddPaths({.paths = {path}, .title = "Add Folder", .last_added = &created});
    if (result == LTaskResult::Cancelled && created &&
        m_person->Ask({.text = "Would you like to discard the files which were added during this operation?",
            .caption = "Discard Files",
            .buttons = {"Discard", "No"},
            .if_nobody = kNo}) == kDiscard) {
        m_compilation.RemoveFile(*created);
        m_is_beside_removed = true;
    }
    ShowChanges();
    return result;
}

LTaskResult MainDialog::AddPaths(AddFilesJob job)
{
    if (!LKeepPassingFiles(*m_person, job.paths))
        return LTaskResult::Cancelled;
    const std::optional<bool> is_lone_image = IsLoneImage(job.paths);
    if (!is_lone_image || (*is_lone_image && AskWhetherToBurnImage(job.paths[0])))
        return LTaskResult::Cancelled;
    if (*is_lone_image && m_compilation->IsEmpty() && m_person->IsThere())
        ChangeToFamily(DiscFamily::Data); // no other disc takes it
    ShowCompilation();
    if (!job.folder)
        job.folder = &SelectedFolder();
    if (!job.choose_raw_format)
        job.choose_raw_format = [this](std::string_view section) {
            return RunRawEncoderOptionsDialog(ContentView(), section);
        };
    job.tell_no_more = &m_no_invalid_media_message;
    m_has_missing_files = false;
    job.has_missing = &m_has_missing_files;
    LFileSystemNode* added = nullptr;
    if (!job.last_added)
        job.last_added = &added;
    const size_t row_count = m_compilation->RowCount();
    const bool was_empty = m_compilation->IsEmpty();
    m_new_folders.clear();
    SetTimer(kCapacityWhileAdding, 2000);
    const LTaskResult result = CommandLineRun::AddPaths(job);
    KillTimer(kCapacityWhileAdding);
    NoteFileStates(); // files are dropped from another program, which is still the active one
    WatchListedFolders();
    // Once they are filled: in an open folder every new file would cost more. The inner ones first.
    for (auto folder = m_new_folders.rbegin(); folder != m_new_folders.rend(); ++folder)
        TreeExpandItem(kTree, *folder);
    if (IsFamily(DiscFamily::Data))
        for (const LFileSystemNode* folder : {m_compilation->files.GetRoot(), job.folder})
            TreeExpandItem(kTree, folder->AttachedObject());
    // In a full list nobody would see what came, and would add it again.
    if (*job.last_added && !was_empty)
        Rows().scrollTo(*static_cast<platform::Item*>((*job.last_added)->AttachedObject()));
    else if (row_count > 0 && m_compilation->RowCount() > row_count)
        Rows().scrollTo(*(job.row && IsFamily(DiscFamily::Audio) ? Rows().items()[*job.row] : Rows().items().back()));
    ShowChanges();
    return result;
}

// Whoever brings nothing but an image for an empty disc may want it written, and so may who brings it to the tab "ISO",
// where no list is seen. Nothing when nobody waits for the answer.
std::optional<bool> MainDialog::IsLoneImage(const std::vector<std::string>& paths) const
{
    if (paths.size() != 1 || LGetFileKind(paths[0]) != LFileKind::DiscImage || ShowsFiles())
        return false;
    const std::vector<FileToAdd> files = ExamineFiles(*m_person, paths);
    return files.empty() ? std::nullopt : std::optional(!files[0].is_folder);
}

bool MainDialog::AskWhetherToBurnImage(const std::string& path)
{
    constexpr int kWrite = 0, kAddAsFile = 2;
    const int answer =
        m_person->Ask({.text = "This file is an ISO image of a disc. Do you want to directly burn this image "
                               "to a disc or just add it to the current compilation?",
            .caption = "ISO Image File",
            .buttons = {"Write ISO to Disc", "Cancel", "Add as a file"},
            .if_nobody = kAddAsFile});
    // Who waits for the program opens the image again.
    if (answer == kWrite && std::ranges::find(m_images_to_write, path) == m_images_to_write.end()) {
        m_images_to_write.push_back(path);
        SetTimer(kWriteImageLater, 0);
    }
    return answer != kAddAsFile;
}
