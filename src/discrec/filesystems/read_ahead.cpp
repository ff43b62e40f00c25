#include "discrec/filesystems/read_ahead.h"

#include "discrec/filesystems/source_file.h"

#include <algorithm>
#include <condition_variable>
#include <mutex>
#include <string>
#include <sys/resource.h>
#include <sys/stat.h>
#include <system_error>
#include <thread>
#include <unistd.h>

static constexpr uint64_t kLargest = 1 << 20;                   // larger files are read fast enough by the writer
static constexpr int64_t kMostAhead = (64 << 20) / kSectorSize; // on the disc
static constexpr size_t kAtOnce = 16;
static constexpr size_t kMostThreads = 8;
static constexpr size_t kSkipped = 15 * kAtOnce; // after files that were in memory already, as the next ones may be

struct ReadAhead::Shared {
    struct Batch {
        std::vector<std::string> paths;
        size_t end = 0; // where the next files begin
    };

    std::mutex lock; // for what follows
    std::condition_variable changed;
    const std::vector<ImageItem>* items; // null once the image is written, or given up
    const std::vector<uint32_t>* files;
    size_t writer = 0, next = 0; // places in the list of files

    bool IsNear(size_t file, int64_t sectors) const // to the writer
    {
        return (*items)[(*files)[file]].sector < (*items)[(*files)[writer]].sector + sectors;
    }
    bool HasRoom() const { return next == files->size() || IsNear(next, kMostAhead / 2); }
    bool TakeNext(Batch& batch);
    void Run();
};

// The next files worth reading. Waits while they are too far ahead; false at the end.
bool ReadAhead::Shared::TakeNext(Batch& batch)
{
    std::vector<std::string>& paths = batch.paths;
    paths.clear();
    std::unique_lock guard(lock);
    while (items && paths.empty()) {
        next = std::max(next, writer);
        for (; next < files->size() && paths.size() < kAtOnce; next++) {
            const ImageItem& item = (*items)[(*files)[next]];
            if (!IsNear(next, kMostAhead))
                break;
            if (item.size > 0 && item.size <= kLargest)
                paths.push_back(item.path);
        }
        if (next == files->size())
            break;
        if (paths.empty())
            changed.wait(guard, [this] { return !items || HasRoom(); });
    }
    batch.end = next;
    return !paths.empty();
}

// How often this thread had to wait for something.
static long CountWaits()
{
    rusage usage;
    getrusage(RUSAGE_THREAD, &usage);
    return usage.ru_nvcsw;
}

static void ReadUnused(const std::string& path, std::vector<char>& unused)
{
    struct stat status;
    const platform::Descriptor file = OpenSourceFile(path, status);
    for (uint64_t done = 0; file && done < kLargest; done += unused.size())
        if (read(file.number(), unused.data(), unused.size()) <= 0)
            break;
}

void ReadAhead::Shared::Run()
{
    std::vector<char> unused(64 << 10);
    Batch batch;
    while (TakeNext(batch)) {
        const long waits = CountWaits();
        for (const std::string& path : batch.paths)
            ReadUnused(path, unused);
        if (CountWaits() > waits)
            continue;
        std::lock_guard guard(lock);
        if (items)
            next = std::clamp(batch.end + kSkipped, next, files->size());
    }
}

ReadAhead::ReadAhead(const std::vector<ImageItem>& items, const std::vector<uint32_t>& files)
    : m_shared(std::make_shared<Shared>())
{
    m_shared->items = &items;
    m_shared->files = &files;
    const size_t threads = std::min(files.size() / kAtOnce, kMostThreads);
    try {
        for (size_t i = 0; i < threads; i++)
            std::thread([shared = m_shared] { shared->Run(); }).detach();
    } catch (const std::system_error&) {
        // The others do it, or the writer alone.
    }
}

ReadAhead::~ReadAhead()
{
    std::lock_guard guard(m_shared->lock);
    m_shared->items = nullptr;
    m_shared->changed.notify_all();
}

void ReadAhead::Reach(size_t file)
{
    std::lock_guard guard(m_shared->lock);
    m_shared->writer = file;
    if (m_shared->HasRoom())
        m_shared->changed.notify_all();
}
