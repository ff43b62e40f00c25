#include "discrec/filesystems/image_file.h"

#include "discrec/filesystems/image_output.h"
#include "foundation/files/file.h"
#include "foundation/files/paths.h"
#include "foundation/texts/encodings.h"
#include "foundation/threads/thread.h"

#include <array>
#include <atomic>
#include <cerrno>
#include <climits>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <sys/stat.h>
#include <unistd.h>

namespace {

// Disks can keep a write waiting for seconds; on a thread of its own it does not stop the progress window.
class ImageFileThread : public LThread, private ImageOutput {
public:
    ImageFileThread(const DiscImage& image, LFile& file) : m_image(image), m_file(file) {}
    ~ImageFileThread() override { StopAndWait(); }

    uint64_t BytesWritten() const { return m_bytes_written; }
    bool IsComplete() const { return m_is_complete; }
    const DiscImageNotes& Notes() const { return m_notes; }

private:
    void Run() override
    {
        m_image.Write(*this, m_notes);
        m_is_complete = WriteBuffer() && m_bytes_written == m_image.ByteCount() && m_file.Flush();
    }

    std::span<char> Room() override
    {
        if (m_filled == m_buffer.size() && !WriteBuffer())
            return {};
        return std::span(m_buffer).subspan(m_filled);
    }

    void Advance(size_t byte_count) override
    {
        m_position += byte_count;
        m_filled += byte_count;
    }

    bool WriteBuffer()
    {
        if (IsCancelled() || !m_file.Write(m_buffer.data(), m_filled))
            return false;
        m_bytes_written += m_filled;
        m_filled = 0;
        return true;
    }

    const DiscImage& m_image;
    DiscImageNotes m_notes;
    LFile& m_file;
    std::array<char, 128 * 1024> m_buffer; // small enough to stay in the processor's cache between read and write
    size_t m_filled = 0;
    std::atomic<uint64_t> m_bytes_written = 0;
    bool m_is_complete = false;
};

// Where a link leads to, so that the link stays and its target is replaced.
std::string ResolveLinks(const std::string& path)
{
    char resolved[PATH_MAX];
    return realpath(path.c_str(), resolved) ? resolved : path;
}

} // namespace

LTaskResult WriteImageFile(
    LTaskProgress& progress, const DiscImage& image, const std::string& path, DiscImageNotes& notes)
{
    const std::string target = ResolveLinks(path);
    struct stat status;
    if (stat(target.c_str(), &status) == 0 && !S_ISREG(status.st_mode)) {
        notes.push_back(LFormat("\"%s\" is no file that can be replaced.", path));
        return LTaskResult::Failed;
    }
    if (image.IsSource(target)) {
        notes.push_back(LFormat("\"%s\" is one of the files to put on the disc. Choose another name.", path));
        return LTaskResult::Failed;
    }

    constexpr size_t kLongestTitle = 200;
    const std::string title = LGetFileTitle(target);
    const std::string beside = LMakeUniquePath(LGetFolderFromPath(target), LCutUTF8(title, kLongestTitle), ".part");
    LFile file;
    if (!file.Open(beside, O_WRONLY | O_CREAT | O_EXCL)) {
        notes.push_back(LFormat("\"%s\" cannot be created: %s.", path, strerror(file.Error())));
        return LTaskResult::Failed;
    }

    ImageFileThread thread(image, file);
    const bool is_started = thread.Start();
    LWaitResult wait = LWaitResult::Ready;
    while (is_started && (wait = progress.WaitForSignal(thread.Finished(), 100)) == LWaitResult::TimedOut)
        progress.SetProgress(double(thread.BytesWritten()) / double(image.ByteCount()));
    thread.StopAndWait();

    const bool is_written = thread.IsComplete() && file.Close() && rename(beside.c_str(), target.c_str()) == 0;
    if (!is_written) {
        const int error = file.Error() ? file.Error() : errno;
        unlink(beside.c_str());
        if (wait == LWaitResult::Cancelled)
            return LTaskResult::Cancelled;
        notes.push_back(LFormat("\"%s\" cannot be written: %s.", path, strerror(error)));
        return LTaskResult::Failed;
    }
    notes.insert(notes.end(), thread.Notes().begin(), thread.Notes().end());
    return thread.Notes().empty() ? LTaskResult::Done : LTaskResult::Failed;
}
