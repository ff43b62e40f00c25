/*
 * Makes an event out of a pipe, so that poll can wait for it beside sockets: a byte in the pipe
 * means set, an empty pipe means not set. Waiting reads nothing, so one Set wakes everyone who
 * waits, and the event stays set until Reset drains the pipe.
 */
#include "foundation/threads/signal.h"

#include <algorithm>
#include <cerrno>
#include <chrono>
#include <climits>
#include <fcntl.h>
#include <unistd.h>

namespace {

// True when an entry is ready in time. An interruption by the system does not end the wait.
bool Poll(std::span<pollfd> entries, uint32_t milliseconds)
{
    using namespace std::chrono;
    const auto end = steady_clock::now() + std::chrono::milliseconds(milliseconds);
    int64_t left = milliseconds;
    while (true) {
        // poll takes an int, and -1 means no limit. A longer time is waited for in several rounds:
        // of 3,000,000,000 milliseconds the first covers 2,147,483,647.
        const int timeout = milliseconds == kNoTimeLimit ? -1 : int(std::min<int64_t>(left, INT_MAX));
        const int result = poll(entries.data(), entries.size(), timeout);
        if (result > 0)
            return true;
        if (result < 0 && errno != EINTR) {
            // After a failed poll the entries may still hold the answers of an earlier one, and
            // IsReady would report those.
            for (pollfd& entry : entries)
                entry.revents = 0;
            return false;
        }
        if (milliseconds != kNoTimeLimit) {
            left = ceil<std::chrono::milliseconds>(end - steady_clock::now()).count();
            if (left <= 0)
                return false;
        }
    }
}

} // namespace

LSignalObject::LSignalObject()
{
    int ends[2];
    // Both ends stay -1 then, and poll passes over negative descriptors, so the signal never
    // becomes ready.
    if (pipe(ends) != 0)
        return;
    for (int end : ends) {
        // Programs that are started do not inherit the pipe.
        fcntl(end, F_SETFD, FD_CLOEXEC);
        // Keeps Set from hanging on a full pipe, and lets the loop in Reset end when the pipe is
        // empty.
        fcntl(end, F_SETFL, O_NONBLOCK);
    }
    m_read_end = ends[0];
    m_write_end = ends[1];
}

LSignalObject::~LSignalObject()
{
    if (m_read_end >= 0) {
        close(m_read_end);
        close(m_write_end);
    }
}

void LSignalObject::Set()
{
    // A full pipe is as good as set.
    [[maybe_unused]] const ssize_t written = write(m_write_end, "", 1);
}

void LSignalObject::Reset()
{
    // Each Set may have left a byte, so reading goes on until nothing is left.
    char bytes[256];
    ssize_t count;
    do
        count = read(m_read_end, bytes, sizeof bytes);
    while (count > 0 || (count < 0 && errno == EINTR));
}

bool LSignalObject::Wait(uint32_t milliseconds) const
{
    pollfd entry = {m_read_end, POLLIN, 0};
    return Poll({&entry, 1}, milliseconds);
}

bool LSignalObject::WaitEither(const LSignalObject& other, uint32_t milliseconds) const
{
    pollfd entries[] = {{m_read_end, POLLIN, 0}, {other.m_read_end, POLLIN, 0}};
    return Poll(entries, milliseconds);
}

size_t LPollSet::Add(int descriptor, short events)
{
    m_entries.push_back({descriptor, events, 0});
    return m_entries.size() - 1;
}

bool LPollSet::Wait(uint32_t milliseconds)
{
    return !m_entries.empty() && Poll(m_entries, milliseconds);
}
