#include "foundation/files/file_state.h"

#include "foundation/files/folder_iterator.h"
#include "foundation/files/folders.h"
#include "platform/base/files.h"
#include "platform/base/volumes.h"

#include <map>

LFolderMark LFindFolderMark(const std::string& folder)
{
    struct statx status = {};
    statx(AT_FDCWD, folder.c_str(), 0, STATX_BTIME, &status);
    // Memory sticks with exFAT are "made" each time they are plugged in, and the folders of some Windows shares with
    // each file that is saved there.
    const bool is_known = !(status.stx_attributes & STATX_ATTR_MOUNT_ROOT) && !platform::isWindowsShare(folder);
    const bool is_on_disk = status.stx_dev_major != 0; // no share, which would take its time
    return {.made = is_known ? status.stx_btime.tv_sec : 0,
        .stick = is_on_disk ? platform::numberOfStick(folder) : 0,
        .keeps_ids = platform::keepsFileNumbers(folder)};
}

uint64_t LFindFileId(const std::string& path, const LFolderMark& folder)
{
    struct statx file = {};
    constexpr unsigned kFacts = STATX_INO | STATX_BTIME | STATX_NLINK;
    if (!folder.keeps_ids || statx(AT_FDCWD, path.c_str(), 0, kFacts, &file) != 0 || file.stx_btime.tv_sec == 0)
        return 0;
    if (file.stx_nlink > 1) // once it is edited under one of its names, it would seem to be called as the other
        return 0;
    // The number alone goes to the next new file once this one is deleted.
    constexpr uint64_t kSpread = 0x9E3779B97F4A7C15;
    return (file.stx_ino * kSpread) ^ (uint64_t(file.stx_btime.tv_sec) * 1'000'000'000 + file.stx_btime.tv_nsec);
}

std::map<uint64_t, std::string> LFindNamesById(const std::string& folder)
{
    const LFolderMark mark = LFindFolderMark(folder);
    std::map<uint64_t, std::string> names;
    LFolderIterator file;
    for (bool more = file.Open(folder); more; more = file.Next())
        names[LFindFileId(file.Path(), mark)] = file.Name();
    return names;
}

std::string LFindNameOfId(const std::string& folder, uint64_t id)
{
    // Whoever renumbers thousands of photos asks for each, perhaps for those of two cameras in turn.
    struct Names {
        timespec changed = {};
        bool is_settled = false; // else the next change may have the same time: disks tell it by the kernel's ticks
        std::map<uint64_t, std::string> by_id;
    };
    constexpr size_t kMostFolders = 100;
    static thread_local std::map<std::string, Names> folders;
    struct stat status = {};
    stat(folder.c_str(), &status);
    const timespec changed = status.st_mtim;
    if (folders.size() > kMostFolders)
        folders.clear();
    Names& names = folders[folder];
    if (!names.is_settled || names.changed.tv_sec != changed.tv_sec || names.changed.tv_nsec != changed.tv_nsec)
        names = {changed, std::abs(LReadClock() - changed.tv_sec) > 1, LFindNamesById(folder)};
    const auto name = names.by_id.find(id);
    return name == names.by_id.end() ? std::string() : name->second;
}

static std::string WithoutNumbers(std::string_view name)
{
    std::string kept;
    for (const char letter : name)
        if (!isdigit(uint8_t(letter)))
            kept += letter;
        else if (!kept.ends_with('0'))
            kept += '0';
    return kept;
}

bool LHasOtherNumber(std::string_view name, std::string_view now)
{
    return name != now && WithoutNumbers(name) == WithoutNumbers(now);
}

// Empty when it is none.
static std::string NameBeforeBackup(std::string_view backup, std::string_view extension)
{
    for (const std::string_view ending : {"~", "_original", ".bak", ".old", ".orig"})
        if (backup.ends_with(ending)) {
            const std::string name(backup.substr(0, backup.size() - ending.size()));
            return name.ends_with(extension) ? name : name + std::string(extension);
        }
    return {};
}

// As "house.blend1", "taxes.gnucash.20270102.gnucash", ".sonata.mscz," or "part.20270102-081107.FCBak".
static bool IsOwnWayToKeep(std::string_view backup, std::string_view name)
{
    const std::string extension = LGetFileExtension(name);
    if (backup.ends_with(".FCBak"))
        return backup.starts_with(name.substr(0, name.size() - extension.size() + 1));
    const std::string_view shown = backup.substr(backup.starts_with('.') ? 1 : 0);
    const bool has_extension = extension.size() > 1 && isalpha(uint8_t(extension[1])); // and no number
    if (!has_extension || !shown.starts_with(name) || shown == name)
        return false;
    const std::string_view more = shown.substr(name.size());
    const bool is_old_log = more[0] == '.' && more.find_first_not_of("0123456789", 1) == more.npos; // "log.txt.1"
    return !isalpha(uint8_t(more[0])) && !is_old_log;
}

std::string LFindNewVersion(const std::string& folder, const std::string& name, const std::string& listed)
{
    if (name != listed && IsOwnWayToKeep(name, listed) && LFileExists(LMakePath(folder, listed)))
        return listed;
    const std::string edited = NameBeforeBackup(name, LGetFileExtension(listed));
    if (edited.empty())
        return name;
    return LFileExists(LMakePath(folder, edited)) ? edited : std::string();
}

bool LIsBackup(const std::string& path)
{
    if (LGetFileNameFromPath(path).starts_with('.') || path.ends_with('~'))
        return true;
    const size_t extension = LGetFileExtension(path).size();
    for (size_t end = path.size() - extension; end < path.size(); end++)
        if (const std::string file = path.substr(0, end);
            !isalpha(uint8_t(path[end])) && !LGetFileExtension(file).empty() && LFileExists(file))
            return true;
    return false;
}

std::string FileState::FindRenamed(const LListedFile& listed) const
{
    struct stat link = {};
    if (listed.id == 0 || id == listed.id || lstat(path.c_str(), &link) != 0 || S_ISLNK(link.st_mode))
        return {}; // links lead to the newest one, for example
    const std::string folder = LGetFolderFromPath(path);
    const std::string name = LFindNewVersion(folder, LFindNameOfId(folder, listed.id), LGetFileNameFromPath(path));
    return name.empty() || name == LGetFileNameFromPath(path) ? std::string() : LMakePath(folder, name);
}

std::string FileState::NameAnother(const LListedFile& listed) const
{
    if (listed.is_gone)
        return "another file has taken its place. Remove it from the list, and add the one that you mean";
    const std::string renamed = FindRenamed(listed);
    return renamed.empty() ? kAnotherFile
                           : "it is called \"" + LGetFileNameFromPath(renamed) +
                                 "\" now, and another file has its name. Remove it from the list, and add the one that "
                                 "you mean";
}
