// Project files: the compilation as XML. Files are named by their paths; their contents are not stored.

#include "app/disc_names.h"
#include "app/main_dialog.h"
#include "authoring/current_template.h"
#include "discrec/driver/media_types.h"
#include "foundation/files/file_locks.h"
#include "foundation/files/folders.h"
#include "foundation/files/paths.h"
#include "foundation/files/standard_folders.h"
#include "foundation/settings/settings.h"
#include "foundation/texts/text_utilities.h"
#include "foundation/xml/xml_node.h"
#include "windows/content_view.h"
#include "windows/dialogs/message_box.h"
#include "windows/dialogs/progress_dialog.h"
#include "windows/file_panels.h"

#include <algorithm>

using namespace std::string_view_literals;

namespace {

constexpr const char* kRoot = "OrvelleProject";
constexpr int kTypeCount = 28;
constexpr auto kFilter = "Orvelle Project (*.ovp)"sv;

// Writes the children of a folder, not the folder itself, so the root of the disc gets no element
// of its own. The name of a subfolder is the text of its element and precedes the entries in it;
// ReadProjectFolder takes it from there.
void WriteProjectFolder(const LFileSystemNode& folder, LXmlNode& element)
{
    for (const auto& child : folder.GetChildren()) {
        if (child->IsFolder()) {
            LXmlNode& sub_folder = element.AddChild("Folder");
            sub_folder.AddTextChild(child->Name());
            WriteProjectFolder(*child, sub_folder);
        } else {
            LXmlNode& file = element.AddChild("File");
            file.SetAttribute("name", child->Name());
            file.AddTextChild(child->SourcePath());
            if (child->SourcePath().find('\r') != std::string::npos) // in a text it would become a line feed
                file.SetAttribute("path", child->SourcePath());
        }
    }
}

// Chapters are written as frames, so their rate belongs to them. Older projects don't tell it: it is the lowest usual
// one that has all their frames.
double FindFrameRate(const LXmlNode& video)
{
    const double written = LStringToDouble(video.GetAttribute("framerate"));
    // Any rate outside 1 to 1000 counts as not written, and the chapters have to tell it.
    if (written >= 1 && written <= 1000)
        return written;
    int64_t last_frame = 0;
    for (LXmlChildIterator point(video, "ChapterPoint"); point; ++point) {
        const std::string time = TrimSpaces(point->GetText());
        // The frame is what follows the last point: "00:01:10.24" gives 24. Without a point rfind
        // returns npos, and adding 1 wraps it to 0, so the whole text is read.
        last_frame = std::max(last_frame, LStringToInt64(time.substr(time.rfind('.') + 1)));
    }
    // Frames count from 0, so the rate must be greater than the highest frame: 24 gives 25, 27
    // gives 30, and 30 or more gives 60.
    return last_frame < 25 ? 25 : last_frame < 30 ? 30 : 60;
}

void ReadChapters(const LXmlNode& video, ChapterList& chapters)
{
    // The rate has to be set before the times are parsed, since their last part is a number of
    // frames. Times that can't be parsed are left out.
    chapters.SetFrameRate(FindFrameRate(video));
    for (LXmlChildIterator point(video, "ChapterPoint"); point; ++point)
        if (const auto time = chapters.ParseTimeFrames(TrimSpaces(point->GetText())))
            chapters.Add(*time);
}

// Names such as ".config" or "12:30.log" came from files and go to the disc as they are.
std::string NameFromProject(std::string_view name)
{
    // Only what can't be a single entry in a folder is changed: an empty name, the two dot names
    // and anything with a slash.
    const bool is_name = !name.empty() && name != "." && name != ".." && name.find('/') == std::string_view::npos;
    return is_name ? std::string(name) : LMakeValidFileName(name);
}

// The lines of the file are laid out around it. Its blanks are its own.
std::string FolderNameFromProject(std::string_view text)
{
    constexpr std::string_view kLayout = "\t\r\n";
    // A text of nothing but layout has no first character to find; min turns npos into the size,
    // as remove_prefix must not go beyond the end. Below, npos + 1 is 0 and gives an empty name. A
    // line feed, a tab, "My Files " and a line feed become "My Files " with its last blank.
    text.remove_prefix(std::min(text.find_first_not_of(kLayout), text.size()));
    const std::string name = NameFromProject(text.substr(0, text.find_last_not_of(kLayout) + 1));
    return name.empty() ? "Folder" : name;
}

// Projects may nest folders deeply; the XML reader has a limit for that, and so nothing here needs one.
void ReadProjectFolder(LTaskProgress& progress, const LXmlNode& element, LFileSystemNode& folder, ProjectFiles& files)
{
    // Elements other than File and Folder are passed over, which matters at the root, where the
    // disc label stands beside them. A cancel ends the loop at each level, and what was added
    // until then stays in the tree.
    for (const LXmlNode* child = element.FirstChild(); child && !progress.IsCancelled(); child = child->NextSibling()) {
        if (child->Name() == "File") {
            // Each file is counted here, before it is examined, and in files.found only once it is
            // in the tree. OpenProject tells from the difference whether something is missing.
            files.all++;
            const std::string exact_path = child->GetAttribute("path");
            // The attribute is there only for paths with a carriage return, which the text can't
            // keep; so it goes before the text.
            const std::string path = exact_path.empty() ? std::string(child->GetText()) : exact_path;
            const FileToAdd item = ExamineFile(path);
            if (item.is_folder || !item.has_content)
                continue;
            LFileSystemNode* const file =
                folder.AddChild(std::make_unique<LFileSystemNode>(path, false, item.size, item.time));
            // The file may have been renamed in the compilation, so its name on the disc is stored
            // apart from its source path. Without a usable name the node keeps the one it has.
            if (const std::string name = NameFromProject(child->GetAttribute("name"));
                !name.empty() && name != file->Name())
                file->Rename(name);
            files.found++;
        } else if (child->Name() == "Folder") {
            // The project stores no times for folders, so they get the present one.
            LFileSystemNode* const sub_folder = folder.AddChild(
                std::make_unique<LFileSystemNode>(FolderNameFromProject(child->GetText()), true, 0, time(nullptr)));
            ReadProjectFolder(progress, *child, *sub_folder, files);
        }
    }
}

// -1 when there is none. Some numbers above those of the data discs were never used: they count as data CDs.
int FindProjectType(const LXmlNode& root)
{
    const int64_t type = LStringToInt64(root.GetAttribute("type"));
    // The range is checked on the 64-bit number, before the casts: 4294967296 would otherwise
    // become 0 and pass as a valid type.
    if (type < 0 || type >= kTypeCount)
        return -1;
    return type > kDataBluRayHybrid && GetDiscFamily(int(type)) == DiscFamily::Data ? kDataCd : int(type);
}

// Null when the file is no project; then error may tell why. With a project it tells what is damaged.
const LXmlNode* LoadProject(const std::string& path, LXmlNode& document, std::string& error)
{
    // The result points into document, so the caller must keep document as long as it uses the
    // root.
    LNullTaskProgress no_progress;
    if (document.LoadFile(no_progress, path, error) != LTaskResult::Done)
        return nullptr;
    const LXmlNode* const root = document.FindChild(kRoot);
    // A readable XML file without the right root or type also gives null, but without a reason
    // from here; OpenProject then shows its message without details.
    return root && FindProjectType(*root) >= 0 ? root : nullptr;
}

} // namespace

