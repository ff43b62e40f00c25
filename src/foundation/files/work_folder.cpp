#include "foundation/files/work_folder.h"

#include "foundation/files/folders.h"
#include "foundation/files/paths.h"
#include "foundation/texts/format.h"
#include "foundation/threads/run_or_leave.h"
#include "platform/base/files.h"
#include "platform/base/system_facts.h"

#include <atomic>
#include <cstdlib>
#include <fcntl.h>
#include <mutex>
#include <sys/file.h>
#include <thread>
#include <unistd.h>

using platform::Descriptor;

namespace {

// Several computers may share a disk, and see only their own locks: each looks after its own folders.
const std::string& GetPrefix()
{
    static const std::string& prefix =
        *new std::string(LFormat("orvelle-work-%08x-", platform::computerNumber())); // also while the program ends
    return prefix;
}

// None when somebody uses the folder. Programs that clean up for the system leave a locked folder alone, too.
Descriptor LockFolder(const std::string& path)
{
    return Descriptor(platform::openLocked(path, O_RDONLY | O_DIRECTORY | O_NOFOLLOW, platform::FileLock::exclusive));
}

// Holds all work folders of this process, so that hundreds of them need only one lock.
struct LockedFolder {
    std::string in;
    std::string path;
    Descriptor lock;
};

std::mutex g_mutex;
std::weak_ptr<const LockedFolder> g_locked_folder; // gone from the disk while nothing is in it

std::shared_ptr<const LockedFolder> CreateLockedFolder(const std::string& in)
{
    const auto folder = std::make_shared<LockedFolder>();
    folder->in = in;
    constexpr int kTries = 10; // until it is locked, another program may take it for an abandoned one
    for (int i = 0; i < kTries && !folder->lock; i++) {
        folder->path = LMakePath(in, GetPrefix() + "XXXXXX");
        if (!platform::createFolders(in) || !mkdtemp(folder->path.data()))
            break;
        folder->lock = LockFolder(folder->path);
    }
    return folder->lock ? folder : nullptr;
}

// Null when the next one has to be made.
std::shared_ptr<const LockedFolder> FindLockedFolder(const std::string& in)
{
    std::shared_ptr<const LockedFolder> folder = g_locked_folder.lock();
    return folder && folder->in == in && LIsFolder(folder->path) ? folder : nullptr;
}

void DeleteWorkFolder(const std::string& path)
{
    LDeleteFolder(path);
    const std::lock_guard lock(g_mutex);
    rmdir(LGetFolderFromPath(path).c_str()); // stays while there are others
}

// Whoever gives up because the folder doesn't answer is not held up by what he leaves there, though it may be hundreds
// of songs. Large files may take their time to go.
void DeleteOrLeave(const std::string& path, std::shared_ptr<const LockedFolder> all = nullptr)
{
    constexpr uint32_t kPatience = 500;
    static std::atomic<bool> is_silent = false; // since the last one
    struct Steps {
        LSignalObject answered, deleted;
    };
    const auto steps = std::make_shared<Steps>();
    std::thread([path, steps, all = std::move(all)]() mutable {
        LFolderIterator().Open(path);
        is_silent = false;
        steps->answered.Set();
        DeleteWorkFolder(path);
        all.reset();
        steps->deleted.Set();
    }).detach();
    const uint32_t patience = is_silent ? 0 : kPatience;
    if (steps->answered.Wait(patience))
        steps->deleted.Wait(kNoTimeLimit);
    else if (patience > 0)
        is_silent = true;
}

void DeleteAbandonedIn(const std::string& folder)
{
    LFolderIterator entry;
    for (bool more = entry.Open(folder, GetPrefix() + "*"); more; more = entry.Next()) {
        const Descriptor abandoned = LockFolder(entry.Path());
        // Where a file system has no locks, nobody knows who else is there.
        if (abandoned && flock(abandoned.number(), LOCK_EX | LOCK_NB) == 0)
            LDeleteFolder(entry.Path());
    }
}

} // namespace

LWorkFolder LWorkFolder::Create(const std::string& in)
{
    std::unique_lock lock(g_mutex);
    std::shared_ptr<const LockedFolder> all = FindLockedFolder(in);
    if (!all) {
        lock.unlock(); // films take long to go, and nobody who is done with a folder may wait for that
        LDeleteAbandonedWork();
        lock.lock();
        all = FindLockedFolder(in);
    }
    if (!all)
        g_locked_folder = all = CreateLockedFolder(in);
    LWorkFolder folder;
    std::string path = all ? LMakePath(all->path, "XXXXXX") : "";
    if (all && mkdtemp(path.data()))
        folder.m_path.reset(new std::string(path), [all](const std::string* done) mutable {
            DeleteOrLeave(*done, std::move(all));
            delete done;
        });
    return folder;
}

void LWorkFolder::Delete() const
{
    DeleteOrLeave(Path());
}

bool LIsInWorkFolder(const std::string& path)
{
    return path.find("/" + GetPrefix()) != std::string::npos;
}

void LDeleteAbandonedWork()
{
    DeleteAbandonedIn(LGetTempFolder());
    DeleteAbandonedIn(LGetCachesFolder()); // from before the user has set another one
}

bool LDeleteAbandonedWork(LPerson& person)
{
    const auto look = [](LTaskProgress&) {
        LDeleteAbandonedWork();
        return LTaskResult::Done;
    };
    return LRunOrLeave(person, "Looking at the temporary folder", look) == LTaskResult::Done;
}
