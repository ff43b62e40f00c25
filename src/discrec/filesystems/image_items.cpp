#include "discrec/filesystems/image_items.h"

#include "discrec/filesystems/dvd_video_folder.h"
#include "discrec/filesystems/source_file.h"
#include "foundation/files/file_kind.h"
#include "foundation/files/file_state.h"
#include "foundation/files/paths.h"
#include "foundation/texts/format.h"
#include "foundation/texts/text_utilities.h"
#include "foundation/threads/detached_thread.h"
#include "platform/base/files.h"
#include "platform/base/volumes.h"

#include <algorithm>
#include <cerrno>
#include <cstring>
#include <map>
#include <span>
#include <string>
#include <sys/stat.h>
#include <unistd.h>
#include <utility>

// 0 when there is none.
static int FindReadError(const std::string& path, int attempts)
{
    for (;; sleep(1)) {
        struct stat status;
        char byte;
        const platform::Descriptor file = OpenSourceFile(path, status);
        if (file && read(file.number(), &byte, 1) >= 0)
            return 0;
        if (--attempts == 0)
            return errno;
    }
}

bool HasAnotherInItsPlace(const ImageItem& item, const struct stat& now)
{
    // Only few have to be asked for more.
    const bool has_same_size = uint64_t(now.st_size) == item.size;
    return (item.listed.is_gone || !has_same_size || !item.listed.HasTime(now.st_mtime, true)) &&
           FileState(item.path).IsAnotherThan(item.listed, item.size);
}

// Asks the system how large files are now and whether they can be read. A slow network answers several threads in the
// time of one; one that doesn't answer at all holds up nobody who gives up, because each thread has items of its own.
class ExaminingThread : public LThread {
public:
    static constexpr size_t kItemsForOne = 1000;
    static constexpr size_t kMostThreads = 8;

    explicit ExaminingThread(std::span<const ImageItem> items) : m_items(items.begin(), items.end()) {}
    ~ExaminingThread() override { StopAndWait(); }

    void Run() override
    {
        constexpr size_t kItemsBetweenChecks = 16;
        for (size_t i = 0; i < m_items.size(); ++i) {
            if (i % kItemsBetweenChecks == 0 && IsCancelled())
                return;
            if (std::string reason = m_items[i].is_folder ? "" : Examine(m_items[i]); !reason.empty())
                m_reasons.emplace(i, std::move(reason));
        }
    }

    std::vector<ImageItem>& Items() { return m_items; }
    const std::map<size_t, std::string>& Reasons() const { return m_reasons; } // why items can't be read

private:
    // Answers why it can't be read.
    std::string Examine(ImageItem& item)
    {
        const std::string& path = item.path;
        struct stat status;
        errno = 0;
        if (stat(path.c_str(), &status) != 0 || !S_ISREG(status.st_mode) || !platform::mayRead(path))
            return errno ? strerror(errno) : "it is no file any more";
        if (status.st_size == 0 && platform::hidesSize(path))
            return kHidesSize;
        if (HasAnotherInItsPlace(item, status))
            return FileState(path).NameAnother(item.listed);
        if (status.st_size == 0 && item.size > 0 && LHasAlwaysContent(path))
            return "this file is empty now. What wrote it may have failed";
        if (const int error = status.st_size > 0 ? FindFaultOfFolder(path) : 0)
            return strerror(error);
        item.is_readable = true;
        item.size = status.st_size;
        item.device = platform::deviceOf(path, status.st_dev);
        item.inode = status.st_ino;
        return {};
    }

    // Clouds and shares know names and sizes also when they can't be reached, and the disc would hold nothing else. One
    // file that can be read speaks for those after it.
    int FindFaultOfFolder(const std::string& path)
    {
        std::string folder = LGetFolderFromPath(path);
        if (folder == m_folder_that_answers)
            return 0;
        constexpr int kAttempts = 3; // a share may have to wake up
        const int error = FindReadError(path, m_reasons.empty() ? kAttempts : 1);
        if (error == 0)
            m_folder_that_answers = std::move(folder);
        return error;
    }

