// What a script's backup must not consist of: a person sees in the list that a folder is empty.

#include "compilation/empty_backups.h"

#include "compilation/absent_disks.h"
#include "foundation/files/file.h"
#include "foundation/files/folders.h"
#include "foundation/files/paths.h"
#include "foundation/texts/text_utilities.h"
#include "platform/base/folders.h"

#include <algorithm>
#include <array>
#include <filesystem>
#include <string_view>

bool HoldsNothing(const std::string& path)
{
    constexpr struct {
        std::string_view ending;
        uint64_t size;
    } kNothing[] = {{".tar.gz", 80}, {".tgz", 80}, {".tar.bz2", 46}, {".tar.xz", 108}, {".tar.zst", 22}, {".zip", 22},
        {".7z", 32}, {".bz2", 14}, {".xz", 32}, {".zst", 13}};
    constexpr uint64_t kLongestGzip = 300; // of nothing: it keeps the file's name, and the length at the end
    std::error_code failed;                // a file that can't be asked isn't empty
    const uint64_t size = std::filesystem::file_size(path, failed);
    if (failed || size == 0)
        return !failed;
    const std::string name = LStrToLower(LGetFileNameFromPath(path));
    if (name.ends_with(".tar"))
        return LOpenToRead(path).ReadAt(0, 1) == std::string(1, '\0'); // else the name of a file
    const auto* const packed =
        std::ranges::find_if(kNothing, [&](const auto& kind) { return name.ends_with(kind.ending); });
    if (packed != std::end(kNothing))
        return size <= packed->size;
    const std::string no_sum_and_length(8, '\0');
    return name.ends_with(".gz") && size > no_sum_and_length.size() && size < kLongestGzip &&
           LOpenToRead(path).ReadAt(int64_t(size - no_sum_and_length.size()), no_sum_and_length.size()) ==
               no_sum_and_length;
}

bool IsEmptyDump(const std::string& path)
{
    constexpr std::string_view kExtensions[] = {
        ".sql", ".dump", ".bak", ".json", ".xml", ".tar", ".tgz", ".gz", ".bz2", ".xz", ".zst", ".zip", ".7z", ".gpg"};
    const std::string extension = LStrToLower(LGetFileExtension(path));
    return std::ranges::find(kExtensions, extension) != std::end(kExtensions) && HoldsNothing(path);
}

namespace {

// Homes, disks and video discs have folders that nobody need use, unless they have a disk of their own. Letters and
// pictures are always missed: not every disk is in the system's table.
bool MayBeEmpty(const std::string& path)
{
    using enum platform::UserFolder;
    const std::string name = LGetFileNameFromPath(path);
    std::error_code missing;
    const auto is_path = [&](const std::string& folder) { return std::filesystem::equivalent(path, folder, missing); };
    const auto is_of_user = [&](platform::UserFolder kind) { return is_path(platform::userFolder(kind)); };
    constexpr bool kAlsoByHand = true;
    if (std::ranges::any_of(FindFoldersWithoutDisk(kAlsoByHand), is_path))
        return false;
    return name == "lost+found" || name == "AUDIO_TS" || name == "CERTIFICATE" ||
           std::ranges::any_of(std::array{desktop, downloads, music, videos, templates, publicShare}, is_of_user);
}

// What file managers leave in a folder that they have shown.
bool IsOfFileManager(const std::string& path)
{
    constexpr std::string_view kNames[] = {".directory", ".DS_Store", ".nomedia", "desktop.ini", "Thumbs.db"};
    const std::string name = LGetFileNameFromPath(path);
    return std::ranges::any_of(kNames, [&name](std::string_view own) { return LCompareNoCase(name, own) == 0; });
}

// What scripts write beside their dumps, also beside failed ones.
bool IsAboutDumps(const std::string& path)
{
    constexpr std::string_view kExtensions[] = {".log", ".md5", ".sha1", ".sha256", ".sha512"};
    constexpr uint64_t kLongest = 16 << 10; // others are worth keeping themselves
    std::error_code failed;
    if (std::filesystem::file_size(path, failed) > kLongest)
        return false;
    return std::ranges::find(kExtensions, LStrToLower(LGetFileExtension(path))) != std::end(kExtensions) ||
           path.ends_with("SUMS");
}

// As that of a disk that isn't connected, or of dumps that have failed. A person sees it in the list.
bool IsEmptyFolder(const std::string& path)
{
    if (!LIsFolder(path))
        return false;
    bool has_dump = false, has_logs = false;
    std::error_code failed, gone;
    for (std::filesystem::recursive_directory_iterator entry(path, failed), end; !failed && entry != end;
         entry.increment(failed)) {
        const std::string file = entry->path();
        if (entry->is_symlink(gone))
            return false;
        if (entry->is_directory(gone) || IsOfFileManager(file))
            continue;
        const bool is_empty = IsEmptyDump(file);
        if (!is_empty && !IsAboutDumps(file))
            return false;
        (is_empty ? has_dump : has_logs) = true;
    }
    return !failed && (has_dump || !has_logs) && !MayBeEmpty(path);
}

} // namespace

std::string FindReasonAgainstEmpty(const std::string& path)
{
    if (IsEmptyFolder(path))
        return LFormat("%s: this folder has no files, or only empty ones. If a disk belongs there, connect it. Else "
                       "leave it out.",
            path);
    if (IsEmptyDump(path))
        return LFormat("%s: this file is empty. What made it may have failed. Else leave it out.", path);
    return {};
}
