/*
 * Runs the panels for choosing folders, files and names to save under. The public functions set up
 * a FilePanel through MakePanel, hand it to Run, and copy the choice back into the caller's
 * strings. Run gives an empty list when nothing was chosen, which they turn into false while path
 * and folder stay as they were. Saving adds a loop: a question about the extension or about
 * replacing a file may send the person back to the panel.
 */
#include "windows/file_panels.h"

#include "foundation/files/folders.h"
#include "foundation/files/paths.h"
#include "foundation/files/standard_folders.h"
#include "foundation/system/unattended.h"
#include "foundation/texts/format.h"
#include "foundation/texts/text_utilities.h"
#include "windows/content_view.h"
#include "windows/dialogs/message_box.h"
#include "windows/file_type_filter.h"
#include "windows/modal_menus.h"
#include "windows/window.h"

using platform::FilePanel;
using platform::View;

namespace {

std::vector<std::string> Run(FilePanel& panel, View* parent)
{
    // With nobody there to answer, the title is reported and the result looks like a cancelled
    // panel, so callers need no case of their own.
    if (LIsUnattended()) {
        LTellUnattended(panel.title, {});
        return {};
    }
    LWindow* const window = LGetOwnerWindow(parent);
    if (window && (!window->IsActive() || !window->IsVisible()))
        window->Show(true);
    // Menus stay disabled until the matching call below, so no return may come between the two.
    // The unattended case leaves before this.
    LDisableMenusForModal();
    std::vector<std::string> paths = panel.run(parent ? parent->window() : nullptr);
    LEnableMenusAfterModal();
    return paths;
}

// Whoever wants to save his work elsewhere mustn't wait for a share.
std::string FindStart(const std::vector<std::string>& folders)
{
    const std::vector<std::string> found = platform::foldersAtHand(folders);
    // Empty when none of the folders is at hand; the panel then gets no starting folder from here.
    return found.empty() ? std::string() : found.front();
}

FilePanel MakePanel(FilePanel::Kind kind, std::string_view title, std::string_view prompt, const std::string& folder)
{
    FilePanel panel;
    panel.kind = kind;
    panel.title = title;
    panel.prompt = prompt;
    // An empty folder leaves panel.folder unset. LBrowseForFolder relies on that and fills in its
    // own list of places.
    if (!folder.empty())
        panel.folder = FindStart({folder, LGetDocumentsFolder()});
    return panel;
}

bool BrowseForFiles(FilePanel::Kind kind, View* parent, std::vector<std::string>& paths, std::string_view title,
    std::string& folder, std::string_view filter, std::string_view default_extension, std::string_view prompt,
    int32_t* filter_index)
{
    FilePanel panel = MakePanel(kind, title, prompt, folder);
    // The index goes in as the group to start with, or -1 when the caller keeps none. It comes
    // back only after a choice, so cancelling leaves the caller's value alone.
    int32_t group = filter_index ? *filter_index : -1;
    panel.types = LParseFileTypeFilter(filter, default_extension, group);
    panel.type = group;
    std::vector<std::string> chosen = Run(panel, parent);
    if (chosen.empty())
        return false;
    // Has to be read before the move below empties the list. Files from several folders still give
    // only the folder of the first; a caller that passes the same string next time asks to start
    // there.
    folder = LGetFolderFromPath(chosen.front());
    paths = std::move(chosen);
    if (filter_index)
        *filter_index = panel.type;
    return true;
}

std::string WithPoint(std::string_view extension)
{
    // Both "wav" and ".wav" become ".wav". An empty extension stays empty, which JudgeExtension
    // takes as nothing to check.
    return extension.empty() || extension.starts_with('.') ? std::string(extension) : "." + std::string(extension);
}

enum class Verdict { Accept, Repeat, Cancel };

Verdict Ask(View* parent, const std::string& text, std::string_view caption, const std::string& accept)
{
    const int answer = LAskThreeButtons(parent, text, caption, "Repeat Selection", "Cancel", accept);
    // The third button alone accepts. Any answer besides 1 and 3 counts as a cancel, so nothing is
    // accepted by accident.
    return answer == 1 ? Verdict::Repeat : answer == 3 ? Verdict::Accept : Verdict::Cancel;
}

// The person may have meant another extension than was typed.
Verdict JudgeExtension(
    View* parent, const std::string& path, const std::string& expected, const std::vector<platform::FileType>& types)
{
    const std::string extension = LGetFileExtension(path);
    if (expected.empty())
        return Verdict::Accept;
    if (extension.empty())
        return Ask(parent,
            "You provided a file without an extension. Would you like to repeat the selection so you could add one?",
            "Selection Has No File Extension", "Proceed Without An Extension");
    size_t pattern_count = 0;
    for (const platform::FileType& type : types)
        pattern_count += type.patterns.size();
    // With several patterns on offer another extension is a legitimate choice and isn't
    // questioned. Say ".wav" is expected: with a single pattern "song.WAV" passes, as case is
    // ignored, and "song.mp3" is asked about; with patterns for both, "song.mp3" passes too. A
    // missing extension was asked about above, whatever the number of patterns.
    if (pattern_count > 1 || LCompareNoCase(extension, expected) == 0)
        return Verdict::Accept;
    return Ask(parent,
        LFormat("You provided a file with \"%s\" extension while the default is \"%s\". Would you like to repeat the "
                "selection?",
            extension, expected),
        "Selection Has Different File Extension", LFormat("Use %s", extension));
}

} // namespace

