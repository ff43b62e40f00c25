#include "compilation/late_files.h"

#include "compilation/disc_types.h"
#include "compilation/file_to_add.h"
#include "compilation/renamed_files.h"
#include "discrec/filesystems/item_names.h"
#include "foundation/files/file_kind.h"
#include "foundation/files/folder_iterator.h"
#include "foundation/files/paths.h"
#include "foundation/system/unattended.h"
#include "foundation/texts/encodings.h"
#include "foundation/texts/text_utilities.h"
#include "foundation/threads/run_or_leave.h"

#include <algorithm>
#include <filesystem>
#include <map>
#include <set>
#include <string_view>
#include <vector>

namespace {

// Or for programs: locks and copies beside the files that they have open, and what Windows keeps for itself.
bool IsHidden(std::string_view name)
{
    constexpr std::string_view kOfWindows[] = {"System Volume Information", "$RECYCLE.BIN", "Thumbs.db", "desktop.ini"};
    return name.starts_with(".") || name.starts_with("~") || name.ends_with("~") ||
           std::ranges::any_of(kOfWindows, [name](std::string_view own) { return LCompareNoCase(name, own) == 0; });
}

// Where players look for films. Those tell themselves what they lack.
bool IsOfFilms(const LFileSystemNode& folder)
{
    const bool is_at_top = !folder.Parent()->Parent();
    return is_at_top && (LCompareNoCase(folder.Name(), "VIDEO_TS") == 0 || LCompareNoCase(folder.Name(), "BDMV") == 0);
}

// Hidden folders hold letters and the history of a work, too. Nobody misses what is in these.
bool IsOfNoWorth(const std::string& name)
{
    constexpr std::string_view kNames[] = {".cache", ".thumbnails", "System Volume Information", "$RECYCLE.BIN"};
    return name.starts_with(".Trash") || std::ranges::find(kNames, name) != std::end(kNames);
}

void Collect(const LFileSystemNode& folder, std::set<std::string>& folders, std::set<std::string>& listed)
{
    for (const auto& child : folder.GetChildren()) {
        listed.insert(child->SourcePath());
        if (!child->IsFolder() || IsOfNoWorth(child->Name()) || IsOfFilms(*child))
            continue;
        if (child->SourcePath().starts_with("/")) // else it is one of the disc's own, or an older project's
            folders.insert(child->SourcePath());
        Collect(*child, folders, listed);
    }
}

// Memory sticks and Windows shares find "IMG.JPG" as "img.jpg", too. Whoever renames it like that still has it on the
// list.
void LeaveOutWhatIsListedInOtherLetters(std::set<std::string>& found, const std::set<std::string>& listed)
{
    if (found.empty())
        return;
    std::map<std::u16string, std::string> in_small_letters;
    for (const std::string& path : listed)
        in_small_letters.emplace(InSmallLetters(LUTF8ToUTF16(path)), path);
    std::erase_if(found, [&](const std::string& path) {
        const auto same = in_small_letters.find(InSmallLetters(LUTF8ToUTF16(path)));
        std::error_code failed;
        return same != in_small_letters.end() && std::filesystem::equivalent(same->second, path, failed);
    });
}

// False for a folder that is new and empty, or was made for the disc's image or project.
bool HoldsMore(const std::string& path, const std::set<std::string>& listed)
{
    std::error_code failed, gone;
    if (!std::filesystem::is_directory(path, gone))
        return true;
    for (std::filesystem::recursive_directory_iterator entry(path, failed), end; !failed && entry != end;
         entry.increment(failed)) {
        const std::string inner = entry->path();
        const bool is_folder = entry->is_directory(gone) && !entry->is_symlink(gone);
        if (!is_folder && !listed.contains(inner) && !IsHidden(LGetFileNameFromPath(inner)))
            return true;
    }
    return bool(failed);
}

// Those that were there before a script has listed its folders, and are missing all the same: mail that was sorted
// meanwhile, from a folder that it hadn't read yet into one that it had.
std::vector<std::string> FindMovedFiles(Compilation& compilation, const std::vector<std::string>& late)
{
    const std::vector<LFileSystemNode*> listed = FilesBelow(*compilation->files.GetRoot());
    if (!compilation.ProjectPath().empty() || listed.empty())
        return {};
    const auto since = [](const LFileSystemNode* file) { return file->Listed().since; };
    const time_t begun = since(*std::ranges::min_element(listed, {}, since));
    std::vector<std::string> moved;
    for (const std::string& path : late)
        if (const FileState file(path); file.made != 0 && file.made < begun && file.touched >= begun)
            moved.push_back(path + ": it was moved while its folder was read.");
    return moved;
}

} // namespace

