#include "discrec/filesystems/image_file.h"

#include "platform/base/files.h"

#include <cerrno>
#include <fcntl.h>

LTaskResult WriteImageFile(LTaskProgress& progress, DiscImageStream& image, uint64_t byte_count, int file)
{
    constexpr uint64_t kEnoughForTheDisk = 16 << 20;
    uint64_t position = 0, flushing = 0;
    std::span<const char> part;
    while (position < byte_count) {
        errno = 0;
        if (const LTaskResult result = image.Next(progress, part); result != LTaskResult::Done)
            return result;
        if (part.empty() || !platform::writeAll(file, {part.data(), part.size()}))
            return LTaskResult::Failed;
        position += part.size();
        progress.SetProgress(double(position) / double(byte_count));
        // The disk begins while we read on, instead of at the end.
        if (position - flushing >= kEnoughForTheDisk) {
            sync_file_range(file, off_t(flushing), off_t(position - flushing), SYNC_FILE_RANGE_WRITE);
            flushing = position;
        }
    }
    return LTaskResult::Done;
}

LTaskResult FlushImageFile(LTaskProgress& progress, int file)
{
    if (!platform::flushToDisk(file))
        return LTaskResult::Failed;
    return progress.IsCancelled() ? LTaskResult::Cancelled : LTaskResult::Done;
}
