#include "services/run_marker.h"

#include "foundation/files/standard_folders.h"

#include <cstdlib>
#include <sys/file.h>
#include <sys/time.h>
#include <unistd.h>

namespace {

struct Start {
    int64_t seconds;
    uint64_t milliseconds; // of the same moment, in 32 bits
};

Start Now()
{
    timeval now;
    gettimeofday(&now, nullptr);
    return {now.tv_sec, uint32_t(now.tv_sec * 1000 + now.tv_usec / 1000)};
}

// Whether both clocks have gone on alike since then. The file of another program, or a part of one, doesn't.
bool IsTrue(const Start& start)
{
    constexpr int32_t kTolerance = 2000;
    const Start now = Now();
    const auto expected = uint32_t(start.milliseconds + uint64_t(now.seconds - start.seconds) * 1000);
    const auto difference = int32_t(uint32_t(now.milliseconds) - expected);
    return difference > -kTolerance && difference < kTolerance;
}

std::string UserName()
{
    for (const char* variable : {"LOGNAME", "USER"})
        if (const char* const name = getenv(variable); name && *name)
            return name;
    return "";
}

} // namespace

LRunMarker::LRunMarker() : m_path(LGetCachesFolder() + "/_orvelle_rl_" + UserName()) {}

std::optional<int64_t> LRunMarker::Check()
{
    Remove();
    LFile file;
    if (!file.Open(m_path, O_RDWR | O_CREAT | O_NOFOLLOW, 0600) || flock(file.Descriptor(), LOCK_EX | LOCK_NB) != 0)
        return std::nullopt; // another instance runs
    Start start;
    std::optional<int64_t> left;
    if (file.Read(&start, sizeof start) == sizeof start && IsTrue(start))
        left = start.seconds;
    start = Now();
    m_file = std::move(file);
    if (m_file.Seek(0))
        m_file.Write(&start, sizeof start);
    return left;
}

void LRunMarker::Remove()
{
    if (m_file.IsOpen())
        unlink(m_path.c_str());
    m_file.Close();
}
