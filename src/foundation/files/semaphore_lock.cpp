/*
 * Uses flock on a file named after the lock in the runtime folder. Each object opens the file
 * itself, which is why two objects in one process exclude each other too.
 */
#include "foundation/files/semaphore_lock.h"

#include "platform/base/folders.h"

#include <cerrno>
#include <chrono>
#include <fcntl.h>
#include <sys/file.h>
#include <thread>

LSemaphoreLock::LSemaphoreLock(const std::string& name)
    : m_file(open((platform::runtimeFolder() + "/" + name + ".lock").c_str(), O_RDWR | O_CREAT | O_CLOEXEC, 0600))
{
}

void LSemaphoreLock::Lock()
{
    // Only a signal leads to another try; with no file, repeating would never end.
    while (flock(m_file.number(), LOCK_EX) != 0 && errno == EINTR) {
    }
}

bool LSemaphoreLock::TryLockFor(uint32_t milliseconds)
{
    constexpr uint32_t kPause = 10;
    if (!m_file)
        return true; // as Lock does
    while (flock(m_file.number(), LOCK_EX | LOCK_NB) != 0) {
        if (errno != EWOULDBLOCK)
            return false;
        std::this_thread::sleep_for(std::chrono::milliseconds(kPause));
        // With 25 it tries at about 0, 10 and 20 ms, and gives up after 30.
        if (milliseconds <= kPause)
            return false;
        milliseconds -= kPause;
    }
    return true;
}

void LSemaphoreLock::Unlock()
{
    flock(m_file.number(), LOCK_UN);
}
