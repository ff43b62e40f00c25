#pragma once

#include <cstddef>
#include <cstdint>
#include <poll.h>
#include <span>
#include <vector>

inline constexpr uint32_t kNoTimeLimit = ~0u;

// An event that threads and sockets can wait for together. It stays set until Reset.
class LSignalObject {
public:
    LSignalObject();
    ~LSignalObject();
    LSignalObject(const LSignalObject&) = delete;
    LSignalObject& operator=(const LSignalObject&) = delete;

    void Set();
    void Reset();
    bool IsSet() const { return Wait(0); }
    bool Wait(uint32_t milliseconds) const; // true when it was set in time
    bool WaitEither(const LSignalObject& other, uint32_t milliseconds) const;

    int Descriptor() const { return m_read_end; } // readable while the signal is set

private:
    int m_read_end = -1;
    int m_write_end = -1;
};

// Signals, sockets and pipes to wait for at once.
class LPollSet {
public:
    // Each returns the entry's index for IsReady.
    size_t Add(const LSignalObject& signal) { return Add(signal.Descriptor(), POLLIN); }
    size_t Add(int descriptor, short events);
    void RemoveLast() { m_entries.pop_back(); }

    bool Wait(uint32_t milliseconds); // true when an entry is ready; an empty set is never ready and does not wait
    bool Test() { return Wait(0); }

    // After a wait: what is ready of this entry (a closed or broken one counts as ready).
    bool IsReady(size_t index) const { return m_entries[index].revents != 0; }
    short Events(size_t index) const { return m_entries[index].revents; }
    std::span<const pollfd> Entries() const { return m_entries; }

private:
    std::vector<pollfd> m_entries;
};
