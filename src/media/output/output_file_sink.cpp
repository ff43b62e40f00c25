#include "media/output/output_file_sink.h"

#include "platform/base/descriptor.h"

#include <cerrno>
#include <cstring>
#include <unistd.h>

static constexpr uint64_t kReportStep = 1 << 20;

OutputFileSink::OutputFileSink(const std::string& path, LNotifyAddress progress) : m_progress(std::move(progress))
{
    StartFile(path);
}

bool OutputFileSink::Check(bool is_good)
{
    if (!is_good && !HasFailed()) {
        const int error = m_current.Error() != 0 ? m_current.Error() : errno;
        m_failure_reason = "\"" + m_files.back().path + "\" can't be written: " + strerror(error) + ".";
    }
    return !HasFailed();
}

void OutputFileSink::Fail(const std::string& reason)
{
    if (!HasFailed())
        m_failure_reason = reason;
}

bool OutputFileSink::StartFile(const std::string& path)
{
    if (HasFailed() || !Check(m_current.Close())) // a full share may tell so only now
        return false;
    m_files.push_back({path, platform::replacementOf(path)});
    m_file_size = 0;
    if (!Check(bool(m_files.back().place)))
        return false;
    m_current.Attach(fcntl(m_files.back().place.descriptor(), F_DUPFD_CLOEXEC, 0));
    return Check(m_current.IsOpen());
}

bool OutputFileSink::Write(const void* data, size_t byte_count)
{
    if (HasFailed() || !Check(m_current.Write(data, byte_count)))
        return false;
    m_file_size += byte_count;
    CountBytes(byte_count);
    return true;
}

bool OutputFileSink::WriteAt(int64_t offset, const void* data, size_t byte_count)
{
    if (HasFailed())
        return false;
    const bool is_good = m_current.Seek(offset) && m_current.Write(data, byte_count) && m_current.Seek(m_file_size);
    return Check(is_good);
}

std::string OutputFileSink::GetOpenPath() const
{
    return platform::pathOfOpenFile(m_current.Descriptor());
}

void OutputFileSink::CountBytes(size_t byte_count)
{
    m_bytes_written += byte_count;
    if (!m_progress || m_bytes_written < m_bytes_reported + kReportStep)
        return;
    m_bytes_reported = m_bytes_written;
    LPostQueuedNotifyData(m_progress, kBytesWritten, &m_bytes_reported, sizeof m_bytes_reported);
}

bool OutputFileSink::Finish()
{
    if (HasFailed() || !Check(m_current.Close()))
        return false;
    for (size_t i = 0; i < m_files.size(); i++) {
        if (Check(m_files[i].place.finish()))
            continue;
        while (i > 0)
            unlink(m_files[--i].path.c_str());
        return false;
    }
    return true;
}
