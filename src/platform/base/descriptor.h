#pragma once

#include <string>
#include <unistd.h>
#include <utility>

namespace platform {

// An open file descriptor, closed when its owner goes.
class Descriptor {
public:
    Descriptor() = default;
    explicit Descriptor(int number) : m_number(number) {}
    Descriptor(Descriptor&& other) noexcept : m_number(other.release()) {}
    Descriptor& operator=(Descriptor&& other) noexcept
    {
        reset(other.release());
        return *this;
    }
    ~Descriptor() { reset(); }

    explicit operator bool() const { return m_number >= 0; }
    int number() const { return m_number; }
    int release() { return std::exchange(m_number, -1); }
    void reset(int number = -1)
    {
        if (const int old = std::exchange(m_number, number); old >= 0)
            ::close(old);
    }

private:
    int m_number = -1;
};

// Where whoever wants a path finds an open file, as long as it is open.
inline std::string pathOfOpenFile(int descriptor)
{
    return "/proc/self/fd/" + std::to_string(descriptor);
}

} // namespace platform