void MainDialog::WriteProject(LXmlNode& root) const
{
    root.SetAttribute("type", LFormat("%d", m_disk_type));
    switch (GetDiscFamily(m_disk_type)) {
    case DiscFamily::Audio: {
        root.AddChild("AlbumTitle").SetText(LSettings::GetString("Settings", "AlbumTitle"));
        root.AddChild("AlbumArtist").SetText(LSettings::GetString("Settings", "AlbumArtist"));
        // Only a setting that begins with 0 is written as false; any other value counts as on.
        root.AddChild("CD-TEXT").SetText(
            LSettings::GetString("Settings", "CDText").starts_with("0") ? "false" : "true");
        LXmlNode& list = root.AddChild("TrackList");
        for (size_t row = 0; row < m_tracks.size(); row++) {
            LXmlNode& element = list.AddChild("Audiotrack");
            element.SetAttribute("file", m_tracks[row]->path);
            // On an MP3 disc the row is the name of the file.
            element.SetAttribute(
                "title", m_disk_type == kAudioCd ? m_tracks[row]->title : ListGetRowText(kList, int32_t(row)));
            element.SetAttribute("artist", m_tracks[row]->artist);
        }
        break;
    }
    case DiscFamily::Video: {
        root.AddChild("DiskLabel").SetText(m_files.Label());
        LXmlNode& list = root.AddChild("VideoList");
        for (size_t row = 0; row < m_titles.size(); row++) {
            LXmlNode& element = list.AddChild("Video");
            element.SetAttribute("name", ListGetRowText(kList, int32_t(row)));
            element.SetAttribute("file", m_titles[row]->path);
            // The first one is where every film begins.
            const ChapterList& chapters = m_titles[row]->chapters;
            // The rate is written just when chapters follow below. With the first one alone there
            // are no frames it could belong to.
            if (chapters.GetCount() > 1)
                element.SetAttribute("framerate", LFormat("%g", chapters.GetFrameRate()));
            for (size_t i = 1; i < chapters.GetCount(); i++)
                element.AddChild("ChapterPoint").SetText(chapters.FormatTimeFrames(chapters.GetTimes()[i]));
        }
        LXmlNode document;
        // The template itself goes into the project, not only its number, so that
        // RestoreMenuTemplate can set it up again from there.
        if (m_menu_template >= 0 && LReadCurrentTemplate(document))
            root.AddChild("MenuTemplate").AddChild("template") = *document.FindChild("template");
        break;
    }
    case DiscFamily::Data:
        root.AddChild("DiskLabel").SetText(m_files.Label());
        WriteProjectFolder(*m_files.GetRoot(), root);
        break;
    }
}

