/*
 * Keeps the menu template of the compilation in a folder that this process has locked for itself,
 * together with copies of the pictures and fonts it names. Saving builds a whole new folder beside
 * the current one and then swaps the two by renaming, so a cancelled or failed copy leaves the
 * current one alone. Files named by an absolute path lie below "copies" at that same path, and
 * both saving and looking up rely on this one rule. Reading, following renamed folders and finding
 * missing backgrounds all start from the template.xml saved last.
 */
#include "authoring/current_template.h"

#include "foundation/files/file.h"
#include "foundation/files/file_locks.h"
#include "foundation/files/file_state.h"
#include "foundation/files/folders.h"
#include "foundation/files/paths.h"
#include "foundation/files/standard_folders.h"
#include "foundation/texts/format.h"
#include "foundation/texts/text_utilities.h"
#include "foundation/xml/listed_file.h"

#include <algorithm>
#include <filesystem>
#include <random>
#include <system_error>

namespace {

constexpr const char* kFileName = "template.xml";
constexpr const char *kNext = ".new", *kPrevious = ".old"; // beside the folder, while another menu takes its place

// Below the folder, at the whole path that the file has elsewhere: two may have one name.
std::string PathOfCopy(const std::string& folder, const std::string& file)
{
    // "/photos/a.jpg" becomes "copies/photos/a.jpg" in the folder. Names are made absolute from
    // "/" and normalized before they are appended, so a ".." can't climb above "copies".
    return LMakePath(folder, "copies") +
           std::filesystem::path(LMakeAbsolutePath("/", file)).lexically_normal().string();
}

std::vector<std::string> FindNamedFiles(const LXmlNode& menu_template)
{
    std::vector<std::string> files;
    // The list grows while it is walked, so the loop goes by index: an iterator would not survive
    // push_back. This reaches nodes at any depth without recursion.
    std::vector<const LXmlNode*> nodes = {&menu_template};
    for (size_t i = 0; i < nodes.size(); i++) {
        if (nodes[i]->Name() == "icon")
            files.push_back(TrimSpaces(nodes[i]->GetText()));
        for (const char* attribute : {"file", "fontfile"})
            files.push_back(nodes[i]->GetAttribute(attribute));
        for (const LXmlNode* child = nodes[i]->FirstChild(); child; child = child->NextSibling())
            nodes.push_back(child);
    }
    // A name that occurs twice stays twice; CopyNamedFile skips the second, as its target exists
    // by then.
    std::erase(files, "");
    return files;
}

// A picture of the person's own may be gone from its place. When the menu so far has it, too, there is a copy.
std::string FindSource(const std::string& file, const std::string& folder, const std::vector<std::string>& known_files)
{
    const std::string path = LFindTemplateFile(folder, file);
    // Only an absolute path that the saved template names, too, may be taken from the current
    // folder. A relative name belongs to the template it came with, and the same name there could
    // be another picture.
    const bool is_known = file.starts_with('/') && std::ranges::find(known_files, file) != known_files.end();
    return is_known && !LFileExists(path) ? LFindTemplateFile(LGetCurrentTemplateFolder(), file) : path;
}

// By that a project knows them again: photos may get other numbers.
void NoteHowPhotosAre(LXmlNode& menu_template, const std::vector<std::string>& photos)
{
    for (LXmlChildIterator menu(menu_template, "menu"); menu; ++menu) {
        LXmlNode* const background = menu->FindChild("background");
        const std::string path = background ? background->GetAttribute("file") : "";
        // Photos that come from a copy keep the notes they have: what lies at their path now may
        // be another picture. A menu without a background file drops out here, too, since the
        // paths in the list begin with "/".
        if (std::ranges::find(photos, path) == photos.end())
            continue;
        const FileState photo(path);
        WriteListed(*background, photo.status.st_size,
            {.changed = photo.status.st_mtime, .folder = photo.folder, .id = photo.id});
    }
}

// Whoever uses this computer, too, doesn't see what a project names.
bool CopyPrivately(LTaskProgress& progress, LFile& from, const std::string& target, uintmax_t size)
{
    constexpr size_t kAtOnce = 1 << 20;
    LFile to;
    if (!to.Open(target, O_WRONLY | O_CREAT | O_TRUNC, 0600))
        return false;
    std::vector<char> part(kAtOnce);
    // Copies as many bytes as were measured before, in parts of up to 1 MiB, and looks for a
    // cancel between parts. A file that has shrunk meanwhile ends in a read of 0 and fails; what
    // was added to one that has grown is left out.
    for (uintmax_t left = size; left > 0 && !progress.IsCancelled();) {
        const size_t count = from.Read(part.data(), std::min<uintmax_t>(left, part.size()));
        if (count == 0 || !to.Write(part.data(), count))
            return false;
        left -= count;
    }
    return to.Close() && !progress.IsCancelled();
}

// Projects come from anywhere: nothing is written outside the folder, and only files are copied, as long as there is
// room for them. Those of the kernel have no size, or one that no picture has, and no end. False when there is no room.
bool CopyNamedFile(
    LTaskProgress& progress, const std::string& file, const std::string& path, const std::string& to, uintmax_t& room)
{
    std::error_code error;
    const std::string source = std::filesystem::canonical(path, error);
    std::string target = std::filesystem::path(LMakeAbsolutePath(to, file)).lexically_normal();
    // "buttons/ok.png" stays below the folder under its own name. "/photos/a.jpg" or "../a.png"
    // would end up outside and go to "copies" instead. The slash matters: without it, a neighbour
    // whose name merely begins like the folder's would pass.
    if (!target.starts_with(to + "/"))
        target = PathOfCopy(to, file);
    // True means that nothing speaks against going on, not that there is a copy. Sources that are
    // gone, special, empty or can't be opened are passed over in the same way.
    if (error || !std::filesystem::is_regular_file(source, error) || std::filesystem::exists(target, error))
        return true; // labels often share a font
    const uintmax_t size = std::filesystem::file_size(source, error);
    LFile from;
    if (error || size == 0 || !from.Open(source))
        return true;
    if (size > room)
        return false;
    // The caller's room shrinks with each file: of 1024 MiB, a file of 700 leaves 324, and a next
    // one of 400 is refused.
    room -= size;
    LCreateFolder(LGetFolderFromPath(target));
    const bool is_copied = CopyPrivately(progress, from, target, size);
    // A part of a file must not stay: LFindTemplateFile would prefer it to the original.
    if (!is_copied)
        std::filesystem::remove(target, error);
    return is_copied;
}

// The first one that no other window or script uses: it may run on another computer with the same home, too. What a
// killed one has left there goes.
std::string TakeFolder()
{
    static LTempFileLock lock; // until the program ends
    const std::string folder = LMakePath(LGetUserTemplatesFolder(), ".current");
    LCreateFolder(LGetUserTemplatesFolder());
    for (int i = 1;; i++) {
        const std::string free = i == 1 ? folder : LFormat("%s%d", folder, i);
        // The lock is on a file beside the folder, not in it, because saving renames and deletes
        // the folder itself. The names tried are ".current", ".current2", ".current3" and so on.
        if (!lock.Acquire(free + ".folder"))
            continue;
        // The lock is held already, so a second one on the same file has to fail. If it doesn't,
        // locks mean nothing here, and a random number is used rather than a folder that another
        // process may be working in.
        if (LTempFileLock().Acquire(free + ".folder")) // a share without locks: whose folder it is, nobody knows
            return LFormat("%s%d", folder, std::random_device()());
        // Only after the lock is held, as these may be the folders of a running program until
        // then.
        for (const char* const part : {"", kNext, kPrevious})
            LDeleteFolder(free + part);
        return free;
    }
}

} // namespace

