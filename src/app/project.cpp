// Project files: the compilation as XML. Files are named by their paths; their contents are not stored.

#include "app/disc_names.h"
#include "app/main_dialog.h"
#include "discrec/driver/media_types.h"
#include "foundation/files/folders.h"
#include "foundation/files/paths.h"
#include "foundation/files/standard_folders.h"
#include "foundation/settings/settings.h"
#include "foundation/texts/text_utilities.h"
#include "foundation/xml/xml_node.h"
#include "sound/time_texts.h"
#include "windows/content_view.h"
#include "windows/dialogs/message_box.h"
#include "windows/dialogs/progress_dialog.h"
#include "windows/file_panels.h"

using namespace std::string_view_literals;

namespace {

constexpr const char* kRoot = "OrvelleProject";
constexpr int kTypeCount = 28;
constexpr auto kFilter = "Orvelle Project (*.ovp)"sv;

void WriteFolder(const LFileSystemNode& folder, LXmlNode& element)
{
    for (const auto& child : folder.GetChildren()) {
        if (child->IsFolder()) {
            LXmlNode& sub_folder = element.AddChild("Folder");
            sub_folder.AddTextChild(child->Name());
            WriteFolder(*child, sub_folder);
        } else {
            LXmlNode& file = element.AddChild("File");
            file.SetAttribute("name", child->Name());
            file.AddTextChild(child->SourcePath());
        }
    }
}

struct Found {
    int all = 0;
    int found = 0;
};

} // namespace

// Names such as ".config" or "12:30.log" came from files and go to the disc as they are.
static std::string NameFromProject(std::string_view name)
{
    const bool is_name = !name.empty() && name != "." && name != ".." && name.find('/') == std::string_view::npos;
    return is_name ? std::string(name) : LMakeValidFileName(name);
}

// Projects may nest folders deeply; the XML reader has a limit for that, and so nothing here needs one.
static void ReadFolder(LTaskProgress& progress, const LXmlNode& element, LFileSystemNode& folder, Found& counts)
{
    for (const LXmlNode* child = element.FirstChild(); child && !progress.IsCancelled(); child = child->NextSibling()) {
        if (child->Name() == "File") {
            counts.all++;
            const std::string path(child->GetText());
            const FileToAdd item = ExamineFile(path);
            if (item.is_folder || !item.has_content)
                continue;
            LFileSystemNode* const file =
                folder.AddChild(std::make_unique<LFileSystemNode>(path, false, item.size, item.time));
            if (const std::string name = NameFromProject(child->GetAttribute("name"));
                !name.empty() && name != file->Name())
                file->Rename(name);
            counts.found++;
        } else if (child->Name() == "Folder") {
            std::string_view text = child->GetText();
            while (!text.empty() && isspace(uint8_t(text.front())))
                text.remove_prefix(1); // the lines of the file are laid out around the name
            while (!text.empty() && isspace(uint8_t(text.back())))
                text.remove_suffix(1);
            const std::string name = NameFromProject(text);
            LFileSystemNode* const sub_folder = folder.AddChild(
                std::make_unique<LFileSystemNode>(name.empty() ? "Folder" : name, true, 0, time(nullptr)));
            ReadFolder(progress, *child, *sub_folder, counts);
        }
    }
}

bool MainDialog::SaveProject()
{
    std::string path = m_saved_path;
    if (path.empty()) {
        path = "Untitled.ovp";
        std::string folder = LSettings::GetString("Settings", "ProjectDir", LGetMoviesFolder());
        if (!LBrowseForSaveFile(ContentView(), path, "Save Project", folder, kFilter, "ovp"))
            return false;
        LSettings::SetString("Settings", "ProjectDir", folder);
    }

    LXmlNode document;
    document.AddChild("?xml").SetAttribute("version", "1.0");
    LXmlNode& root = document.AddChild(kRoot);
    root.SetAttribute("type", LFormat("%d", m_disk_type));
    switch (GetDiscFamily(m_disk_type)) {
    case DiscFamily::Audio: {
        root.AddChild("AlbumTitle").SetText(LSettings::GetString("Settings", "AlbumTitle"));
        root.AddChild("AlbumArtist").SetText(LSettings::GetString("Settings", "AlbumArtist"));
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
            for (size_t i = 1; i < chapters.GetCount(); i++)
                element.AddChild("ChapterPoint").SetText(chapters.FormatTimeFrames(chapters.GetTimes()[i]));
        }
        break;
    }
    case DiscFamily::Data:
        root.AddChild("DiskLabel").SetText(m_files.Label());
        WriteFolder(*m_files.GetRoot(), root);
        break;
    }

    if (!LReplaceFile(path, [&document](LFile& file) { return document.SaveToFile(file); })) {
        ShowErrorBox(LFormat("Unable to save project to %s", path), "Save Error");
        return false;
    }
    SetDocument(path);
    return true;
}

void MainDialog::OpenDocumentPath(const std::string& path)
{
    KillTimer(kStartUpWizard);
    if (AskToSave("Your project has been modified, would you like to save it?", "Save Project", false))
        OpenProject(path);
}