bool LBrowseForFolder(
    View* parent, std::string& path, std::string_view title, std::string_view prompt, const std::string& folder)
{
    FilePanel panel = MakePanel(FilePanel::Kind::OpenFolder, title, prompt.empty() ? "Choose" : prompt, {});
    // In order: the caller's folder, the path chosen before, then the documents.
    panel.folder = FindStart({folder, path, LGetDocumentsFolder()});
    const std::vector<std::string> chosen = Run(panel, parent);
    if (!chosen.empty())
        path = chosen.front();
    return !chosen.empty();
}

bool LBrowseForFile(View* parent, std::string& path, std::string_view title, std::string& folder,
    std::string_view filter, std::string_view default_extension, std::string_view prompt, int32_t* filter_index)
{
    std::vector<std::string> paths;
    if (!BrowseForFiles(
            FilePanel::Kind::OpenFile, parent, paths, title, folder, filter, default_extension, prompt, filter_index))
        return false;
    path = paths.front();
    return true;
}

bool LBrowseForFiles(View* parent, LStringListTemplate<char>& paths, std::string_view title, std::string& folder,
    std::string_view filter, std::string_view default_extension, std::string_view prompt, int32_t* filter_index)
{
    return BrowseForFiles(
        FilePanel::Kind::OpenFiles, parent, paths, title, folder, filter, default_extension, prompt, filter_index);
}

bool LBrowseForFilesOrFolders(View* parent, LStringListTemplate<char>& paths, std::string_view title,
    std::string& folder, std::string_view filter, std::string_view default_extension, std::string_view prompt)
{
    return BrowseForFiles(
        FilePanel::Kind::OpenFilesOrFolders, parent, paths, title, folder, filter, default_extension, prompt, nullptr);
}

bool LBrowseForSaveFile(View* parent, std::string& path, std::string_view title, std::string& folder,
    std::string_view filter, std::string_view default_extension, int32_t* filter_index)
{
    const std::string extension = WithPoint(default_extension);
    const std::string title_of_file = LGetFileTitle(path);
    int32_t group = filter_index ? *filter_index : -1;
    FilePanel panel = MakePanel(FilePanel::Kind::Save, title, {}, folder);
    panel.types = LParseFileTypeFilter(filter, default_extension, group);
    panel.type = group;
    // Each project and image gets a name of its own: in the panels of some desktops Return replaces the one before.
    panel.name = LGetFileNameFromPath(
        LMakeUniquePath(panel.folder, title_of_file.empty() ? "Untitled" : title_of_file, extension));
    // The same panel object runs in each round, so a repeated selection starts with the file type
    // picked in the last one.
    for (Verdict verdict = Verdict::Repeat; verdict == Verdict::Repeat;) {
        const std::vector<std::string> chosen = Run(panel, parent);
        // Stands before the test for a cancel: unlike in BrowseForFiles, the picked type goes back
        // even when nothing is saved.
        if (filter_index)
            *filter_index = panel.type;
        if (chosen.empty())
            return false;
        // One round asks at most one question. When the panel leaves replacing open, that is asked
        // in place of the one about the extension, and "Replace" then accepts the name without
        // judging its extension.
        verdict = panel.mayReplace ? JudgeExtension(parent, chosen.front(), extension, panel.types)
                                   : Ask(parent,
                                         LFormat("%s already exists. Would you like to repeat the selection, or to "
                                                 "replace it?",
                                             LGetFileNameFromPath(chosen.front())),
                                         title, "Replace");
        if (verdict == Verdict::Accept) {
            path = chosen.front();
            folder = LGetFolderFromPath(path);
            return true;
        }
    }
    // Reached when the person cancels at a question instead of in the panel; path and folder are
    // still untouched.
    return false;
}