std::string LGetUserTemplatesFolder()
{
    return LGetSharedDataPath("templates");
}

std::string LGetShippedTemplatesFolder()
{
    return LGetResourcePath("templates");
}

std::string LGetCurrentTemplateFolder()
{
    // The first call locks and empties the folder, later ones get the same path. A static local is
    // set up once even when several threads come here together.
    static const std::string folder = TakeFolder();
    return folder;
}

std::string LFindTemplateFile(const std::string& folder, const std::string& file)
{
    // Without a copy, a relative name gives a path in the folder and an absolute one gives itself.
    // Neither has to exist, so callers check.
    const std::string copy = PathOfCopy(folder, file);
    return LFileExists(copy) ? copy : LMakeAbsolutePath(folder, file);
}

bool LReadCurrentTemplate(LXmlNode& document)
{
    LNullTaskProgress progress;
    std::string error;
    // A document without a "template" element counts as unreadable. Callers rely on this when they
    // use the result of FindChild without a check.
    return document.LoadFile(progress, LMakePath(LGetCurrentTemplateFolder(), kFileName), error) == LTaskResult::Done &&
           document.FindChild("template");
}

std::vector<std::string> LFindFilesOfCurrentTemplate()
{
    LXmlNode menu_template;
    std::vector<std::string> files;
    if (LReadCurrentTemplate(menu_template))
        files = FindNamedFiles(menu_template);
    // Relative names belong to the template, absolute ones to the person.
    std::erase_if(files, [](const std::string& file) { return !file.starts_with('/'); });
    return files;
}

