#include "compilation/found_files.h"

#include "compilation/project_entry.h"
#include "foundation/files/file_kind.h"
#include "foundation/files/paths.h"
#include "foundation/system/unattended.h"
#include "foundation/texts/format.h"
#include "foundation/texts/text_utilities.h"
#include "foundation/threads/run_or_leave.h"
#include "foundation/xml/listed_file.h"
#include "platform/base/files.h"

#include <optional>

FoundFiles::FoundFiles(const LXmlNode& project)
{
    ForEachFile(project, [this](const LXmlNode& entry, const std::string&) {
        ids.insert(ReadListed(entry).value_or(LListedFile()).id);
    });
}

// Photos may have got new numbers, and songs, too. Then the path is that of another one. Backups and recordings put
// the older one aside each night.
bool FoundFiles::IsStranger(
    const LXmlNode& entry, const std::string& path, uint64_t size, const LListedFile& listed) const
{
    if (taken.contains(&entry))
        return true;
    const std::optional<LListedFile> saved = ReadListed(entry);
    const bool has_same_size = size == uint64_t(LStringToInt64(entry.GetAttribute("size")));
    const bool is_known = saved && saved->id != 0 && listed.id != 0; // older projects don't tell it
    const bool is_same = !is_known || listed.id == saved->id;
    if (saved && saved->is_gone && !is_same)
        return true;
    if (!LNameRecurs(path) || is_same || (has_same_size && saved->HasTime(listed.changed, true)))
        return false;
    const FileState file(path);
    if (file.made >= saved->since || ids.contains(file.id))
        return false; // a new version, or one of a list whose names count
    return !file.FindRenamed(*saved).empty() || LFindNameOfId(LGetFolderFromPath(path), saved->id).empty();
}

bool FoundFiles::FindStranger(const LXmlNode& entry, const std::string& path, uint64_t size, const LListedFile& listed)
{
    if (!IsStranger(entry, path, size, listed))
        return false;
    unusable.push_back(path + ": another file has this name now.");
    return true;
}

void FoundFiles::NoteFound(const LXmlNode& entry, const std::string& path, uint64_t size, const LListedFile& listed)
{
    found++;
    const std::optional<LListedFile> saved = ReadListed(entry);
    if (!saved)
        return;
    FolderOfProject& folder = folders[LGetFolderFromPath(path)];
    const bool has_same_size = size == uint64_t(LStringToInt64(entry.GetAttribute("size")));
    const bool is_same = has_same_size && saved->HasTime(listed.changed, true);
    (is_same ? folder.same : has_same_size ? folder.as_large : folder.others)++;
    if (!is_same)
        changed.push_back(path);
    if (!is_same && (LMayBeScan(path) || LGetFileKind(path) == LFileKind::Song))
        folder.photo = path;
    folder.has_older |= !is_same && listed.changed < saved->since;
    folder.sizes.insert(size);
    folder.file = *saved;
}

// Where a folder was renamed, there is soon the next "New Folder", and the next memory card of a camera has the path of
// the last one, or is copied into the same folder. Files that were edited lie in the same folder as before.
static bool MayBeAnotherFolder(const std::string& path, const FolderOfProject& folder)
{
    if (!folder.IsMostlyOthers())
        return false;
    if (folder.has_older || (!folder.photo.empty() && platform::birthTime(folder.photo) > folder.file.since))
        return true;
    const LFolderMark now = LFindFolderMark(path);
    // Many sticks and shares don't tell it. Who has one letter there, and edits it each week, isn't asked each week.
    const bool is_known = now.made != 0 && folder.file.folder.made != 0;
    return !folder.file.folder.MayBe(now) || (!is_known && folder.CountOthers() > 1);
}

void TellHowManyWereFound(LPerson& person, const std::string& project, DiskType disk_type, const FoundFiles& files)
{
    std::string for_script = LFormat("%s: %d of %d files could be opened.", project, files.found, files.all);
    for (const std::string& path : files.missing)
        for_script += LFormat("\n%s: missing", path);
    std::vector<std::string> lines = files.missing;
    for (const std::string& line : files.unusable) {
        lines.push_back(line);
        for_script += "\n" + line;
    }
    const std::string missing = LFormat(
        "\n\nThese are missing:\n%s\n\nIf they lie on a memory stick or a share, connect it and open the project "
        "again. If they were moved or changed, add them again. The project file stays as it is. What you save now gets "
        "a new name.",
        Shorten(lines));
    if (files.found == 0)
        person.Ask({.text = "Project opened, but none of the referenced files were found on this computer." + missing,
            .caption = "Project Files Not Found",
            .for_script = for_script,
            .kind = LQuestion::Kind::Error});
    else
        person.Ask({.text = LFormat("%s project opened, found %d of %d files.%s", GetDiskTypeName(disk_type),
                        files.found, files.all, missing),
            .caption = "Project Files Found",
            .for_script = for_script});
}

void TellChange(LPerson& person, const char* text, const std::vector<std::string>& paths)
{
    if (paths.empty())
        return;
    constexpr const char* kCaption = "Project Files Changed";
    const std::string told = LFormat(text, Shorten(paths));
    if (person.IsThere())
        person.Ask({.text = told, .caption = kCaption, .kind = LQuestion::Kind::Warning});
    else
        LTellUnattended(kCaption, told); // which a script may mean: its disc is no failure
}

void TellOtherFolders(LPerson& person, const FoundFiles& files)
{
    const auto find = [folders = files.folders](LTaskProgress&) {
        std::vector<std::string> others;
        for (const auto& [path, folder] : folders)
            if (MayBeAnotherFolder(path, folder))
                others.push_back(path);
        return others;
    };
    const std::vector<std::string> others =
        LFindOrLeave(person, "Looking for the project's files", find).value_or(std::vector<std::string>());
    TellChange(person,
        "Since the project was saved, most of its files in these folders have changed:\n%s\n\nIf you have edited them, "
        "all is well. If a folder was renamed or another memory card is there now, they are other files: remove them "
        "from the list and add the right ones.",
        others);
}
