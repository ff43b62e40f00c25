/*
 * Lets one process for each name take connections on a Unix socket in the user's runtime folder.
 * Open first takes the lock file, and only its holder replaces the socket; a process that finds
 * the lock taken connects to the holder instead. After Start, Run accepts connections and hands
 * those of the same user to OnConnection until Close stops it.
 */
#include "foundation/programs/pipe_listener.h"

#include "foundation/texts/format.h"
#include "foundation/threads/time_limit.h"
#include "platform/base/files.h"
#include "platform/base/folders.h"

#include <cerrno>
#include <cstring>
#include <fcntl.h>
#include <sys/socket.h>
#include <sys/stat.h>
#include <sys/un.h>

using platform::Descriptor;

std::string LGetPipePath(std::string_view name)
{
    return LFormat("%s/.spipe.%s", platform::runtimeFolder(), name);
}

// A path that does not fit is refused: cut, it would name another socket.
static bool MakeAddress(const std::string& path, sockaddr_un& address)
{
    address = {};
    address.sun_family = AF_UNIX;
    // A path as long as sun_path would leave no room for the closing zero, which the clearing
    // above has already put there.
    if (path.size() >= sizeof address.sun_path)
        return false;
    std::memcpy(address.sun_path, path.c_str(), path.size());
    return true;
}

Descriptor LConnectPipe(std::string_view name)
{
    sockaddr_un address;
    Descriptor connection(socket(AF_UNIX, SOCK_STREAM | SOCK_NONBLOCK | SOCK_CLOEXEC, 0));
    if (!MakeAddress(LGetPipePath(name), address) ||
        connect(connection.number(), reinterpret_cast<const sockaddr*>(&address), sizeof address) != 0)
        return {};
    return connection;
}

std::optional<pid_t> LFindOwnProcess(const Descriptor& connection)
{
    ucred other{};
    socklen_t size = sizeof other;
    // The kernel notes the other side's user and process itself, so neither depends on what that
    // side sends.
    if (getsockopt(connection.number(), SOL_SOCKET, SO_PEERCRED, &other, &size) != 0 || other.uid != geteuid())
        return std::nullopt;
    return other.pid;
}

bool LPipeListener::Open(std::string_view name, Descriptor& other)
{
    Close();
    m_path = LGetPipePath(name);
    // Each round takes the lock, reaches the listener, or waits 10 milliseconds, for five seconds
    // at most.
    for (const LTimeLimit limit(5000);;) {
        m_lock.reset(platform::openLocked(m_path + ".lock", O_RDWR | O_CREAT, platform::FileLock::exclusive, 0600));
        if (m_lock) {
            // Listen can fail with m_socket already set; Close then clears up and gives the lock
            // back to other processes.
            if (!Listen())
                Close();
            return bool(m_socket);
        }
        if (errno != EWOULDBLOCK)
            return false;
        other = LConnectPipe(name);
        if (other || limit.Remaining() == 0)
            return false;
        LNullTaskProgress().Wait(10); // whoever has the lock is just about to listen, or to end
    }
}

bool LPipeListener::Listen()
{
    sockaddr_un address;
    if (!MakeAddress(m_path, address))
        return false;
    // bind fails for a path that exists. Removing it is right only while the lock is held, as no
    // other listener can own it then.
    unlink(m_path.c_str()); // left by a process that was killed
    m_socket.reset(socket(AF_UNIX, SOCK_STREAM | SOCK_NONBLOCK | SOCK_CLOEXEC, 0));
    constexpr int kBacklog = 5;
    // The mode is set before listen, so nobody can connect while the file still has wider rights.
    return bind(m_socket.number(), reinterpret_cast<const sockaddr*>(&address), sizeof address) == 0 &&
           chmod(m_path.c_str(), 0600) == 0 && listen(m_socket.number(), kBacklog) == 0;
}

void LPipeListener::Close()
{
    // The order matters: the thread uses m_socket and must end first, and the path goes before the
    // lock. Otherwise the next holder could have bound its own socket there, and this would remove
    // it.
    StopAndWait();
    if (m_socket)
        unlink(m_path.c_str());
    m_socket.reset();
    m_lock.reset();
}

void LPipeListener::Run()
{
    LPollSet incoming;
    incoming.Add(m_socket.number(), POLLIN);
    while (WaitForPollSetForever(incoming) != LWaitResult::Cancelled) {
        Descriptor connection(accept4(m_socket.number(), nullptr, nullptr, SOCK_NONBLOCK | SOCK_CLOEXEC));
        if (connection) {
            if (LFindOwnProcess(connection))
                OnConnection(std::move(connection));
        } else if (errno != EAGAIN && errno != EINTR && errno != ECONNABORTED) {
            // The connection that couldn't be accepted keeps the socket readable, so without a
            // pause the loop would spin.
            Wait(200); // out of descriptors or memory: others may give some back
        }
    }
}
