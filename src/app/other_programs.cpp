// Other programs for what comes before and after the disc.

#include "app/commands.h"
#include "app/main_dialog.h"
#include "audioformats/open_audio_file.h"
#include "audioformats/wave_writer.h"
#include "compilation/adding.h"
#include "compilation/disc_types.h"
#include "compilation/file_to_add.h"
#include "compilation/renamed_files.h"
#include "discrec/writejobs/track_source.h"
#include "foundation/files/file_kind.h"
#include "foundation/files/folders.h"
#include "foundation/files/paths.h"
#include "foundation/files/standard_folders.h"
#include "foundation/settings/settings.h"
#include "platform/base/arrivals.h"
#include "services/companion_program.h"
#include "services/consent.h"
#include "services/disc_label.h"
#include "sound/render.h"
#include "windows/content_view.h"
#include "windows/file_panels.h"
#include "windows/modal_menus.h"

#include <algorithm>
#include <cerrno>
#include <cstring>
#include <utility>

void MainDialog::ShowRelatedPrograms()
{
    for (const RelatedProgram& program : RelatedPrograms()) {
        SetMenuItemTitle(program.command, LFormat("%s (%s)", program.title, program.role));
        SetMenuItemToolTip(program.command, program.description);
    }
    struct Edit {
        int32_t command; // of the menu, and id of the button
        int32_t editor;
    };
    for (const Edit& edit : {Edit{kEditAudioFile, kSoundEditor}, {kEditVideoFile, kVideoEditor}}) {
        const std::string text = LFormat("Edit with %s", FindRelatedProgram(edit.editor)->title);
        SetMenuItemTitle(edit.command, text);
        ButtonSetText(edit.command, text);
    }
}

bool MainDialog::StartRelatedProgram(int32_t command)
{
    const RelatedProgram* const program = FindRelatedProgram(command);
    if (command == kLabelDesigner)
        OpenLabelMaker();
    else if (program)
        RunRelatedProgram(ContentView(), *program);
    return program;
}

// Now and then, in the bar below the compilation: on the fifth occasion, the tenth, the twentieth ...
void MainDialog::OfferProgram(int32_t command)
{
    struct Offer {
        int32_t command;
        const char* text;
        const char* occasions; // in the settings: how many there were, and at which to offer next
        const char* next;
    };
    constexpr Offer kOffers[] = {
        {kAudioConverter, "For a universal audio file format converter", "AddOtherAudioNum", "AudioConverterNum"},
        {kVideoConverter, "For a universal video file converter", "AddVideoFilesNum", "VideoConverterNum"},
        {kVideoEditor, "For HD video editing made easy", "CreateMenuNum", "VideoEditorNum"},
    };
    constexpr const char* kSection = "InfoBar";
    const auto offer = std::ranges::find(kOffers, command, &Offer::command);
    if (offer == std::end(kOffers))
        return;
    const int64_t occasions = LSettings::GetInt(kSection, offer->occasions, 1);
    const int64_t next = LSettings::GetInt(kSection, offer->next, 5);
    if (occasions >= next && LMayAsk() && !m_info_bar.IsShown()) {
        m_info_bar.ShowMessage(offer->text, {FindRelatedProgram(command)->title, command}, {"No Thanks"},
            {"Don't Ask Again", kStopOffers});
        LSettings::SetInt(kSection, offer->next, 2 * next);
    }
    LSettings::SetInt(kSection, offer->occasions, occasions + 1);
}

void MainDialog::OfferConverter()
{
    if (!IsFamily(DiscFamily::Data))
        OfferProgram(IsFamily(DiscFamily::Audio) ? kAudioConverter : kVideoConverter);
}

struct LabelPaths {
    std::string last; // empty: there is none yet
    std::string next;
};

static LabelPaths FindLabels(const std::string& name)
{
    LabelPaths labels;
    int number = 1;
    do {
        labels.last = labels.next;
        labels.next =
            LMakePath(LGetDocumentsFolder(), number == 1 ? name : LFormat("%s (%d)", name, number), ".glabels");
        number++;
    } while (LFileExists(labels.next));
    return labels;
}

