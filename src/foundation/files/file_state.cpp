#include "foundation/files/file_state.h"

#include "foundation/files/folder_iterator.h"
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

std::string LFindNameOfId(const std::string& folder, uint64_t id)
{
    // Whoever renumbers thousands of photos asks for each, perhaps for those of two cameras in turn.
    struct Names {
        timespec changed = {};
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
    if (names.changed.tv_sec != changed.tv_sec || names.changed.tv_nsec != changed.tv_nsec) {
        names = {changed, {}};
        const LFolderMark mark = LFindFolderMark(folder);
        LFolderIterator file;
        for (bool more = file.Open(folder); more; more = file.Next())
            names.by_id[LFindFileId(file.Path(), mark)] = file.Name();
    }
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

bool LIsPutAside(const std::string& name, const std::string& now)
{
    const auto stem = [](const std::string& file) { return file.substr(0, file.rfind('.')); };
    if (LHasOtherNumber(name, now))
        return false;
    const std::string& part = LMayBeScan(name) ? name : stem(name);
    const size_t place = now.find(part); // as in "old-scan.pdf", but not in "12.jpg"
    const bool has_old_name = place != now.npos && (place == 0 || !isalnum(uint8_t(now[place - 1])));
    return has_old_name || stem(now) == stem(name);
}

std::string FileState::FindRenamed(const LListedFile& listed) const
{
    struct stat link = {};
    if (error || id == 0 || listed.id == 0 || id == listed.id || lstat(path.c_str(), &link) != 0 ||
        S_ISLNK(link.st_mode))
        return {}; // links lead to the newest one, for example
    const std::string folder = LGetFolderFromPath(path), name = LFindNameOfId(folder, listed.id);
    return name.empty() || LIsPutAside(LGetFileNameFromPath(path), name) ? std::string() : LMakePath(folder, name);
}

std::string FileState::NameAnother(const LListedFile& listed) const
{
    const std::string renamed = FindRenamed(listed);
    return renamed.empty() ? kAnotherFile
                           : "it is called \"" + LGetFileNameFromPath(renamed) +
                                 "\" now, and another file has its name. Remove it from the list, and add the one that "
                                 "you mean";
}