bool AcceptsFoldersAsListed(LPerson& person, Compilation& compilation)
{
    std::set<std::string> folders, on_list;
    Collect(*compilation->files.GetRoot(), folders, on_list);
    std::set<std::string> unplayed;
    if (compilation->Family() == DiscFamily::Data)
        unplayed = compilation.Unplayed();
    const auto late = LFindOrLeave(person, "Looking at the folders",
        [=, told = compilation.ToldMissing(), not_missed = compilation.NotMissed()](LTaskProgress& progress) {
            std::set<std::string> listed = on_list;
            for (const auto& [path, changed] : not_missed)
                if (!LMayBeScan(path) ||
                    LListedFile{.changed = changed}.HasTime(ExamineFile(path, false).listed.changed, true))
                    listed.insert(path); // else the next card has a photo of that name
            std::set<std::string> found;
            const auto is_told = [&](const std::string& path) {
                const auto known = told.find(path);
                return known != told.end() && ExamineFile(path, false).touched == known->second;
            };
            const auto look_at = [&](const std::string& path) {
                if (!IsHidden(LGetFileNameFromPath(path)) && !listed.contains(path) && ComesWithItsFolder(path) &&
                    HoldsMore(path, listed) && !is_told(path))
                    found.insert(path);
            };
            std::ranges::for_each(unplayed, look_at);
            // Their times wouldn't tell: memory cards, phones and programs that copy leave them as they were.
            for (const std::string& folder : folders) {
                LFolderIterator file;
                for (bool more = file.Open(folder); more && !progress.IsCancelled(); more = file.Next())
                    look_at(file.Path());
            }
            LeaveOutWhatIsListedInOtherLetters(found, listed);
            std::vector<FileToAdd> files;
            for (const std::string& path : found)
                files.push_back(ExamineFile(path, false));
            return files;
        });
    if (!late)
        return false;
    if (late->empty())
        return true;
    std::vector<std::string> names;
    for (const FileToAdd& file : *late)
        names.push_back(file.path);
    if (!person.IsThere()) { // a project lists what it lists: its disc is no failure
        person.TellLeftOut({}, FindMovedFiles(compilation, names));
        LTellUnattended("These files lie in the folders of the disc, but aren't on its list:", Shorten(names));
        return true;
    }
    constexpr int kBurn = 0, kCancel = 1;
    if (person.Ask(
            {.text = LFormat("You have added these files or their folders, but they aren't on the list:\n\n%s"
                             "\n\nDo you want to burn the disc without them? Otherwise add them. If their folder "
                             "is on the list, drop them on its name there, or select it and use \"Add File(s)\".",
                 Shorten(names)),
                .caption = "Files Are Missing",
                .buttons = {"Burn", "Cancel"},
                .by_return = kCancel,
                .kind = LQuestion::Kind::Warning}) != kBurn)
        return false;
    for (const FileToAdd& file : *late)
        compilation.NoteToldMissing(file.path, file.touched);
    return true;
}

std::vector<std::string> TakeFilesAsTheyAre(LPerson& person, Compilation& compilation)
{
    if (!FollowRenamedFiles(person, compilation))
        return {};
    const std::vector<LFileSystemNode*> listed = FilesBelow(*compilation->files.GetRoot());
    std::vector<std::string> paths;
    for (const LFileSystemNode* file : listed)
        paths.push_back(file->SourcePath());
    const std::vector<FileToAdd> files = ExamineFiles(person, paths);
    std::vector<std::string> grown;
    for (size_t i = 0; i < files.size(); i++) {
        LFileSystemNode& file = *listed[i];
        const FileToAdd& now = files[i];
        const bool is_same = now.size == file.Size() && file.Listed().HasTime(now.listed.changed, true);
        const bool is_emptied = now.size == 0 && LHasAlwaysContent(now.path); // the burn tells
        if (!now.has_content || file.Listed().is_gone || is_same || is_emptied ||
            IsNeverEditedSince(now, file.Listed()))
            continue;
        if (now.size > file.Size())
            grown.push_back(now.path);
        compilation.NoteChangedFile(now.path);
        file.SetSize(now.size);
        file.SetListed(now.listed);
    }
    return grown;
}