void MainDialog::OpenLabelMaker()
{
    const RelatedProgram& program = *FindRelatedProgram(kLabelDesigner);
    if (m_compilation->IsEmpty() || !IsRelatedProgramInstalled(program)) {
        RunRelatedProgram(ContentView(), program);
        return;
    }
    std::vector<std::string> titles;
    for (size_t row = 0; row < m_compilation->RowCount(); row++)
        titles.push_back(m_compilation->RowName(row));
    const std::string& name =
        m_compilation->album_title.empty() ? m_compilation->files.Label() : m_compilation->album_title;
    // What is designed there is the person's, and saved without a question.
    const std::string file_name = LMakeValidFileName(name);
    const auto [designed, path] = FindLabels(file_name.empty() ? "Disc Label" : file_name);
    if (!designed.empty()) {
        constexpr int kOpen = 0, kNewLabel = 2;
        const int answer = m_person->Ask(
            {.text = LFormat("There is a label for a disc of this name already. Do you want to open it, or begin a new "
                             "one?\n\n%s",
                 designed),
                .caption = program.title,
                .buttons = {"Open", "Cancel", "New Label"}});
        if (answer == kOpen)
            RunRelatedProgram(ContentView(), program, {designed});
        if (answer != kNewLabel)
            return;
    }
    if (WriteDiscLabel(path, name, titles))
        RunRelatedProgram(ContentView(), program, {path});
    else
        m_person->Ask({.text = LFormat("Couldn't create %s\n\n%s", path, strerror(errno)),
            .caption = program.title,
            .kind = LQuestion::Kind::Error});
}

// The editor has an end of its own: many hand the file to an instance that runs already. See ReopenChangedFiles.
void MainDialog::EditInSiblingEditor()
{
    const std::optional<size_t> row = SelectedRow();
    const bool is_audio = IsFamily(DiscFamily::Audio);
    if (m_on_tool_page || !row || *row >= m_compilation->RowCount() || ListGetSelectedCount(kList) != 1)
        return;
    m_songs.Stop();
    const RelatedProgram& editor = *FindRelatedProgram(is_audio ? kSoundEditor : kVideoEditor);
    if (is_audio && IsRelatedProgramInstalled(editor) &&
        LGetFileKind(m_compilation->tracks[*row].path) == LFileKind::Film && !SaveSoundOfFilm(*row))
        return;
    NoteFileStates();
    RunRelatedProgram(
        ContentView(), editor, {is_audio ? m_compilation->tracks[*row].path : m_compilation->films[*row].path});
}

// Sound editors want a file of sound. It takes the film's place in the list.
bool MainDialog::SaveSoundOfFilm(size_t row)
{
    LAudioCDTrack track = m_compilation->tracks[row];
    std::string folder = LSettings::GetString("Settings", "TempAudioFolder", LGetDocumentsFolder());
    if (!LBrowseForFolder(ContentView(), folder, "Edit Audio",
            "Please select a folder to store the temporary audio file for editing ", folder))
        return false;
    LSettings::SetString("Settings", "TempAudioFolder", folder);

    const std::string path = LMakeUniquePath(folder, LGetFileTitle(track.path), ".wav");
    std::string reason;
    const LTaskResult result = m_at_work.Watch(
        {.title = "Process Audio", .run = [&](LTaskProgress& progress) {
             LSoundSource source;
             const LTaskResult opened = OpenTrackSource(progress, track, source);
             if (opened == LTaskResult::Failed)
                 reason = LDescribeAudioOpenError(source, track.path);
             if (opened != LTaskResult::Done)
                 return opened;
             if (HasLostItsEnd(source, track)) { // the editor would show a short song as if it were whole
                 reason = LFormat("%s: %s", track.path, kIsShorter);
                 return LTaskResult::Failed;
             }
             const LPtr<LSoundWriter> writer =
                 LCreateWavWriter(path, source->GetSampleRate(), source->GetChannels(), 16);
             const LTaskResult saved =
                 RenderSoundToWriter(progress, {.title = "Process Audio", .source = source, .writer = writer});
             if (saved == LTaskResult::Failed && source->GetError() != kSoundHealthy)
                 reason = LFormat("%s: It can't be read to its end", track.path);
             else if (saved == LTaskResult::Failed && writer->GetError() != 0)
                 reason = strerror(writer->GetError());
             return saved;
         }});
    if (result == LTaskResult::Failed)
        m_person->Ask({.text = LFormat("Couldn't create %s%s%s", path, reason.empty() ? "" : "\n\n", reason),
            .caption = "Conversion error",
            .kind = LQuestion::Kind::Error});
    if (result != LTaskResult::Done)
        return false;
    const FileToAdd song = ExamineFile(path);
    track.path = path;
    track.size = song.size;
    track.listed = song.listed;
    m_compilation.SetTrack(row, std::move(track));
    return true;
}

