#include "discrec/filesystems/open_files.h"

#include "foundation/files/paths.h"
#include "platform/base/files.h"
#include "platform/base/volumes.h"

#include <algorithm>
#include <chrono>
#include <condition_variable>
#include <linux/major.h>
#include <map>
#include <mutex>
#include <string>
#include <sys/resource.h>
#include <sys/sysmacros.h>
#include <system_error>
#include <thread>
#include <utility>

// Some libraries know only files with smaller numbers.
static constexpr int kFirstNumber = 1024;

static size_t FindMost()
{
    rlimit limit = {};
    getrlimit(RLIMIT_NOFILE, &limit);
    const size_t all = limit.rlim_cur; // also for the folders and what else the program needs
    return all > 2 * kFirstNumber ? all - kFirstNumber : all / 2;
}

// Not on a share, where an open file may keep one of few connections, or be fetched whole.
static bool IsOnDisk(const ImageItem& item, const std::string& folder)
{
    const unsigned kind = major(item.device); // some file systems of disks have none
    if (kind != 0)
        return kind != SCSI_CDROM_MAJOR;
    return platform::keepsFileNumbers(folder) || platform::showsOtherFolder(folder);
}

struct OpenFiles::Shared {
    std::mutex lock; // for what follows
    std::condition_variable changed;
    const std::vector<ImageItem>* items; // null once the image is written, or given up
    const std::vector<uint32_t>* files;
    size_t next = 0, taken = 0; // places in the list of files
    bool is_opening = false;
    std::map<size_t, std::unique_ptr<SourceFile>> open = {};
    const size_t most = FindMost();

    void Run();
};

void OpenFiles::Shared::Run()
{
    std::string folder;
    bool is_on_disk = false;
    std::unique_lock guard(lock);
    while (true) {
        changed.wait(guard, [this] { return !items || open.size() < most; });
        if (!items || next >= files->size())
            return;
        const size_t place = next++;
        const ImageItem item = (*items)[(*files)[place]];
        is_opening = true;
        guard.unlock();
        std::unique_ptr<SourceFile> file;
        if (std::string next_folder = LGetFolderFromPath(item.path); next_folder != folder) {
            folder = std::move(next_folder);
            is_on_disk = IsOnDisk(item, folder);
        }
        if (is_on_disk) {
            file = std::make_unique<SourceFile>(item.path);
            file->MoveTo(kFirstNumber);
        }
        // The next photo of that name may have got the number of the deleted one.
        const bool is_meant =
            file && *file && file->Status().st_ino == item.inode && !HasAnotherInItsPlace(item, file->Status());
        guard.lock();
        if (items && place >= taken && is_meant) // else the writer looks for it
            open.emplace(place, std::move(file));
        file.reset();
        is_opening = false;
        if (!items)
            changed.notify_all();
    }
}

OpenFiles::OpenFiles(const std::vector<ImageItem>& items, const std::vector<uint32_t>& files, SourceFolders folders)
    : m_shared(std::make_shared<Shared>()), m_folders(std::move(folders))
{
    m_shared->items = &items;
    m_shared->files = &files;
    try {
        std::thread([shared = m_shared] { shared->Run(); }).detach();
    } catch (const std::system_error&) {
        // Each is opened when its turn comes.
    }
}

OpenFiles::~OpenFiles()
{
    constexpr std::chrono::seconds kPatience(1); // in which a disk has answered
    std::unique_lock guard(m_shared->lock);
    m_shared->items = nullptr;
    m_shared->open.clear();
    m_shared->changed.notify_all();
    m_shared->changed.wait_for(guard, kPatience, [this] { return !m_shared->is_opening; });
}

std::unique_ptr<SourceFile> OpenFiles::Take(size_t file)
{
    const ImageItem* item;
    {
        std::lock_guard guard(m_shared->lock);
        item = &(*m_shared->items)[(*m_shared->files)[file]];
        m_shared->taken = file + 1;
        m_shared->next = std::max(m_shared->next, m_shared->taken);
        auto open = m_shared->open.extract(file);
        m_shared->changed.notify_one();
        if (open) {
            open.mapped()->TakeAsItIs();
            return std::move(open.mapped());
        }
    }
    return FindSourceFile(*item, m_folders);
}
