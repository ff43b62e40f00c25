#include "platform/base/files.h"

#include "platform/base/system_facts.h"
#include "platform/base/volumes.h"

#include <algorithm>
#include <cerrno>
#include <climits>
#include <csignal>
#include <cstdlib>
#include <cstring>
#include <fcntl.h>
#include <filesystem>
#include <linux/magic.h>
#include <memory>
#include <random>
#include <sys/file.h>
#include <sys/stat.h>
#include <sys/statfs.h>
#include <sys/xattr.h>
#include <unistd.h>

namespace platform {

namespace {

bool sameFile(const struct stat& a, const struct stat& b)
{
    return a.st_dev == b.st_dev && a.st_ino == b.st_ino;
}

std::string parentOf(const std::string& path)
{
    const size_t slash = path.rfind('/');
    if (slash == std::string::npos)
        return ".";
    return slash == 0 ? "/" : path.substr(0, slash);
}

// The path itself, or what it leads to where it names a link to something that exists.
std::string followLink(const std::string& path)
{
    const std::unique_ptr<char, void (*)(void*)> real(realpath(path.c_str(), nullptr), free);
    return real ? real.get() : path;
}

// Whether somebody else has put it into a folder where everybody may write. The system neither follows such links nor
// writes into such files when it is to make a new one.
bool isOfStranger(const struct stat& facts, const std::string& folder)
{
    constexpr mode_t kShared = S_ISVTX | S_IWOTH;
    struct stat place;
    return facts.st_uid != geteuid() && stat(folder.c_str(), &place) == 0 && (place.st_mode & kShared) == kShared &&
           facts.st_uid != place.st_uid;
}

// Where a path leads whose content is to be replaced, or the path itself when that is nowhere. Empty: this user may not
// do that.
std::string findTarget(const std::string& path)
{
    constexpr int kMostLinks = 40;
    std::string target = path;
    for (int i = 0; i < kMostLinks; ++i) {
        const Descriptor named(open(target.c_str(), O_PATH | O_NOFOLLOW | O_CLOEXEC));
        struct stat facts;
        if (!named || fstat(named.number(), &facts) != 0)
            return path;
        if (isOfStranger(facts, parentOf(target))) {
            errno = EACCES;
            return {};
        }
        if (!S_ISLNK(facts.st_mode))
            return access(target.c_str(), W_OK) == 0 ? target : std::string();
        char link[PATH_MAX];
        const std::string_view next(link, std::max<ssize_t>(readlinkat(named.number(), "", link, sizeof link), 0));
        target = (next.starts_with('/') ? "" : parentOf(target) + "/") + std::string(next);
    }
    errno = ELOOP;
    return {};
}

// About the volume that holds path, or would hold it once it exists.
bool askVolume(const std::string& path, struct statfs& volume)
{
    std::string existing = path.empty() ? "/" : path;
    while (statfs(existing.c_str(), &volume) != 0) {
        const bool is_hidden = errno == EACCES; // who writes there is told of that, and not of missing space
        if ((errno != ENOENT && errno != ENOTDIR && !is_hidden) || existing == "/" || existing == ".")
            return false;
        existing = parentOf(existing);
    }
    return true;
}

// Of files that are about to replace others. Each person knows only of his own whether they are in use: on a share
// nobody sees who else has them open.
std::string unfinishedPrefix()
{
    const uint32_t person = uint32_t(std::hash<std::string>()(std::to_string(geteuid())));
    return ".orvelle-" + std::to_string(computerNumber() ^ person) + "-";
}

// A name in the folder of a file that is about to be replaced. Nobody else has it: in containers every program may have
// the same process number, and some may share the folder.
std::string nameBeside(const std::string& path)
{
    std::random_device random;
    return parentOf(path) + "/" + unfinishedPrefix() + std::to_string(uint64_t(random()) << 32 | random());
}

// Nothing is left of it, however the program ends, unless it gets a name. None where the system can't do that.
Descriptor createNameless(const std::string& folder, mode_t mode)
{
    Descriptor file(open(folder.c_str(), O_WRONLY | O_TMPFILE | O_CLOEXEC, mode));
    if (file && access(pathOfOpenFile(file.number()).c_str(), F_OK) != 0)
        file.reset();
    return file;
}

// Makes the name in the folder as durable as the file. Not every file system can, and the file is good without it.
bool flushFolderOf(const std::string& path)
{
    const Descriptor folder(open(parentOf(path).c_str(), O_RDONLY | O_DIRECTORY | O_CLOEXEC));
    return !folder || fsync(folder.number()) == 0 || errno != EIO;
}

bool isOnFat(const std::string& path)
{
    struct statfs volume;
    return askVolume(path, volume) && volume.f_type == MSDOS_SUPER_MAGIC;
}

// While a program of this computer has a file of a Windows share open, many kernels delete it and then refuse its name
// to the one that was to take its place. Under another name it can go.
bool renameOver(const std::string& beside, const std::string& path)
{
    if (!isWindowsShare(path))
        return rename(beside.c_str(), path.c_str()) == 0;
    const std::string old = parentOf(path) + "/old" + beside.substr(beside.rfind('-')); // found if we are killed now
    const bool is_aside = rename(path.c_str(), old.c_str()) == 0;
    if (!is_aside && errno != ENOENT)
        return false;
    const bool is_replaced = rename(beside.c_str(), path.c_str()) == 0;
    const int error = errno;
    if (is_aside)
        is_replaced ? unlink(old.c_str()) : rename(old.c_str(), path.c_str());
    errno = error;
    return is_replaced;
}

// Nobody is told when the last part of a file didn't fit on the disk of an FTP server, or when a cloud refused it as
// too large. Only under another name the file has the size that is there. Such a name is given to it.
bool hasArrived(std::string& beside, off_t size)
{
    if (!isOnFtpServer(beside) && !isOnWebDavServer(beside))
        return true;
    const std::string closed = nameBeside(beside);
    if (rename(beside.c_str(), closed.c_str()) != 0) {
        if (errno == ENOENT) // would be told of the file that is to be made
            errno = EIO;
        return false;
    }
    beside = closed;
    struct statx facts;
    if (statx(AT_FDCWD, beside.c_str(), AT_STATX_FORCE_SYNC, STATX_SIZE, &facts) == 0 && off_t(facts.stx_size) == size)
        return true;
    errno = EIO;
    return false;
}

// Gives what was made under a new name the path's own, or deletes it when it isn't good. writer: may still have it
// open. Where Windows keeps the files, as for virtual machines, no open one is renamed or deleted.
bool takeName(const std::string& beside, const std::string& path, bool good, Descriptor* writer = nullptr)
{
    if (good && renameOver(beside, path))
        return true;
    int error = errno;
    if (writer)
        writer->reset();
    if (good && (error == ETXTBSY || error == EBUSY)) {
        if (renameOver(beside, path))
            return true;
        error = errno;
    }
    unlink(beside.c_str());
    errno = error;
    return false;
}

// Shares of other computers may have no modes. A file is good without: it stays as private as it was made.
void setMode(int file, mode_t mode)
{
    [[maybe_unused]] const int set = fchmod(file, mode);
}

bool copyData(int from, int to)
{
    ssize_t count;
    while ((count = copy_file_range(from, nullptr, to, nullptr, 1 << 30, 0)) > 0) {
    }
    // What the kernel can't copy by itself, as between some file systems, goes through memory.
    constexpr size_t kBlock = 1 << 18;
    const auto buffer = std::make_unique_for_overwrite<char[]>(kBlock);
    while ((count = read(from, buffer.get(), kBlock)) > 0 || (count < 0 && errno == EINTR)) {
        if (count > 0 && !writeAll(to, {buffer.get(), size_t(count)}))
            return false;
    }
    return count == 0;
}

// As far as the target's file system and our rights allow.
void copyExtendedAttributes(int from, int to)
{
    for (const auto& [name, value] : readExtendedAttributes(from))
        fsetxattr(to, name.c_str(), value.data(), value.size(), 0);
}

bool copyRegularFile(const std::string& source, const std::string& target, bool flush)
{
    const Descriptor from(open(source.c_str(), O_RDONLY | O_CLOEXEC | O_NOFOLLOW));
    struct stat facts;
    if (!from || fstat(from.number(), &facts) != 0)
        return false;
    NewFile copy(target, 0600);
    const int to = copy.descriptor();
    if (!copy || !copyData(from.number(), to))
        return false;
    copyExtendedAttributes(from.number(), to);
    // A program that runs with its owner's rights must not do so for another owner.
    const bool same_owner = fchown(to, facts.st_uid, facts.st_gid) == 0;
    const timespec times[] = {facts.st_atim, facts.st_mtim};
    setMode(to, facts.st_mode & (same_owner ? 07777 : 0777));
    return futimens(to, times) == 0 && copy.finish(flush);
}

bool copyLink(const std::string& source, const struct stat& facts, const std::string& target, bool flush)
{
    char leads_to[PATH_MAX];
    const ssize_t size = readlink(source.c_str(), leads_to, sizeof leads_to - 1);
    if (size < 0)
        return false;
    leads_to[size] = '\0';
    const std::string beside = nameBeside(target);
    const timespec times[] = {facts.st_atim, facts.st_mtim};
    return symlink(leads_to, beside.c_str()) == 0 &&
           takeName(beside, target, utimensat(AT_FDCWD, beside.c_str(), times, AT_SYMLINK_NOFOLLOW) == 0) &&
           (!flush || flushFolderOf(target));
}

// False also when the file system doesn't tell; errno is EAGAIN when there is one.
bool hasNoWriter(const std::string& path)
{
    const Descriptor file(open(path.c_str(), O_RDONLY | O_NONBLOCK | O_NOCTTY | O_CLOEXEC));
    if (!file)
        return false;
    fcntl(file.number(), F_SETSIG, SIGURG); // whoever opens it right now would else end this program by SIGIO
    return fcntl(file.number(), F_SETLEASE, F_RDLCK) == 0 && fcntl(file.number(), F_SETLEASE, F_UNLCK) == 0;
}

// A disk that was pulled out while a file got its name may show it under the old one, too, and loses its content with
// either. On memory sticks, where each name has a number of its own, only size and time tell. On NTFS the new name may
// not answer.
bool hasSecondName(const std::filesystem::path& path)
{
    struct stat facts, other;
    if (stat(path.c_str(), &facts) != 0)
        return true;
    std::error_code error;
    for (std::filesystem::directory_iterator entry(path.parent_path(), error), end; !error && entry != end;
         entry.increment(error)) {
        if (entry->path() == path)
            continue;
        if (lstat(entry->path().c_str(), &other) != 0 ||
            (S_ISREG(other.st_mode) && other.st_size == facts.st_size && other.st_mtim.tv_sec == facts.st_mtim.tv_sec &&
                other.st_mtim.tv_nsec == facts.st_mtim.tv_nsec))
            return true;
    }
    return bool(error);
}

} // namespace

std::map<std::string, std::string> readExtendedAttributes(int file)
{
    std::map<std::string, std::string> attributes;
    if (flistxattr(file, nullptr, 0) <= 0)
        return attributes;
    std::string names(XATTR_LIST_MAX, '\0');
    const ssize_t size = flistxattr(file, names.data(), names.size());
    std::string value(XATTR_SIZE_MAX, '\0');
    for (ssize_t start = 0; start < size; start += strlen(&names[start]) + 1) {
        const ssize_t value_size = fgetxattr(file, &names[start], value.data(), value.size());
        if (value_size >= 0)
            attributes[&names[start]] = value.substr(0, value_size);
    }
    return attributes;
}

bool flushToDisk(int file)
{
    // Some encrypted folders can't find a file any more that has lost its name.
    return fsync(file) == 0 || errno == EINVAL || errno == EOPNOTSUPP || errno == ENOENT;
}

void flushVolume(const std::string& folder)
{
    if (const Descriptor volume(open(folder.c_str(), O_RDONLY | O_DIRECTORY | O_CLOEXEC)); volume)
        syncfs(volume.number());
}

bool takeLock(int file, int operation)
{
    return flock(file, operation) == 0 || errno == ENOLCK || errno == EOPNOTSUPP;
}

int openLocked(const std::string& path, int flags, FileLock lock, mode_t mode)
{
    for (;;) {
        Descriptor file(open(path.c_str(), (flags & ~O_TRUNC) | O_CLOEXEC, mode));
        struct stat opened;
        if (!file || fstat(file.number(), &opened) != 0)
            return -1;
        if (lock != FileLock::none) {
            if (!takeLock(file.number(), (lock == FileLock::shared ? LOCK_SH : LOCK_EX) | LOCK_NB))
                return -1;
            // Whoever held the lock before may have deleted or replaced the file.
            struct stat named;
            if (stat(path.c_str(), &named) != 0 || !sameFile(opened, named))
                continue;
        }
        if ((flags & O_TRUNC) && S_ISREG(opened.st_mode) && ftruncate(file.number(), 0) != 0)
            return -1;
        return file.release();
    }
}

Descriptor lockForChange(const std::string& path)
{
    Descriptor lock(open((path + ".lock").c_str(), O_RDWR | O_CREAT | O_CLOEXEC, 0600));
    while (lock && !takeLock(lock.number(), LOCK_EX)) {
        if (errno != EINTR)
            lock.reset();
    }
    return lock;
}

bool writeAll(int descriptor, std::string_view bytes)
{
    while (!bytes.empty()) {
        const ssize_t written = write(descriptor, bytes.data(), bytes.size());
        if (written > 0)
            bytes.remove_prefix(written);
        else if (written == 0 || errno != EINTR)
            return false;
    }
    return true;
}

NewFile::NewFile(const std::string& path, mode_t mode)
    : m_path(path), m_beside(nameBeside(path)), m_file(createNameless(parentOf(path), mode))
{
    if (m_file)
        m_nameless = pathOfOpenFile(m_file.number());
    else
        m_file.reset(open(m_beside.c_str(), O_WRONLY | O_CREAT | O_EXCL | O_CLOEXEC, mode));
}

NewFile::~NewFile()
{
    const int error = errno;
    if (m_file && m_nameless.empty()) {
        m_file.reset();
        unlink(m_beside.c_str());
    }
    errno = error;
}

bool NewFile::finish(bool flush)
{
    Descriptor writer(fcntl(m_file.number(), F_DUPFD_CLOEXEC, 0)); // deleteUnfinished spares what has one
    // On FAT the name leads to nothing new until the file is flushed under it. What it led to before stays on the disk
    // that long, because it is still open.
    Descriptor old(flush && isOnFat(m_path) ? open(m_path.c_str(), O_PATH | O_CLOEXEC) : -1);
    const bool good = (!flush || flushToDisk(m_file.number())) &&
                      (m_nameless.empty() ||
                          linkat(AT_FDCWD, m_nameless.c_str(), AT_FDCWD, m_beside.c_str(), AT_SYMLINK_FOLLOW) == 0);
    struct stat written = {};
    fstat(writer.number(), &written);
    const bool is_whole = close(m_file.release()) == 0 && good && hasArrived(m_beside, written.st_size);
    if (!takeName(m_beside, m_path, is_whole, &writer))
        return false;
    if (!flush)
        return true;
    const bool is_flushed = !writer || flushToDisk(writer.number());
    old.reset(); // the folder's flush then frees its space, too
    return is_flushed && flushFolderOf(m_path);
}

void deleteUnfinished(const std::string& folder)
{
    const std::string prefix = unfinishedPrefix();
    std::error_code error;
    for (std::filesystem::directory_iterator entry(folder, error), end; !error && entry != end;
         entry.increment(error)) {
        std::error_code none;
        const std::filesystem::path& path = entry->path();
        if (path.filename().native().starts_with(prefix) &&
            entry->symlink_status(none).type() == std::filesystem::file_type::regular && hasNoWriter(path) &&
            !hasSecondName(path))
            unlink(path.c_str());
    }
}

bool mayReplace(const std::string& path)
{
    const std::string target = findTarget(path);
    if (target.empty())
        return false;
    // Memory sticks take no ":" or "?", encrypted folders no long names. They tell so only when the file is to be made.
    Descriptor made(open(target.c_str(), O_WRONLY | O_CREAT | O_EXCL | O_CLOEXEC, 0600));
    if (!made)
        return errno == EEXIST;
    made.reset();
    unlink(target.c_str());
    return true;
}

NewFile replacementOf(const std::string& path, mode_t mode_when_new)
{
    const std::string target = findTarget(path);
    if (target.empty())
        return {};
    struct stat old;
    if (stat(target.c_str(), &old) != 0)
        return NewFile(target, mode_when_new);
    if (!S_ISREG(old.st_mode)) {
        errno = EEXIST;
        return {};
    }
    NewFile file(target, 0600);
    if (file) {
        // Only root can keep the owner of a foreign file; for others it becomes theirs.
        [[maybe_unused]] const int kept = fchown(file.descriptor(), old.st_uid, old.st_gid);
        setMode(file.descriptor(), old.st_mode & 0777);
    }
    return file;
}

bool replaceAtomically(const std::string& path, const std::function<bool(int descriptor)>& write, mode_t mode_when_new)
{
    struct stat old;
    if (stat(path.c_str(), &old) == 0 && !S_ISREG(old.st_mode)) {
        Descriptor device(mayReplace(path) ? open(path.c_str(), O_WRONLY | O_CLOEXEC) : -1);
        return device && write(device.number()) && close(device.release()) == 0;
    }
    NewFile file = replacementOf(path, mode_when_new);
    return file && write(file.descriptor()) && file.finish();
}

bool replaceAtomically(const std::string& path, std::string_view content, mode_t mode_when_new)
{
    return replaceAtomically(
        path, [content](int descriptor) { return writeAll(descriptor, content); }, mode_when_new);
}

bool createFolders(const std::string& path, mode_t mode)
{
    int failed = mkdir(path.c_str(), mode);
    if (failed && errno == ENOENT && !path.empty() && createFolders(parentOf(path), mode))
        failed = mkdir(path.c_str(), mode);
    struct stat there;
    return !failed || (errno == EEXIST && stat(path.c_str(), &there) == 0 && S_ISDIR(there.st_mode));
}

bool copyAll(const std::string& source, const std::string& destination, bool flush)
{
    struct stat facts;
    if (lstat(source.c_str(), &facts) != 0)
        return false;
    if (S_ISREG(facts.st_mode))
        return copyRegularFile(source, destination, flush);
    if (!S_ISLNK(facts.st_mode)) {
        errno = S_ISDIR(facts.st_mode) ? EISDIR : EOPNOTSUPP;
        return false;
    }
    // A link that takes the place of the file it leads to would lead to itself, and the file would be lost.
    if (followLink(source) == followLink(destination)) {
        errno = EEXIST;
        return false;
    }
    return copyLink(source, facts, destination, flush);
}

bool hidesSize(const std::string& path)
{
    struct stat facts;
    char byte;
    const Descriptor file(open(path.c_str(), O_RDONLY | O_NONBLOCK | O_NOCTTY | O_CLOEXEC));
    return file && fstat(file.number(), &facts) == 0 && S_ISREG(facts.st_mode) && facts.st_size == 0 &&
           read(file.number(), &byte, 1) > 0;
}

bool mayRead(const std::string& path)
{
    // What GNOME shows of cameras and of other servers than these is fetched whole as soon as it is opened.
    const bool is_fetched = path.find("/gvfs/") != path.npos && path.find("/gvfs/smb-share:") == path.npos &&
                            path.find("/gvfs/sftp:") == path.npos;
    if (access(path.c_str(), R_OK) != 0)
        return false;
    return is_fetched || Descriptor(open(path.c_str(), O_RDONLY | O_NONBLOCK | O_NOCTTY | O_CLOEXEC)) ||
           errno == EAGAIN;
}

bool isOpenToWrite(const std::string& path)
{
    return !hasNoWriter(path) && errno == EAGAIN;
}

uint64_t freeBytes(const std::string& path)
{
    struct statfs volume;
    if (!askVolume(path, volume)) // some servers can't be asked, as those on phones
        return errno == EOPNOTSUPP || errno == ENOSYS ? UINT64_MAX : 0;
    return volume.f_blocks == 0 ? UINT64_MAX : uint64_t(volume.f_bavail) * volume.f_frsize;
}

bool isWindowsShare(const std::string& path)
{
    struct statfs volume;
    return statfs(path.c_str(), &volume) == 0 &&
           (uint32_t(volume.f_type) == SMB2_SUPER_MAGIC || uint32_t(volume.f_type) == CIFS_SUPER_MAGIC);
}

bool keepsFileNumbers(const std::string& path)
{
    constexpr uint32_t kNtfs = 0x7366746e, kZfs = 0x2fc12fc1;
    constexpr uint32_t kKinds[] = {
        EXT4_SUPER_MAGIC, XFS_SUPER_MAGIC, BTRFS_SUPER_MAGIC, F2FS_SUPER_MAGIC, TMPFS_MAGIC, kNtfs, kZfs};
    struct statfs volume;
    return statfs(path.c_str(), &volume) == 0 && std::ranges::find(kKinds, uint32_t(volume.f_type)) != std::end(kKinds);
}

uint64_t largestFile(const std::string& path)
{
    return isOnFat(path) ? UINT32_MAX : UINT64_MAX;
}

std::string mountPoint(const std::string& path)
{
    if (access(path.c_str(), F_OK) != 0)
        return "";
    std::string folder = followLink(path);
    struct statx facts;
    while (folder != "/" && statx(AT_FDCWD, folder.c_str(), 0, 0, &facts) == 0 &&
           !(facts.stx_attributes & STATX_ATTR_MOUNT_ROOT))
        folder = parentOf(folder);
    return folder;
}

int64_t birthTime(const std::string& path)
{
    struct statx facts;
    if (statx(AT_FDCWD, path.c_str(), 0, STATX_BTIME | STATX_MTIME, &facts) != 0)
        return 0;
    return facts.stx_mask & STATX_BTIME ? facts.stx_btime.tv_sec : facts.stx_mtime.tv_sec;
}

} // namespace platform
