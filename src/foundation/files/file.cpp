/*
 * Reads, writes and replaces files over POSIX descriptors. LFile owns one descriptor and remembers
 * the errno of its first failure, which blocks later calls of Write and Flush and makes Close
 * answer false. LBufferedFile puts a block of 8192 bytes before an LFile, so its reader may stand
 * behind the place of the descriptor. The functions at the end take whole files, reading under a
 * shared lock and replacing through the platform's atomic helper.
 */
#include "foundation/files/file.h"

#include "foundation/files/file_locks.h"
#include "foundation/files/folders.h"
#include "foundation/files/paths.h"
#include "foundation/texts/encodings.h"
#include "platform/base/files.h"

#include <algorithm>
#include <cerrno>
#include <cstring>
#include <sys/stat.h>
#include <unistd.h>
#include <utility>

LFile::LFile(LFile&& other) noexcept
    : m_descriptor(std::exchange(other.m_descriptor, -1)), m_error(std::exchange(other.m_error, 0))
{
}

LFile& LFile::operator=(LFile&& other) noexcept
{
    if (this != &other) {
        Close();
        m_descriptor = std::exchange(other.m_descriptor, -1);
        m_error = std::exchange(other.m_error, 0);
    }
    return *this;
}

bool LFile::Open(const std::string& path, int flags, int mode)
{
    Attach(open(path.c_str(), flags | O_CLOEXEC, mode));
    return m_descriptor >= 0 || Fail();
}

void LFile::Attach(int descriptor)
{
    // Open passes a failed descriptor through here, and Fail then needs the errno of open, which
    // Close could overwrite. m_error is reset only after Close, which may set it.
    const int error = errno;
    Close();
    errno = error;
    m_descriptor = descriptor;
    m_error = 0;
}

// Keeps the first reason.
bool LFile::Fail()
{
    if (m_error == 0)
        m_error = errno;
    return false;
}

LFile LOpenToRead(const std::string& path)
{
    LFile file;
    file.Open(path, O_RDONLY | O_NONBLOCK);
    return file;
}

size_t LFile::Read(void* out, size_t byte_count)
{
    size_t done = 0;
    // read may give fewer bytes than asked or be interrupted, so it is repeated. A short result
    // means the end or a failure, which Error then shows.
    while (done < byte_count) {
        const ssize_t count = read(m_descriptor, static_cast<char*>(out) + done, byte_count - done);
        if (count > 0) {
            done += count;
        } else if (count == 0) {
            break;
        } else if (errno != EINTR) {
            Fail();
            break;
        }
    }
    return done;
}

std::string LFile::ReadAt(int64_t offset, size_t byte_count)
{
    std::string bytes(byte_count, '\0');
    bytes.resize(Seek(offset) ? Read(bytes.data(), byte_count) : 0);
    return bytes;
}

bool LFile::Write(const void* data, size_t byte_count)
{
    // Reads and seeks share m_error, so their failure stops writing too.
    if (m_error != 0)
        return false;
    return platform::writeAll(m_descriptor, {static_cast<const char*>(data), byte_count}) || Fail();
}

bool LFile::WriteLine(std::string_view text)
{
    std::string line(text);
    line += '\n';
    return WriteString(line);
}

LTaskResult LFile::WriteWithProgress(LTaskProgress& progress, const void* data, size_t byte_count)
{
    // Cancelling is noticed between pieces, and what was written by then stays: 25,000 bytes go
    // out as 10,240, 10,240 and 4,520.
    constexpr size_t kPiece = 10240;
    for (size_t done = 0; done < byte_count;) {
        if (progress.IsCancelled())
            return LTaskResult::Cancelled;
        const size_t piece = std::min(kPiece, byte_count - done);
        if (!Write(static_cast<const char*>(data) + done, piece))
            return LTaskResult::Failed;
        done += piece;
        progress.SetProgress(double(done) / byte_count);
    }
    return LTaskResult::Done;
}

bool LFile::ReadLine(std::string& line)
{
    line.clear();
    char c;
    while (Read(&c, 1) == 1) {
        if (c != '\r' && c != '\n') {
            line += c;
            continue;
        }
        // The other of the two belongs to the same line end. A pipe can't look ahead, and doesn't wait for it.
        char next;
        // pread leaves the position alone, so a byte that begins the next line is not lost. Two
        // equal bytes are two line ends: LF LF gives an empty line.
        if (pread(m_descriptor, &next, 1, Tell()) == 1 && next != c && (next == '\r' || next == '\n'))
            Seek(1, SEEK_CUR);
        return true;
    }
    // A last line without a line end still counts.
    return !line.empty();
}

bool LFile::Seek(int64_t offset, int whence)
{
    return lseek(m_descriptor, offset, whence) >= 0 || Fail();
}

int64_t LFile::Tell() const
{
    return lseek(m_descriptor, 0, SEEK_CUR);
}

int64_t LFile::Size() const
{
    struct stat facts;
    // Pipes and devices give -1, which LReadFileBytes refuses.
    return fstat(m_descriptor, &facts) == 0 && S_ISREG(facts.st_mode) ? facts.st_size : -1;
}

bool LFile::Flush()
{
    return m_error == 0 && (platform::flushToDisk(m_descriptor) || Fail());
}

bool LFile::Close()
{
    // The member is -1 before close runs, so the destructor or a second Close can't close a number
    // that has since gone to another file.
    if (m_descriptor >= 0 && close(std::exchange(m_descriptor, -1)) != 0)
        Fail();
    return m_error == 0;
}