static const std::string& PathOfRow(const DiscContent& content, size_t row)
{
    return content.films.empty() ? content.tracks[row].path : content.films[row].path;
}

std::vector<std::string> MainDialog::FilesOfRows() const
{
    std::vector<std::string> paths;
    for (size_t row = 0; row < m_compilation->RowCount(); row++)
        paths.push_back(PathOfRow(m_compilation.Content(), row));
    return paths;
}

void MainDialog::OnDeactivate()
{
    EndDrags(); // the mouse button comes up in another window
    NoteFileStates();
    WatchListedFolders();
}

void MainDialog::WatchListedFolders()
{
    constexpr size_t kMostFolders = 1000; // the system has no more than some thousand for all programs
    constexpr int kPause = 300;           // in which an editor deletes the old version
    std::set<std::string> folders;
    for (const KnownFile& file : FindKnownFiles(m_compilation.Content()))
        if (file.listed.id != 0 && folders.size() < kMostFolders) // else it may lie on a share that doesn't answer
            folders.insert(LGetFolderFromPath(file.path));
    m_watched_folders = platform::watchArrivals(folders, [this](std::string path) {
        if (m_arrived_files.empty())
            SetTimer(kFollowEditedFiles, kPause);
        m_arrived_files.insert(std::move(path));
    });
}

void MainDialog::OnActivate()
{
    LookForChangedFiles();
}

// What is known already stays: another program may have changed it since, also while its stick was away.
void MainDialog::NoteFileStates()
{
    m_file_state_reader.Read(FilesOfRows(), [this](FileStates states) {
        for (const std::string& path : FilesOfRows())
            if (const auto known = m_file_states.find(path); known != m_file_states.end())
                states.insert_or_assign(path, known->second);
        m_file_states = std::move(states);
    });
}

void MainDialog::LookForChangedFiles()
{
    m_file_state_reader.Read(
        FilesOfRows(), [this](const FileStates& now) { ReopenChangedFiles(now, ShorterFiles::Reopen); });
}

// Songs may have got other numbers: each row keeps to its own. False when the person didn't want to wait.
bool MainDialog::FollowRenamedRows(const FileStates& now)
{
    const FileStates before = m_file_states;
    const std::vector<std::string> paths = FilesOfRows();
    const auto has_changed = [&](const std::string& path) {
        const auto known = before.find(path), state = now.find(path);
        return known != before.end() && (state == now.end() || !(known->second == state->second));
    };
    if (std::ranges::none_of(paths, has_changed))
        return true;
    if (!FollowRenamedFiles(*m_person, m_compilation))
        return false;
    const std::vector<std::string> new_paths = FilesOfRows();
    for (size_t row = 0; row < paths.size(); row++)
        if (const auto known = before.find(paths[row]); new_paths[row] != paths[row] && known != before.end())
            m_file_states.insert_or_assign(new_paths[row], known->second);
    return true;
}

// What another program has changed while the person was there. A song that plays waits for its end.
void MainDialog::ReopenChangedFiles(const FileStates& now, ShorterFiles shorter)
{
    if (m_busy || LMenusAreDisabled()) // a task or a question; the window becomes active after it
        return;
    if (!FollowRenamedRows(now))
        return;
    const FileStates before = m_file_states; // a song may be there twice
    for (size_t row = 0; row < m_compilation->RowCount(); row++) {
        const std::string path = PathOfRow(m_compilation.Content(), row);
        const auto known = before.find(path);
        const auto state = now.find(path);
        if (known == before.end() || state == now.end() || known->second == state->second || m_songs.IsPlaying(row))
            continue;
        const LListedFile& listed =
            m_compilation->films.empty() ? m_compilation->tracks[row].listed : m_compilation->films[row].listed;
        if (state->second.IsNeverEditedSince(listed))
            continue; // another file, with the same path on the next memory card or disc
        const bool has_less = state->second.status.st_size < known->second.status.st_size; // perhaps only in its tags
        int64_t growth = 0;
        if (shorter == ShorterFiles::Leave && has_less &&
            (MeasureGrowth(*m_person, m_compilation.Content(), row, growth) != LTaskResult::Done || growth < 0))
            continue;
        const LTaskResult result = m_person->Watch({.title = path,
            .run = [this, row](LTaskProgress& progress) { return ReopenRow(progress, m_compilation, row); }});
        if (result == LTaskResult::Cancelled)
            return;
        m_file_states.insert_or_assign(path, state->second);
        ShowChanges();
    }
}