    std::vector<ImageItem> m_items;
    std::map<size_t, std::string> m_reasons;
    std::string m_folder_that_answers;
};

static std::vector<ImageItem> ListLevels(const LFileSystemNode& root, const std::set<const LFileSystemNode*>& left_out)
{
    std::vector<ImageItem> items = {{.node = &root, .is_folder = true}};
    for (uint32_t folder = 0; folder < items.size(); ++folder) {
        items[folder].first_child = uint32_t(items.size());
        for (const auto& child : items[folder].node->GetChildren())
            if (!left_out.contains(child.get()))
                items.push_back({.node = child.get(),
                    .path = child->SourcePath(),
                    .is_folder = child->IsFolder(),
                    .parent = folder,
                    .size = child->Size(),
                    .time = child->Time(),
                    .listed = child->Listed()});
        items[folder].child_count = uint32_t(items.size()) - items[folder].first_child;
    }
    return items;
}

// Who removes it from the list must not remove a good one.
static std::string DescribeUnreadable(const ImageItem& item, const std::string& reason)
{
    const std::string name = item.node->Name();
    const std::string on_list =
        name == LGetFileNameFromPath(item.path) ? "" : LFormat(" On the list it is called \"%s\".", name);
    return LFormat("\"%s\" cannot be read: %s.%s", item.path, reason, on_list);
}

bool CollectItems(LTaskProgress& progress, const LFileSystemNode& root,
    const std::set<const LFileSystemNode*>& left_out, std::vector<ImageItem>& items, DiscImageNotes& notes)
{
    items = ListLevels(root, left_out);

    const size_t thread_count =
        std::min(items.size() / ExaminingThread::kItemsForOne + 1, ExaminingThread::kMostThreads);
    std::vector<LLeavableThread<ExaminingThread>> threads;
    for (size_t i = 0; i < thread_count; ++i) {
        const size_t first = items.size() * i / thread_count;
        const size_t last = items.size() * (i + 1) / thread_count;
        threads.emplace_back(new ExaminingThread(std::span(items).subspan(first, last - first)));
        if (!threads.back()->Start())
            threads.back()->Run(); // the system is out of threads
    }
    auto examined = items.begin();
    for (const auto& thread : threads) {
        if (thread->IsRunning() && progress.WaitForSignalForever(thread->Finished()) != LWaitResult::Ready)
            return false;
        thread->StopAndWait(); // it has ended
        for (const auto& [item, reason] : thread->Reasons())
            notes.push_back(DescribeUnreadable(thread->Items()[item], reason));
        examined = std::ranges::move(thread->Items(), examined).out;
    }
    return true;
}

std::string PathOnDisc(const LFileSystemNode& node)
{
    if (!node.Parent() || !node.Parent()->Parent())
        return node.Name();
    return PathOnDisc(*node.Parent()) + "/" + node.Name();
}

bool IsVideoFolder(const LFileSystemNode& folder)
{
    return folder.Parent() && !folder.Parent()->Parent() && LCompareNoCase(folder.Name(), "VIDEO_TS") == 0;
}

std::vector<uint32_t> OrderOfFiles(const std::vector<ImageItem>& items, bool dvd_video)
{
    std::vector<uint32_t> files;
    for (const ImageItem& folder : items) {
        const size_t first_file = files.size();
        for (uint32_t child = folder.first_child; child < folder.first_child + folder.child_count; ++child) {
            if (!items[child].node->IsFolder())
                files.push_back(child);
        }
        if (dvd_video && IsVideoFolder(*folder.node)) {
            std::sort(files.begin() + first_file, files.end(),
                [&](uint32_t a, uint32_t b) { return LiesBeforeOnDvd(*items[a].node, *items[b].node); });
        }
    }
    return files;
}
