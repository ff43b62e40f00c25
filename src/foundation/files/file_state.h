#pragma once

#include "foundation/files/file_kind.h"
#include "foundation/files/paths.h"

#include <algorithm>
#include <cerrno>
#include <chrono>
#include <cstdint>
#include <cstdlib>
#include <ctime>
#include <fcntl.h>
#include <map>
#include <string>
#include <sys/stat.h>

// Memory sticks tell all times whole hours later in summer, or in another country.
inline constexpr time_t kHour = 3600;

// What tells a folder from the next one with its path. 0: unknown.
struct LFolderMark {
    time_t made = 0;
    uint32_t stick = 0;     // the number that a memory stick got when it was formatted
    bool keeps_ids = false; // of its files, until they are deleted

    bool MayBe(const LFolderMark& other) const
    {
        const bool is_other_stick = stick != 0 && other.stick != 0 && stick != other.stick;
        return !is_other_stick && (made == 0 || other.made == 0 || made % kHour == other.made % kHour);
    }
};

LFolderMark LFindFolderMark(const std::string& folder);

// What a file keeps when it is moved on its disk, and no copy has. Only where its folder keeps them; else 0.
uint64_t LFindFileId(const std::string& path, const LFolderMark& folder);

// Of all files in a folder.
std::map<uint64_t, std::string> LFindNamesById(const std::string& folder);

// The name of the file in a folder that has this id; empty when there is none.
std::string LFindNameOfId(const std::string& folder, uint64_t id);

// As photos that were numbered anew.
bool LHasOtherNumber(std::string_view name, std::string_view now);

// The name of a file; or of its new version, where an editor or another tool has put it aside as "letter.odt~",
// "photo.jpg_original" or "letter.bak". What people call "old letter.odt" or "letter to Anna.odt" may be an old
// version, or the file that they mean. Empty when the new version is gone. listed: the name that it had before.
std::string LFindNewVersion(const std::string& folder, const std::string& name, const std::string& listed);

// Whether it is called like one: hidden, with "~" at its end, or like a file beside it with more behind, as
// "house.blend1".
bool LIsBackup(const std::string& path);

// As exactly as disks tell it: by std::time, a file may be made some milliseconds from now.
inline time_t LReadClock()
{
    return std::chrono::system_clock::to_time_t(std::chrono::system_clock::now());
}

// A file as it came onto the list. Another one may have its path by now: the memory cards of a camera often have one
// name, and where a folder was renamed, there is soon the next "New Folder".
struct LListedFile {
    time_t changed = 0; // last; 0: unknown
    LFolderMark folder = {};
    time_t since = LReadClock();
    uint64_t id = 0;      // as LFindFileId tells it
    bool is_gone = false; // and another file has its path by now

    bool HasTime(time_t now, bool has_same_size) const
    {
        // Sticks round it when they are unplugged. The photos of two cards may be as close, but not as large, too.
        constexpr time_t kRounding = 2;
        return changed == 0 || now == changed ||
               (has_same_size && (std::abs(now - changed) + kRounding) % kHour <= 2 * kRounding);
    }
};

// A song or film that is changed or unplugged while it is read may seem to end there, or go on in silence. The file
// tells.
struct FileState {
    explicit FileState(const std::string& path) : path(path)
    {
        // Of a film that it has copied to a Windows share, this computer may remember a wrong time until it asks there.
        // Copies may keep the first time, on memory sticks also the second one; each is 0 where it isn't known.
        struct statx file = {};
        statx(AT_FDCWD, path.c_str(), AT_STATX_FORCE_SYNC, STATX_MTIME | STATX_CTIME | STATX_BTIME, &file);
        error = stat(path.c_str(), &status) == 0 ? 0 : errno;
        made = file.stx_btime.tv_sec;
        const LFileKind kind = LGetFileKind(path);
        is_made = kind == LFileKind::Film || kind == LFileKind::Song;
        name_recurs = LNameRecurs(path);
        touched = std::max({file.stx_mtime.tv_sec, file.stx_ctime.tv_sec, file.stx_btime.tv_sec});
        folder = LFindFolderMark(LGetFolderFromPath(path));
        id = LFindFileId(path, folder);
    }

    bool IsOlderThan(time_t when) const { return !error && touched < when; }

    // Whether a file on the list can't have become this one by being edited: it is older than its entry, or lies in
    // another folder of the same name. When it has changed all the same, it is another file.
    bool IsNeverEditedSince(const LListedFile& listed) const
    {
        const bool is_same = id != 0 && id == listed.id; // whatever the clock says
        return listed.is_gone || (!is_same && IsOlderThan(listed.since)) || LiesElsewhere(listed) ||
               IsFromNextCard(listed) || !FindRenamed(listed).empty();
    }

    bool LiesElsewhere(const LListedFile& listed) const { return !error && !listed.folder.MayBe(folder); }

    // The file on the list, when that lies beside it under another name: photos were numbered anew, or a scan got a
    // proper name before the next one came. Else empty.
    std::string FindRenamed(const LListedFile& listed) const;

    // What to tell when another file has taken its place.
    std::string NameAnother(const LListedFile& listed) const;

    // Whether it was copied since then to where the photos of the last card were. A copy keeps the time of the photo,
    // and is made after it; what was edited is made and changed at once. Films and songs may have been made anew
    // elsewhere, and copied over the old one.
    bool IsFromNextCard(const LListedFile& listed) const
    {
        constexpr time_t kAtOnce = 3;
        const time_t came = made != 0 ? made : status.st_ctime;
        const time_t latest = is_made ? std::min(came - kAtOnce, listed.since) : came - kAtOnce;
        return name_recurs && !error && came > listed.since && status.st_mtime < latest &&
               !listed.HasTime(status.st_mtime, false); // one of the same size has been compared
    }

    // Whether another file has the path by now that one on the list had; size is what that had. Cameras without a clock
    // give all photos the same time.
    bool IsAnotherThan(const LListedFile& listed, uint64_t size) const
    {
        const bool has_same_size = uint64_t(status.st_size) == size;
        return listed.is_gone || (!listed.HasTime(status.st_mtime, has_same_size) && IsNeverEditedSince(listed)) ||
               (!has_same_size && (LiesElsewhere(listed) || !FindRenamed(listed).empty()));
    }

    bool operator==(const FileState& other) const
    {
        return error == other.error && status.st_size == other.status.st_size &&
               status.st_mtim.tv_sec == other.status.st_mtim.tv_sec &&
               status.st_mtim.tv_nsec == other.status.st_mtim.tv_nsec;
    }

    std::string path;
    struct stat status = {};
    int error = 0;
    time_t made = 0;          // here, also when it is a copy; 0: unknown
    bool name_recurs = false; // as that of a camera's first photo, or of the first song of an album
    bool is_made = false;     // from others: a film or a song
    time_t touched = 0; // written, moved or copied, as far as it is known
    LFolderMark folder = {};
    uint64_t id = 0; // as LFindFileId tells it
};

inline constexpr const char* kAnotherFile =
    "another file has taken its place. Remove it from the list and add it again, or copy what lies on discs and memory "
    "cards to the hard drive first";
// The window notices the new length by itself. Added again, it would lose its place, its titles and its chapters.
inline constexpr const char* kIsShorter = "It is shorter than when it was added. If it is whole, try again";
