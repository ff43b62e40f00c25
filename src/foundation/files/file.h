#pragma once

#include "foundation/threads/task_progress.h"

#include <cstddef>
#include <cstdint>
#include <fcntl.h>
#include <functional>
#include <string>
#include <string_view>

// An open file. A write that fails once stays failed: Close then answers false, whatever came after it.
class LFile {
public:
    LFile() = default;
    ~LFile() { Close(); }
    LFile(LFile&& other) noexcept;
    LFile& operator=(LFile&& other) noexcept;

    bool Open(const std::string& path, int flags = O_RDONLY, int mode = 0666); // close-on-exec
    void Attach(int descriptor);
    bool IsOpen() const { return m_descriptor >= 0; }
    int Descriptor() const { return m_descriptor; }
    int Error() const { return m_error; } // errno of the first failure, 0 when there was none

    size_t Read(void* out, size_t byte_count); // fewer at the end of the file
    std::string ReadAt(int64_t offset, size_t byte_count);
    bool Write(const void* data, size_t byte_count);
    bool WriteString(std::string_view text) { return Write(text.data(), text.size()); }
    bool WriteLine(std::string_view text);
    LTaskResult WriteWithProgress(LTaskProgress& progress, const void* data, size_t byte_count);

    // CR, LF or both end a line. False at the end of the file.
    bool ReadLine(std::string& line);

    bool Seek(int64_t offset, int whence = SEEK_SET);
    int64_t Tell() const;
    int64_t Size() const; // -1 when unknown
    bool Flush();         // to the disk itself
    bool Close();

private:
    bool Fail();

    int m_descriptor = -1;
    int m_error = 0;
};

// A named pipe is opened at once, too, though nobody writes to it yet.
LFile LOpenToRead(const std::string& path);

// Reads a file in blocks, for those who take it in small pieces.
class LBufferedFile {
public:
    bool Open(const std::string& path);
    void Attach(int descriptor); // reads from where that stands
    bool IsOpen() const { return m_file.IsOpen(); }
    int64_t Size() const { return m_file.Size(); }
    int Error() const { return m_file.Error(); }

    size_t Read(void* out, size_t byte_count);
    bool ReadLine(std::string& line);
    int64_t Tell() const;
    bool Seek(int64_t offset);
    bool Skip(int64_t delta);

private:
    static constexpr size_t kBufferSize = 8192;

    bool Fill();

    LFile m_file;
    char m_buffer[kBufferSize];
    size_t m_position = 0;
    size_t m_filled = 0;
};

// Whole files. LReadTextFile gives UTF-8, whatever byte-order mark the file begins with.
bool LReadFileBytes(const std::string& path, std::string& out);
bool LReadTextFile(const std::string& path, std::string& out);

// Writes a file so that a reader sees the old content or the new, never a mixture. When write answers false or the disk
// is full, the old file stays.
bool LReplaceFile(const std::string& path, std::string_view content);
bool LReplaceFile(const std::string& path, const std::function<bool(LFile& file)>& write);

// Why a file could not be made or replaced, for people. Memory sticks refuse names with ":" or "?" in words that don't
// tell it.
std::string LFindReasonNotToWrite(const std::string& path, int error);