void MainDialog::OpenProject(std::string path)
{
    if (path.empty()) {
        std::string folder = LSettings::GetString("Settings", "ProjectDir");
        if (!LBrowseForFile(ContentView(), path, "Select a project file to open", folder, kFilter, "ovp"))
            return;
        LSettings::SetString("Settings", "ProjectDir", folder);
    }

    LXmlNode document;
    std::string error;
    LNullTaskProgress no_progress;
    const LTaskResult loaded = document.LoadFile(no_progress, path, error);
    const LXmlNode* const root = document.FindChild(kRoot);
    const int64_t type = root ? LStringToInt64(root->GetAttribute("type")) : -1;
    if (loaded != LTaskResult::Done || type < 0 || type >= kTypeCount) {
        m_missing_paths.push_back(LFormat("%s is not a valid Orvelle Project. %s", path, error));
        if (!m_suppress_prompts)
            ShowErrorBox(error.empty() ? "This file is not a valid Orvelle Project."
                                       : LFormat("This file is not a valid Orvelle Project.\n\n%s", error),
                "Invalid File");
        return;
    }

    RemoveAll(false);
    const bool suppressed = std::exchange(m_suppress_prompts, true);
    ChangeDiscType(int(type));
    Found counts;
    if (const LXmlNode* label = root->FindChild("DiskLabel"); label && CheckDiscName(label->GetText()).empty())
        SetDefaultDiscName(m_disk_type, label->GetText());
    RefreshLabel();

    LProgressDialog window("Loading files");
    const LTaskResult result = window.Run(ContentView(), [&](LTaskProgress& progress) {
        progress.SetText("Loading files", 0);
        progress.SetIndeterminate();
        if (IsFamily(DiscFamily::Data)) {
            ReadFolder(progress, *root, *m_files.GetRoot(), counts);
            TreeBeginUpdate(kTree);
            for (const auto& child : m_files.GetRoot()->GetChildren())
                AddNodeToTree(child.get(), TreeGetRoot(kTree));
            TreeEndUpdate(kTree);
            return progress.IsCancelled() ? LTaskResult::Cancelled : LTaskResult::Done;
        }
        const bool is_audio = IsFamily(DiscFamily::Audio);
        const LXmlNode* const list = root->FindChild(is_audio ? "TrackList" : "VideoList");
        if (!list)
            return LTaskResult::Done;
        for (LXmlChildIterator entry(*list, is_audio ? "Audiotrack" : "Video"); entry; ++entry) {
            if (progress.IsCancelled())
                return LTaskResult::Cancelled;
            counts.all++;
            const std::string file = entry->GetAttribute("file");
            if (!LFileExists(file))
                continue;
            const FileToAdd item = ExamineFile(file);
            if ((is_audio ? AddAudioFile(item, -1) : AddVideoFile(item)) != Added::Yes)
                continue;
            counts.found++;
            const int32_t row = ListGetRowCount(kList) - 1;
            const std::string name = entry->GetAttribute(is_audio ? "title" : "name");
            if (!name.empty())
                ListSetRowText(kList, row, name);
            if (is_audio) {
                m_tracks[row]->title = name;
                m_tracks[row]->artist = entry->GetAttribute("artist");
            } else {
                ChapterList& chapters = m_titles[row]->chapters;
                for (LXmlChildIterator point(*entry, "ChapterPoint"); point; ++point)
                    if (const auto time = chapters.ParseTimeFrames(TrimSpaces(point->GetText())))
                        chapters.Add(*time);
                ListSetItemText(kList, row, kChapterColumn, m_titles[row]->ChapterSummary());
            }
        }
        return LTaskResult::Done;
    });
    if (IsFamily(DiscFamily::Audio)) {
        for (const char* key : {"AlbumTitle", "AlbumArtist"})
            if (const LXmlNode* const text = root->FindChild(key))
                LSettings::SetString("Settings", key, text->GetText());
        if (const LXmlNode* const cd_text = root->FindChild("CD-TEXT"))
            LSettings::SetString("Settings", "CDText", LCompareNoCase(cd_text->GetText(), "true") == 0 ? "1" : "0");
    }
    m_suppress_prompts = suppressed;
    TreeExpandItem(kTree, TreeGetRoot(kTree));
    UpdateCapacityText();
    UpdateListBackground();
    OnUpdate();
    if (result == LTaskResult::Cancelled) {
        // What is there now is less than the project: it must not take the project's place.
        SetDocument({});
        MarkModified();
        return;
    }
    SetDocument(path);
    if (counts.found == counts.all)
        return;
    m_saved_path.clear(); // the next Save asks: it would take the missing files out of the project
    m_missing_paths.push_back(LFormat("%s: %d of %d files were found.", path, counts.found, counts.all));
    if (m_suppress_prompts)
        return;
    if (counts.found == 0)
        ShowErrorBox(
            "Project opened, but none of the referenced files were found on this computer.", "Project Files Not Found");
    else
        ShowInfoBox(
            LFormat("%s project opened, found %d of %d files.", GetDiskTypeName(m_disk_type), counts.found, counts.all),
            "Project Files Found");
}
