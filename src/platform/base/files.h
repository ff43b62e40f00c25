#pragma once

#include "platform/base/descriptor.h"

#include <cstdint>
#include <functional>
#include <map>
#include <string>
#include <string_view>
#include <sys/types.h>

// Files that other processes may touch at the same time. What fails leaves the reason in errno.
namespace platform {

// flock, but a file system without locks, as shares of other computers may be, is no failure: nobody holds one there.
bool takeLock(int file, int operation);

enum class FileLock { none, shared, exclusive };

// Opens a file close-on-exec under a lock that it doesn't wait for: -1 with EWOULDBLOCK when another holds it. O_TRUNC
// empties the file only once the lock is held. The lock goes with the last copy of the descriptor.
int openLocked(const std::string& path, int flags, FileLock lock, mode_t mode = 0666);

// Waits until all that was written is on the disk. Some volumes can't be asked to, which is no failure.
bool flushToDisk(int file);

// The same for all that programs have written to the volume that holds the folder.
void flushVolume(const std::string& folder);

// Gives path a new content so that a reader sees the old one or the new one, never a mixture, even after a power cut.
// write fills a file beside it and answers whether that went well; otherwise, and on a full disk, path stays as it was.
// A link stays and its target is replaced; a device or pipe is written directly. A file that exists keeps its mode.
// Refused with EACCES: what this user couldn't open for writing, and what somebody else has put into a folder where
// everybody may write.
bool replaceAtomically(
    const std::string& path, const std::function<bool(int descriptor)>& write, mode_t mode_when_new = 0666);
bool replaceAtomically(const std::string& path, std::string_view content, mode_t mode_when_new = 0666);

// False when that would be refused, for those who have long work to do before. There may be nothing at path yet.
bool mayReplace(const std::string& path);

// The same for those who write bit by bit: a file that takes its name once it is finished. What is given up leaves
// nothing behind.
class NewFile {
public:
    NewFile() = default;
    NewFile(const std::string& path, mode_t mode); // takes the place of whatever has the name then, also of a link
    ~NewFile();
    NewFile(NewFile&&) = default;
    NewFile& operator=(NewFile&&) = delete;

    explicit operator bool() const { return bool(m_file); }
    int descriptor() const { return m_file.number(); }
    bool finish(bool flush = true);

private:
    std::string m_path;
    std::string m_beside; // the name until then
    std::string m_nameless;
    Descriptor m_file;
};

// Where the file system has no files without a name, as on most sticks and Windows disks, a killed program leaves what it
// has written beside its path, hidden and as large as a disc. This deletes it from the folder, unless it may be in use.
void deleteUnfinished(const std::string& folder);

// Follows a link, and keeps the mode of a file that exists. None when something other than a file has the name.
NewFile replacementOf(const std::string& path, mode_t mode_when_new = 0666);

// By name. Those that this user may not read are left out.
std::map<std::string, std::string> readExtendedAttributes(int file);

// Copies one file with its mode, times and extended attributes, a link as a link. An existing destination is replaced
// in one step, also a link, whose target stays as it is; on failure nothing is left behind. Without flush the copy
// reaches the disk some seconds later, which is much faster for many small files.
bool copyAll(const std::string& source, const std::string& destination, bool flush = true);

// Whoever reads a file in order to replace it holds this lock from before the reading on, or the change of another
// would be lost. It has a file of its own, "path.lock", and is waited for. Empty when there can be no such file.
Descriptor lockForChange(const std::string& path);

bool writeAll(int descriptor, std::string_view bytes);

// With those above it. True when the folder is there afterwards.
bool createFolders(const std::string& path, mode_t mode = 0777);

// Whether a file holds something though it tells a size of 0, as documents do that a server makes when they are read.
bool hidesSize(const std::string& path);

// Whether this user may read a file. Servers and virus scanners tell that only when it is opened.
bool mayRead(const std::string& path);

// Whether any program has the file open to write. Where the file system doesn't tell, it seems that none has.
bool isOpenToWrite(const std::string& path);

// What this user may still write to the volume that holds path, or would hold it once it exists; 0 when it can't be
// asked. Many shares of other computers don't know it themselves: they have no limit then.
uint64_t freeBytes(const std::string& path);

bool isWindowsShare(const std::string& path);   // that the system has mounted
bool keepsFileNumbers(const std::string& path); // the disk: on memory sticks and many shares they change any time

// How long a single file can be there: on FAT, as many sticks have it, less than 4 GB.
uint64_t largestFile(const std::string& path);

// Where the volume that holds path is mounted; empty when path doesn't exist.
std::string mountPoint(const std::string& path);

// Seconds since 1970; where the file system keeps no birth time, the last change of the content. 0 without the file.
int64_t birthTime(const std::string& path);

} // namespace platform
