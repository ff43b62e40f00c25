#include "windows/dragging/received_folders.h"

#include "foundation/files/folders.h"
#include "foundation/files/paths.h"
#include "foundation/files/standard_folders.h"
#include "foundation/texts/format.h"
#include "platform/base/files.h"
#include "platform/base/system_facts.h"

#include <algorithm>
#include <cerrno>
#include <cstdio>
#include <cstdlib>
#include <fcntl.h>
#include <filesystem>
#include <sys/file.h>
#include <unistd.h>

using platform::Descriptor;

namespace {

constexpr const char* kUnsaved = ".unsaved"; // ends the name of a file beside the folder, which its user has locked
constexpr const char* kSaving = ".saving";   // the same while nobody knows whether there is a project

struct ReceivedFolder {
    std::string path;
    Descriptor lock;
};

std::vector<ReceivedFolder>& Unsaved() // on the main thread
{
    static std::vector<ReceivedFolder>& folders = *new std::vector<ReceivedFolder>;
    return folders;
}

// Computers that share a home see only their own locks: each looks after its own folders.
std::string GetPrefix()
{
    return LFormat("%08x-", platform::computerNumber());
}

Descriptor Lock(const std::string& folder, int flags)
{
    return Descriptor(platform::openLocked(folder + kUnsaved, flags, platform::FileLock::exclusive, 0600));
}

// A song may have been edited here, and nowhere else.
bool HoldsWork(const std::string& folder)
{
    std::error_code error;
    const auto received = std::filesystem::last_write_time(folder + kUnsaved, error);
    for (std::filesystem::recursive_directory_iterator entry(folder, error), end; !error && entry != end;
         entry.increment(error)) {
        std::error_code none;
        if (entry->is_regular_file(none) && entry->last_write_time(none) > received)
            return true;
    }
    return false;
}

void Delete(const std::string& folder)
{
    if (!HoldsWork(folder))
        LDeleteFolder(folder);
    unlink((folder + kUnsaved).c_str());
}

void DeleteAbandoned(const std::string& in)
{
    LFolderIterator entry;
    std::vector<std::string> folders;
    for (bool more = entry.Open(in, GetPrefix() + "*" + kUnsaved); more; more = entry.Next())
        folders.push_back(entry.Path().substr(0, entry.Path().size() - std::string_view(kUnsaved).size()));
    for (const std::string& folder : folders)
        // Where a file system has no locks, nobody knows who else is there.
        if (const Descriptor lock = Lock(folder, O_RDWR); lock && flock(lock.number(), LOCK_EX | LOCK_NB) == 0)
            Delete(folder);
}

// Projects will name the files, so not among the caches, which are deleted to make room.
std::string FolderOfAll()
{
    return LGetAppDataSubfolder("Received Files");
}

} // namespace

std::string LCreateReceivedFolder()
{
    const std::string in = FolderOfAll();
    DeleteAbandoned(in);
    std::string folder = LMakePath(in, GetPrefix() + "XXXXXX");
    if (!mkdtemp(folder.data()))
        return {};
    Unsaved().push_back({folder, Lock(folder, O_RDWR | O_CREAT)});
    return folder;
}

void LHaveReceivedFolder(const std::string& folder)
{
    std::error_code ignored;
    std::filesystem::last_write_time(folder + kUnsaved, std::filesystem::file_time_type::clock::now(), ignored);
}

void LDeleteReceivedFolder(const std::string& folder)
{
    LDeleteFolder(folder);
    unlink((folder + kUnsaved).c_str());
    std::erase_if(Unsaved(), [&folder](const ReceivedFolder& received) { return received.path == folder; });
}

bool LSaveWithReceivedFolders(const std::vector<std::string>& paths, const std::function<bool()>& save)
{
    std::vector<ReceivedFolder>& all = Unsaved();
    const auto named = std::partition(all.begin(), all.end(), [&paths](const ReceivedFolder& received) {
        return std::ranges::none_of(
            paths, [&received](const std::string& path) { return path.starts_with(received.path + "/"); });
    });
    if (named == all.end())
        return save();
    for (auto received = named; received != all.end(); ++received)
        rename((received->path + kUnsaved).c_str(), (received->path + kSaving).c_str());
    if (const Descriptor in(open(FolderOfAll().c_str(), O_RDONLY | O_DIRECTORY | O_CLOEXEC)); in)
        fsync(in.number());
    const bool is_saved = save();
    const int error = errno;
    for (auto received = named; received != all.end(); ++received) {
        const std::string mark = received->path + kSaving;
        if (is_saved)
            unlink(mark.c_str());
        else if (error != ECANCELED) // the project may still come, when its share answers again
            rename(mark.c_str(), (received->path + kUnsaved).c_str());
    }
    if (is_saved)
        all.erase(named, all.end());
    errno = error;
    return is_saved;
}

void LDeleteReceivedFolders()
{
    for (const ReceivedFolder& received : Unsaved())
        Delete(received.path);
    Unsaved().clear();
    DeleteAbandoned(FolderOfAll());
}