bool LBufferedFile::Open(const std::string& path)
{
    m_position = m_filled = 0;
    return m_file.Open(path);
}

void LBufferedFile::Attach(int descriptor)
{
    m_position = m_filled = 0;
    m_file.Attach(descriptor);
}

size_t LBufferedFile::Read(void* out, size_t byte_count)
{
    char* const target = static_cast<char*>(out);
    size_t done = 0;
    while (done < byte_count) {
        if (m_position == m_filled) {
            // With the buffer used up, large requests go straight to the target: after 100
            // buffered bytes, the other 19,900 of 20,000 skip the copy.
            if (byte_count - done >= kBufferSize)
                return done + m_file.Read(target + done, byte_count - done);
            if (!Fill())
                break;
        }
        const size_t piece = std::min(byte_count - done, m_filled - m_position);
        memcpy(target + done, m_buffer + m_position, piece);
        m_position += piece;
        done += piece;
    }
    return done;
}

bool LBufferedFile::Fill()
{
    m_position = 0;
    m_filled = m_file.Read(m_buffer, kBufferSize);
    return m_filled > 0;
}

bool LBufferedFile::ReadLine(std::string& line)
{
    constexpr std::string_view kByteOrderMark = "\xEF\xBB\xBF"; // with which some editors begin each text
    if (m_filled == 0 && Fill() && std::string_view(m_buffer, m_filled).starts_with(kByteOrderMark))
        m_position = kByteOrderMark.size();
    line.clear();
    while (m_position < m_filled || Fill()) {
        const char* const start = m_buffer + m_position;
        const char* const end = m_buffer + m_filled;
        const char* const found = std::find_if(start, end, [](char c) { return c == '\r' || c == '\n'; });
        line.append(start, found);
        m_position += found - start;
        if (found == end)
            continue;
        ++m_position;
        // CR may be the last byte of a block, so its LF is looked for in the next. LF then CR ends
        // two lines here, unlike in LFile.
        if (*found == '\r' && (m_position < m_filled || Fill()) && m_buffer[m_position] == '\n')
            ++m_position;
        return true;
    }
    return !line.empty();
}

int64_t LBufferedFile::Tell() const
{
    // The descriptor stands at the end of the block: after 8192 bytes read and 100 taken, 8192 -
    // 8092 gives 100.
    return m_file.Tell() - int64_t(m_filled - m_position);
}

bool LBufferedFile::Seek(int64_t offset)
{
    if (offset < 0)
        return false;
    m_position = m_filled = 0;
    return m_file.Seek(offset);
}

bool LBufferedFile::Skip(int64_t delta)
{
    // A move within the block needs no system call, backwards too: at 100 of 8192, from -100 to
    // 8092.
    if (delta >= -int64_t(m_position) && delta <= int64_t(m_filled - m_position)) {
        m_position += delta;
        return true;
    }
    return Seek(Tell() + delta);
}

bool LReadFileBytes(const std::string& path, std::string& out)
{
    constexpr int64_t kLargest = 3'000'000'000;
    constexpr uint32_t kLockTime = 5000;
    out.clear();
    LFile file = LOpenToRead(path);
    if (!file.IsOpen() || !LLockFile(file.Descriptor(), LOCK_SH, kLockTime))
        return false;
    const int64_t size = file.Size();
    if (size < 0 || size > kLargest)
        return false;
    out.resize(size);
    // Fewer bytes than the size make the answer false, though out keeps what was read.
    out.resize(file.Read(out.data(), size));
    return int64_t(out.size()) == size;
}

static std::string TextFromUTF16(std::string_view bytes, bool big_endian)
{
    // An odd byte at the end is dropped.
    std::u16string units(bytes.size() / 2, 0);
    for (size_t i = 0; i < units.size(); ++i) {
        const uint8_t first = bytes[2 * i];
        const uint8_t second = bytes[2 * i + 1];
        units[i] = big_endian ? first << 8 | second : second << 8 | first;
    }
    return LUTF16ToUTF8(units);
}

bool LReadTextFile(const std::string& path, std::string& out)
{
    if (!LReadFileBytes(path, out))
        return false;
    if (out.starts_with("\xFF\xFE") || out.starts_with("\xFE\xFF"))
        out = TextFromUTF16(std::string_view(out).substr(2), out[0] == '\xFE');
    else if (out.starts_with("\xEF\xBB\xBF"))
        out.erase(0, 3);
    return true;
}

bool LReplaceFile(const std::string& path, std::string_view content)
{
    return platform::replaceAtomically(path, content);
}

bool LReplaceFile(const std::string& path, const std::function<bool(LFile& file)>& write)
{
    return platform::replaceAtomically(path, [&write](int descriptor) {
        LFile file;
        // LFile closes what it is given, so it gets a duplicate and the platform's descriptor
        // stays open. Close also reports a failed write that the callback passed over.
        file.Attach(fcntl(descriptor, F_DUPFD_CLOEXEC, 0));
        return write(file) && file.Close();
    });
}

std::string LFindReasonNotToWrite(const std::string& path, int error)
{
    // ENOENT usually means a missing folder; if the folder is there, the name itself was refused.
    const bool is_name = error == EINVAL || (error == ENOENT && LIsFolder(LGetFolderFromPath(path)));
    return is_name ? "This drive takes no such name" : strerror(error);
}
