/*
 * Takes file locks without blocking in the kernel: an attempt on a locked file fails at once, and
 * EWOULDBLOCK tells this from other errors. One function repeats the attempt with growing pauses;
 * the others open and lock in one step, to ask whether a file is in use or to hold a lock file
 * until Release.
 */
#include "foundation/files/file_locks.h"

#include "foundation/files/paths.h"
#include "platform/base/files.h"

#include <cerrno>
#include <chrono>
#include <fcntl.h>
#include <thread>
#include <unistd.h>

bool LLockFile(int descriptor, int operation, uint32_t milliseconds)
{
    // The pauses double: for 1000 they are 32, 64, 128, 256 and 512, which makes 992 milliseconds.
    // With 0 there is one attempt.
    for (uint64_t wait = milliseconds / 32 + 1;; wait *= 2) {
        if (platform::takeLock(descriptor, operation | LOCK_NB))
            return true;
        if (errno != EWOULDBLOCK)
            return false;
        std::this_thread::sleep_for(std::chrono::milliseconds(wait));
        if (2 * wait >= milliseconds)
            return false;
    }
}

static int OpenUnderLock(const std::string& path, int flags)
{
    return platform::openLocked(path, flags | O_NONBLOCK, platform::FileLock::exclusive);
}

bool LIsFileLocked(const std::string& path)
{
    const int descriptor = OpenUnderLock(path, O_RDONLY);
    // A file that can't be opened for another reason, as when it is missing, counts as not locked.
    if (descriptor < 0)
        return errno == EWOULDBLOCK;
    close(descriptor);
    return false;
}

bool LTempFileLock::Acquire(const std::string& path)
{
    Release();
    m_path = LChangeExtension(path, ".lck");
    m_descriptor = OpenUnderLock(m_path, O_RDWR | O_CREAT | O_TRUNC);
    // When the lock file can't be made at all, this is true without a lock; the descriptor stays
    // negative, and Release does nothing.
    return m_descriptor >= 0 || errno != EWOULDBLOCK;
}

void LTempFileLock::Release()
{
    if (m_descriptor < 0)
        return;
    // Deleted while the lock is still held: after closing, another process might have locked the
    // file, and would lose it.
    unlink(m_path.c_str());
    close(m_descriptor);
    m_descriptor = -1;
}
