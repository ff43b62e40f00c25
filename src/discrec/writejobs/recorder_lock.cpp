#include "discrec/writejobs/recorder_lock.h"

#include "foundation/files/file_locks.h"
#include "foundation/files/paths.h"
#include "foundation/texts/format.h"
#include "platform/base/files.h"
#include "platform/base/folders.h"

#include <cerrno>
#include <cstdlib>
#include <fcntl.h>
#include <mutex>
#include <set>
#include <sys/stat.h>
#include <unistd.h>

static std::mutex g_lock;
static std::multiset<std::string> g_ours; // devices

// The same for all users: the system may start a script at night.
static std::string PathOfLock(const std::string& device)
{
    const std::string folder = std::getenv("ORVELLE_HOME") ? platform::runtimeFolder() : "/tmp";
    return LFormat("%s/orvelle-%s.lck", folder, LGetFileNameFromPath(device));
}

// A killed program of somebody else may have left the file, which can only be read then.
static platform::Descriptor Lock(const std::string& path)
{
    const auto open = [&path](int flags) {
        return platform::Descriptor(
            platform::openLocked(path, flags | O_NOFOLLOW | O_NONBLOCK, platform::FileLock::exclusive, 0644));
    };
    platform::Descriptor file = open(0);
    if (file || errno != ENOENT)
        return file;
    file = open(O_CREAT);
    if (file)
        fchmod(file.number(), 0644); // whatever the person's own files get
    return file;
}

RecorderLock::RecorderLock(const std::string& device) : m_device(device)
{
    const std::lock_guard guard(g_lock);
    m_is_ours = g_ours.contains(device);
    constexpr int kMostAttempts = 100; // others take it for a moment when they look
    for (int i = 0; !m_is_ours && i < kMostAttempts; i++) {
        if (i > 0)
            usleep(1000);
        m_file = Lock(PathOfLock(device));
        m_is_ours = m_file || errno != EWOULDBLOCK;
    }
    if (m_is_ours)
        g_ours.insert(device);
}

RecorderLock::~RecorderLock()
{
    const std::lock_guard guard(g_lock);
    if (m_file)
        unlink(PathOfLock(m_device).c_str());
    if (m_is_ours)
        g_ours.erase(g_ours.find(m_device));
}

bool RecorderLock::IsHeldByOther(const std::string& device)
{
    const std::lock_guard guard(g_lock);
    return !g_ours.contains(device) && LIsFileLocked(PathOfLock(device));
}
