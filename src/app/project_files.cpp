// Which project is saved or opened.

#include "app/main_dialog.h"
#include "compilation/disc_types.h"
#include "compilation/project.h"
#include "foundation/files/file.h"
#include "foundation/files/paths.h"
#include "foundation/files/standard_folders.h"
#include "foundation/settings/settings.h"
#include "foundation/threads/run_or_leave.h"
#include "windows/content_view.h"
#include "windows/dragging/received_folders.h"
#include "windows/file_panels.h"

#include <cerrno>
#include <optional>

using namespace std::string_view_literals;

// Saves and opens projects for the main dialog. A save first settles the path: the project's own
// file is checked for having moved or been replaced, or the person picks a new one in the panel.
// Only then is the project written, together with received folders. Opening asks about unsaved
// work before the present project is given up, and both ways in end in OpenProject, which leaves
// the reading to CommandLineRun and then brings the dialog up to date.
static constexpr auto kFilter = "Orvelle Project (*.ovp)"sv;
// The sv suffix keeps the full length. Read as a plain C string, the text would end at the inner
// \0 and lose the second filter.
static constexpr auto kFilterToOpen = "Orvelle Project (*.ovp)\0All Files (*)"sv; // some were saved without extension

// It may be open on another computer, too.
static bool MayReplaceProject(LPerson& person, const ProjectFile& project)
{
    constexpr int kReplace = 0, kCancel = 1;
    // An empty result is no answer and counts as a refusal, so a file whose state is unknown isn't
    // overwritten.
    const std::optional<bool> was_replaced =
        LFindOrLeave(person, "Saving the project", [project](LTaskProgress&) { return project.WasReplaced(); });
    if (!was_replaced)
        return false;
    return !*was_replaced ||
           person.Ask(
               {.text = LFormat("%s was changed since it was opened here. Do you want to replace it?", project.Path()),
                   .caption = "Save Project",
                   .buttons = {"Replace", "Cancel"},
                   .by_return = kCancel,
                   .if_nobody = kCancel,
                   .kind = LQuestion::Kind::Warning}) == kReplace;
}

bool MainDialog::SaveProject(bool as_another_file)
{
    std::string path = m_compilation.ProjectPath();
    if (!path.empty() && !as_another_file) {
        const std::optional<bool> has_moved = LFindOrLeave(*m_person, "Saving the project",
            [project = m_compilation.Project()](LTaskProgress&) { return project.HasMoved(); });
        if (!has_moved)
            return false;
        // A file that has moved is treated like a save under another name: the panel opens instead
        // of writing to the old path.
        as_another_file = *has_moved;
    }
    if (path.empty() || as_another_file) {
        // Only the file name is kept, for the folder comes from the setting: /a/b/Trip.ovp is
        // offered as Trip.ovp in ProjectDir.
        path = path.empty() ? "Untitled.ovp" : LGetFileNameFromPath(path);
        std::string folder = LSettings::GetString("Settings", "ProjectDir", LGetMoviesFolder());
        if (!LBrowseForSaveFile(ContentView(), path, "Save Project", folder, kFilter, "ovp"))
            return false;
        LSettings::SetString("Settings", "ProjectDir", folder);
        // A refused folder leads back to the panel. If the file had moved, as_another_file is true
        // by now, so the second round doesn't look for it again.
        if (!AcceptsAbsentDisk(folder))
            return SaveProject(as_another_file);
    } else if (!MayReplaceProject(*m_person, m_compilation.Project())) {
        return false;
    }
    if (!LSaveWithReceivedFolders(
            SourcePaths(m_compilation.Content()), [&] { return ::SaveProject(*m_person, m_compilation, path); })) {
        // A cancelled save needs no message, but it still returns false like a failed one.
        if (errno != ECANCELED)
            m_person->Ask(
                {.text = LFormat("Unable to save project to %s\n\n%s", path, LFindReasonNotToWrite(path, errno)),
                    .caption = "Save Error",
                    .kind = LQuestion::Kind::Error});
        return false;
    }
    return true;
}

void MainDialog::OpenDocumentPath(const std::string& path)
{
    // Stopped before the question, so the wizard doesn't come up later even if the person keeps
    // the present project.
    KillTimer(kStartUpWizard);
    if (AskToSaveProject())
        OpenProject(path);
}

void MainDialog::ChooseProject()
{
    std::string path, folder = LSettings::GetString("Settings", "ProjectDir");
    if (!AskToSaveProject() ||
        !LBrowseForFile(ContentView(), path, "Select a project file to open", folder, kFilterToOpen, "ovp"))
        return;
    LSettings::SetString("Settings", "ProjectDir", folder);
    OpenProject(path);
}

LTaskResult MainDialog::OpenProject(const std::string& path)
{
    m_songs.Stop();
    m_on_tool_page = false;
    const LTaskResult result = CommandLineRun::OpenProject(path);
    UpdateCapacityText(); // with the pauses that the project has
    NoteFileStates();
    return result;
}