void LFollowFilesOfCurrentTemplate(const std::string& old_path, const std::string& path)
{
    const std::string current = LGetCurrentTemplateFolder();
    LXmlNode document;
    std::string text;
    if (!LReadCurrentTemplate(document))
        return;
    LXmlNode& menu_template = *document.FindChild("template");
    std::vector<LXmlNode*> nodes = {&menu_template};
    for (size_t i = 0; i < nodes.size(); i++) {
        for (const char* attribute : {"file", "fontfile"})
            if (nodes[i]->HasAttribute(attribute))
                nodes[i]->SetAttribute(attribute, LReplaceFolder(nodes[i]->GetAttribute(attribute), old_path, path));
        for (LXmlNode* child = nodes[i]->FirstChild(); child; child = child->NextSibling())
            nodes.push_back(child);
    }
    // The template is written first. If that fails, the copies keep their old places, which the
    // old template still names.
    if (!menu_template.Write(text) || !LReplaceFile(LMakePath(current, kFileName), text))
        return;
    const std::string copies = PathOfCopy(current, path);
    // A rename needs the parent folder of its target. When "/photos/a" becomes "/photos/b",
    // "copies/photos/a" moves to "copies/photos/b"; an error is ignored because there may be no
    // copies from that folder.
    LCreateFolder(LGetFolderFromPath(copies));
    std::error_code has_none;
    std::filesystem::rename(PathOfCopy(current, old_path), copies, has_none);
}

LTaskResult LSaveCurrentTemplate(
    LTaskProgress& progress, const LXmlNode& menu_template, const std::string& folder, const std::string& new_picture)
{
    const std::string current = LGetCurrentTemplateFolder();
    const std::string next = current + kNext;
    const std::string previous = current + kPrevious;
    // A save that was broken off may have left files here, and CopyNamedFile would take them for
    // finished copies.
    LDeleteFolder(next);
    LCreateFolder(next);
    LXmlNode previous_template;
    std::vector<std::string> known_files;
    if (LReadCurrentTemplate(previous_template))
        known_files = FindNamedFiles(previous_template);
    uintmax_t room = 1 << 30; // for all of them
    bool is_written = true;
    std::vector<std::string> photos; // of the person's own, that aren't copies yet
    for (const std::string& file : FindNamedFiles(menu_template)) {
        // The picture just chosen is read from its own path, even if an older copy of that path
        // exists.
        const std::string source = file == new_picture ? file : FindSource(file, folder, known_files);
        if (file.starts_with('/') && source == file)
            photos.push_back(file);
        // A file that can't be copied, perhaps for lack of room, doesn't stop the save while it
        // can be read at its absolute path. One with a relative name does, because the new folder
        // would lack it.
        const bool is_read_in_its_place = file.starts_with('/') && LFileExists(file);
        is_written &= CopyNamedFile(progress, file, source, next, room) || is_read_in_its_place;
    }
    std::string text;
    LXmlNode noted = menu_template;
    NoteHowPhotosAre(noted, photos);
    is_written = is_written && noted.Write(text) && LReplaceFile(LMakePath(next, kFileName), text);
    // A cancel also makes copying return false, so it is asked for first and not reported as a
    // failure.
    if (progress.IsCancelled() || !is_written) {
        LDeleteFolder(next);
        return progress.IsCancelled() ? LTaskResult::Cancelled : LTaskResult::Failed;
    }
    LDeleteFolder(previous);
    std::error_code error;
    // A folder with files in it can't be replaced by a rename, so the current one moves away
    // first. Each rename sets the error anew, and only the second one decides the result.
    std::filesystem::rename(current, previous, error); // there may be none
    std::filesystem::rename(next, current, error);
    LDeleteFolder(previous);
    return error ? LTaskResult::Failed : LTaskResult::Done;
}

std::string LFindBaseFolder(const LXmlNode& menu_template)
{
    const LXmlNode* const base = menu_template.FindChild("BaseFolder");
    const std::string path = base ? TrimSpaces(base->GetText()) : "";
    const std::string name = LGetFileNameFromPath(path);
    // The recorded path comes first, then a folder of the same name among the person's templates,
    // then among the shipped ones. Without a name nothing matches, or else the folder of all
    // templates could be taken for one.
    for (const std::string& folder :
        {path, LMakePath(LGetUserTemplatesFolder(), name), LMakePath(LGetShippedTemplatesFolder(), name)})
        if (!name.empty() && LIsFolder(folder))
            return folder;
    return "";
}

std::vector<std::string> LFindMissingBackgrounds()
{
    LXmlNode document;
    std::vector<std::string> missing;
    if (!LReadCurrentTemplate(document))
        return missing;
    for (LXmlChildIterator menu(*document.FindChild("template"), "menu"); menu; ++menu) {
        const LXmlNode* const background = menu->FindChild("background");
        const std::string file = background ? background->GetAttribute("file") : "";
        // Each file is listed once, though several menus may share it. An empty list can also mean
        // that no template could be read.
        if (!file.empty() && !LFileExists(LFindTemplateFile(LGetCurrentTemplateFolder(), file)) &&
            std::ranges::find(missing, file) == missing.end())
            missing.push_back(file);
    }
    return missing;
}