// False when the person cancels or the file can't be written; the document then keeps its former
// path. The panel proposes the present file name, but in the folder used last for projects, which
// need not be the one the file lies in.
bool MainDialog::SaveProject(bool as_another_file)
{
    std::string path = m_saved_path;
    if (path.empty() || as_another_file) {
        path = path.empty() ? "Untitled.ovp" : LGetFileNameFromPath(path);
        std::string folder = LSettings::GetString("Settings", "ProjectDir", LGetMoviesFolder());
        if (!LBrowseForSaveFile(ContentView(), path, "Save Project", folder, kFilter, "ovp"))
            return false;
        LSettings::SetString("Settings", "ProjectDir", folder);
    }

    LXmlNode document;
    // The XML declaration has to be the first child, as nothing may stand before it in the file.
    document.AddChild("?xml").SetAttribute("version", "1.0");
    WriteProject(document.AddChild(kRoot));
    // The lock is asked about first, and a locked file is not touched at all. SetDocument comes
    // only after a successful write, so a failed one never passes for the saved state.
    if (LIsFileLocked(path) || !LReplaceFile(path, [&document](LFile& file) { return document.SaveToFile(file); })) {
        ShowErrorBox(LFormat("Unable to save project to %s", path), "Save Error");
        return false;
    }
    SetDocument(path);
    return true;
}

void MainDialog::OpenDocumentPath(const std::string& path)
{
    KillTimer(kStartUpWizard);
    OpenProject(path);
}

