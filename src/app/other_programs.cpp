// Other programs for what comes before and after the disc.

#include "app/commands.h"
#include "app/main_dialog.h"
#include "audioformats/wave_writer.h"
#include "compilation/adding.h"
#include "compilation/media_extensions.h"
#include "discrec/writejobs/track_source.h"
#include "foundation/files/paths.h"
#include "foundation/files/standard_folders.h"
#include "foundation/settings/settings.h"
#include "services/companion_program.h"
#include "services/disc_label.h"
#include "sound/render.h"
#include "windows/content_view.h"
#include "windows/file_panels.h"
#include "windows/modal_menus.h"

#include <sys/stat.h>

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
    const std::string path = LMakeUniquePath(LGetCachesFolder(), "Disc Label", ".glabels"); // one may be open
    if (WriteDiscLabel(path, name, titles))
        RunRelatedProgram(ContentView(), program, {path});
    else
        m_person->Ask(
            {.text = LFormat("Couldn't create %s", path), .caption = program.title, .kind = LQuestion::Kind::Error});
}

// The editor has an end of its own: many hand the file to an instance that runs already. See ReopenChangedFiles.
void MainDialog::EditInSiblingEditor()
{
    const std::optional<size_t> row = SelectedRow();
    const bool is_audio = IsFamily(DiscFamily::Audio);
    if (m_on_tool_page || !row || *row >= m_compilation->RowCount() || ListGetSelectedCount(kList) != 1)
        return;
    StopPlayback();
    const RelatedProgram& editor = *FindRelatedProgram(is_audio ? kSoundEditor : kVideoEditor);
    if (is_audio && IsRelatedProgramInstalled(editor) &&
        IsFilmExtension(LGetFileExtension(m_compilation->tracks[*row].path)) && !SaveSoundOfFilm(*row))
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
    const LTaskResult result = m_person->Watch(
        {.title = "Process Audio", .run = [&](LTaskProgress& progress) {
             LSoundSource source;
             const LTaskResult opened = OpenTrackSource(progress, track, source);
             if (opened != LTaskResult::Done)
                 return opened;
             return RenderSoundToWriter(
                 progress, {.title = "Process Audio",
                               .source = source,
                               .writer = LCreateWavWriter(path, source->GetSampleRate(), source->GetChannels(), 16)});
         }});
    if (result == LTaskResult::Failed)
        m_person->Ask({.text = LFormat("Couldn't create %s", path),
            .caption = "Conversion error",
            .kind = LQuestion::Kind::Error});
    if (result != LTaskResult::Done)
        return false;
    track.path = path;
    m_compilation.SetTrack(row, std::move(track));
    return true;
}

static std::optional<MainDialog::FileState> ReadFileState(const std::string& path)
{
    struct stat state;
    if (stat(path.c_str(), &state) != 0)
        return {};
    return MainDialog::FileState{state.st_size, state.st_mtim.tv_sec, state.st_mtim.tv_nsec};
}

static const std::string& PathOfRow(const DiscContent& content, size_t row)
{
    return content.films.empty() ? content.tracks[row].path : content.films[row].path;
}

void MainDialog::OnDeactivate()
{
    NoteFileStates();
}

void MainDialog::OnActivate()
{
    SetTimer(kReopenChangedFiles, 0);
}

void MainDialog::NoteFileStates()
{
    std::map<std::string, FileState> states;
    for (size_t row = 0; row < m_compilation->RowCount(); row++) {
        const std::string& path = PathOfRow(m_compilation.Content(), row);
        if (const auto known = m_file_states.find(path); known != m_file_states.end())
            states.insert(*known);
        else if (const auto state = ReadFileState(path))
            states.emplace(path, *state);
    }
    m_file_states = std::move(states);
}

// What another program has changed while the person was there. A song that plays waits for its end.
void MainDialog::ReopenChangedFiles()
{
    if (m_busy || LMenusAreDisabled()) // a task or a question; the window becomes active after it
        return;
    for (size_t row = 0; row < m_compilation->RowCount(); row++) {
        const std::string path = PathOfRow(m_compilation.Content(), row);
        const auto known = m_file_states.find(path);
        const auto state = ReadFileState(path);
        const bool is_played = m_player.IsPlaying() && int32_t(row) == m_played_row;
        if (known == m_file_states.end() || !state || known->second == *state || is_played)
            continue;
        const LTaskResult result = m_person->Watch({.title = path,
            .run = [this, row](LTaskProgress& progress) { return ReopenRow(progress, m_compilation, row); }});
        if (result == LTaskResult::Cancelled)
            return;
        m_file_states.insert_or_assign(path, *state);
        ShowChanges();
    }
}
