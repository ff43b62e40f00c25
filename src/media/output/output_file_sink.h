#pragma once

#include "foundation/files/file.h"
#include "foundation/threads/notifications.h"
#include "platform/base/files.h"

#include <cstdint>
#include <deque>
#include <string>

// The file that a film is written into, or several: a long one on a DVD has parts, a clip on a Blu-ray disc a
// description. They take their names together once all is finished; what is given up leaves nothing behind, whatever
// ended the program.
//
// A failure is remembered, and nothing is written after it.
class OutputFileSink {
public:
    static constexpr int32_t kBytesWritten = 500; // posted for each further MiB, with the count as 64 bits

    explicit OutputFileSink(const std::string& path, LNotifyAddress progress = nullptr);

    bool Write(const void* data, size_t byte_count);                   // at the end of the current file
    bool WriteAt(int64_t offset, const void* data, size_t byte_count); // over what is there
    bool StartFile(const std::string& path);                           // what has been written so far stays as it is

    void Fail(const std::string& reason); // what is written can't become a film

    // Once it is on the disk: a full share may tell so only then, and the film would be burned with gaps.
    bool Finish();

    bool HasFailed() const { return !m_failure_reason.empty(); }
    const std::string& GetFailureReason() const { return m_failure_reason; } // names the file

    std::string GetOpenPath() const; // under which the current file can be read before it has its name
    int64_t GetFileSize() const { return m_file_size; }          // of the current file
    uint64_t GetBytesWritten() const { return m_bytes_written; } // to all of them

private:
    struct File {
        std::string path;
        platform::NewFile place;
    };

    bool Check(bool is_good);
    void CountBytes(size_t byte_count);

    std::deque<File> m_files; // the last is the current one
    LFile m_current;
    int64_t m_file_size = 0;
    std::string m_failure_reason;

    LNotifyAddress m_progress;
    uint64_t m_bytes_written = 0;
    uint64_t m_bytes_reported = 0;
};