// The steps have a fixed order: the old project is saved or given up, the new file is read and
// checked, and only then is the compilation emptied and filled. Whatever goes wrong is added to
// m_missing_paths, also when m_suppress_prompts keeps the message boxes away. The path is taken by
// value because the file panel fills it in when it is empty.
void MainDialog::OpenProject(std::string path)
{
    if (!AskToSave("Your project has been modified, would you like to save it?", "Save Project", false)) {
        m_missing_paths.push_back(LFormat("%s was not opened, because the project before was not saved.", path));
        return;
    }
    if (path.empty()) {
        std::string folder = LSettings::GetString("Settings", "ProjectDir");
        if (!LBrowseForFile(ContentView(), path, "Select a project file to open", folder, kFilter, "ovp"))
            return;
        LSettings::SetString("Settings", "ProjectDir", folder);
    }

    LXmlNode document;
    std::string error;
    // Loading comes before RemoveAll, so a file that is no project leaves the present compilation
    // as it is.
    const LXmlNode* const root = LoadProject(path, document, error);
    if (!root) {
        m_missing_paths.push_back(LFormat("%s is not a valid Orvelle Project. %s", path, error));
        if (!m_suppress_prompts)
            ShowErrorBox(error.empty() ? "This file is not a valid Orvelle Project."
                                       : LFormat("This file is not a valid Orvelle Project.\n\n%s", error),
                "Invalid File");
        return;
    }

    RemoveAll(false);
    // Changing the type and adding files must not stop for questions. The former value is put back
    // afterwards instead of false, because the caller may have suppressed the prompts already.
    const bool suppressed = std::exchange(m_suppress_prompts, true);
    // The type must be set before ReadProject, which chooses by it whether to read a tree, songs
    // or films.
    ChangeDiscType(FindProjectType(*root));
    ProjectFiles files;
    LProgressDialog window("Loading files");
    const LTaskResult result = window.Run(ContentView(), [&](LTaskProgress& progress) {
        progress.SetText("Loading files", 0);
        progress.SetIndeterminate();
        return ReadProject(progress, *root, files);
    });
    m_suppress_prompts = suppressed;
    TreeExpandItem(kTree, TreeGetRoot(kTree));
    UpdateCapacityText();
    UpdateListBackground();
    OnUpdate();
    SetDocument(result == LTaskResult::Cancelled ? "" : path);
    // This waits until the prompts are restored and the progress window is done, because it may
    // show an error box. Discs other than video have no template and count as complete.
    const bool has_template = !IsFamily(DiscFamily::Video) || RestoreMenuTemplate(*root);

    // What is there now may be less than the project. Then it must not take its place: the next Save asks for another.
    if (result == LTaskResult::Cancelled) {
        m_modified = true;
        m_missing_paths.push_back(LFormat("%s was not opened completely.", path));
    } else if (!error.empty() || files.found < files.all || !has_template) {
        m_saved_path.clear();
    }
    if (!error.empty()) {
        m_missing_paths.push_back(LFormat("%s is damaged. %s", path, error));
        if (!m_suppress_prompts)
            ShowWarningBox(
                LFormat("This project file is damaged, so a part of the project may be missing.\n\n%s", error),
                "Invalid File");
    }
    // Whether the files left out account for all that is missing: with 7 of 10 found and 3 in
    // m_left_out the person gets no second message, with only 2 there the count is shown as well.
    // It is worked out before TellWhatWasLeftOut deals with them.
    const bool others_are_named = files.found + int(m_left_out.size()) >= files.all;
    TellWhatWasLeftOut();
    if (result == LTaskResult::Done && files.found < files.all)
        TellHowManyWereFound(path, files, others_are_named);
}

void MainDialog::TellHowManyWereFound(const std::string& project, const ProjectFiles& files, bool others_are_named)
{
    // The count is noted in any case; only the message box depends on the conditions below.
    m_missing_paths.push_back(LFormat("%s: %d of %d files could be opened.", project, files.found, files.all));
    if (m_suppress_prompts || others_are_named)
        return;
    if (files.found == 0)
        ShowErrorBox(
            "Project opened, but none of the referenced files were found on this computer.", "Project Files Not Found");
    else
        ShowInfoBox(
            LFormat("%s project opened, found %d of %d files.", GetDiskTypeName(m_disk_type), files.found, files.all),
            "Project Files Found");
}

// Fills the compilation from the project and expects it to be empty and of the right type already.
// Entries that can't be used don't end the reading; they only make files.found smaller than
// files.all.
LTaskResult MainDialog::ReadProject(LTaskProgress& progress, const LXmlNode& root, ProjectFiles& files)
{
    // The label is taken only when CheckDiscName returns no objection to it.
    if (const LXmlNode* label = root.FindChild("DiskLabel"); label && CheckDiscName(label->GetText()).empty())
        SetDefaultDiscName(m_disk_type, label->GetText());
    RefreshLabel();
    if (IsFamily(DiscFamily::Data)) {
        ReadProjectFolder(progress, root, *m_files.GetRoot(), files);
        ShowFiles();
        return progress.IsCancelled() ? LTaskResult::Cancelled : LTaskResult::Done;
    }

    const bool is_audio = IsFamily(DiscFamily::Audio);
    if (is_audio)
        ReadAlbumTexts(root);
    const LXmlNode* const list = root.FindChild(is_audio ? "TrackList" : "VideoList");
    // A project without a list counts as an empty one and not as a failure.
    if (!list)
        return LTaskResult::Done;
    for (LXmlChildIterator entry(*list, is_audio ? "Audiotrack" : "Video"); entry; ++entry) {
        if (progress.IsCancelled())
            return LTaskResult::Cancelled;
        files.all++;
        const FileToAdd item = ExamineFile(entry->GetAttribute("file"));
        // The order matters: a folder or a file without content is never handed to the functions
        // that add it.
        if (item.is_folder || !item.has_content ||
            (is_audio ? AddAudioFile(progress, item, -1) : AddVideoFile(item)) != Added::Yes)
            continue;
        files.found++;
        // The entry just added is the last row, and the same number serves for the list and for
        // m_tracks or m_titles, so these have to stay in step.
        const int32_t row = ListGetRowCount(kList) - 1;
        const std::string name = entry->GetAttribute(is_audio ? "title" : "name");
        // Without a name in the project the row keeps the text it got when the file was added.
        if (!name.empty())
            ListSetRowText(kList, row, name);
        if (is_audio) {
            m_tracks[row]->title = name;
            m_tracks[row]->artist = entry->GetAttribute("artist");
        } else {
            ReadChapters(*entry, m_titles[row]->chapters);
            // The row was filled before its chapters were read, so this column has to be written
            // again.
            ListSetItemText(kList, row, kChapterColumn, m_titles[row]->ChapterSummary());
        }
    }
    // A cancel during the last entry is not seen by the check in the loop and is reported here.
    return progress.IsCancelled() ? LTaskResult::Cancelled : LTaskResult::Done;
}

void MainDialog::ReadAlbumTexts(const LXmlNode& root)
{
    // WriteProject takes these texts from the same settings. An element that is absent leaves the
    // present setting alone.
    for (const char* key : {"AlbumTitle", "AlbumArtist"})
        if (const LXmlNode* const text = root.FindChild(key))
            LSettings::SetString("Settings", key, text->GetText());
    const LXmlNode* const cd_text = root.FindChild("CD-TEXT");
    if (!cd_text)
        return;
    // Blanks around the word and its case don't matter, so " True " is on; any other text is off.
    const bool is_on = LCompareNoCase(TrimSpaces(cd_text->GetText()), "true") == 0;
    LSettings::SetString("Settings", "CDText", is_on ? "1" : "0");
    if (is_on) {
        m_burn_settings.CDText = true;
        m_burn_settings.Save();
    }
}

// False when the project has a menu template that cannot be had any more.
bool MainDialog::RestoreMenuTemplate(const LXmlNode& root)
{
    // Number and folder are cleared first, so the template of the project before can't remain.
    // Each early return below leaves -1, with which WriteProject stores no template.
    m_menu_template = -1;
    LDeleteFolder(LGetCurrentTemplateFolder());
    const LXmlNode* const document = root.FindChild("MenuTemplate");
    const LXmlNode* const menu_template = document ? document->FindChild("template") : nullptr;
    // No template, or one without a BaseFolder, leaves nothing to restore, and that is a success.
    // False would make OpenProject clear the saved path.
    if (!menu_template || !menu_template->FindChild("BaseFolder"))
        return true;
    if (!LRestoreCurrentTemplate(*menu_template)) {
        m_missing_paths.push_back("The folder of the project's menu template does not exist.");
        if (!m_suppress_prompts)
            ShowErrorBox("Please choose a different menu template.", "Template Doesn't Exist");
        return false;
    }
    const LXmlNode* const type = menu_template->FindChild("type");
    m_menu_template = type ? int(LStringToInt64(type->GetText())) : -1;
    return true;
}
