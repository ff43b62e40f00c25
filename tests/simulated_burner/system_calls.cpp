// Puts the simulated recorder in the place of /dev/sr0, for a program that is started with this library preloaded and
// the recorder's folder in SIMULATED_BURNER. The program itself does not know.

#include "simulated_burner/recorder.h"

#include <atomic>
#include <cerrno>
#include <climits>
#include <cstdarg>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <ctime>
#include <dirent.h>
#include <dlfcn.h>
#include <fcntl.h>
#include <map>
#include <mntent.h>
#include <mutex>
#include <scsi/scsi.h>
#include <scsi/scsi_ioctl.h>
#include <scsi/sg.h>
#include <sys/file.h>
#include <sys/ioctl.h>
#include <sys/stat.h>
#include <sys/sysmacros.h>
#include <unistd.h>

#include <linux/cdrom.h>

namespace {

// A function of the system, behind ours of the same name. Threads that look for it at once don't wait for each other:
// one of them may be loading a library, and the search of the others waits for that.
template<class Function>
class Real {
public:
    explicit constexpr Real(const char* name) : m_name(name) {}
    operator Function()
    {
        if (!m_found)
            m_found = reinterpret_cast<Function>(dlsym(RTLD_NEXT, m_name));
        return m_found;
    }

private:
    const char* m_name;
    std::atomic<Function> m_found = nullptr;
};

const char* Folder()
{
    return getenv("SIMULATED_BURNER");
}

// A second recorder, /dev/sr1, is there while the folder of the first one holds a folder "second", or a link to one.
std::string FolderOf(int recorder)
{
    const std::string folder = Folder();
    return recorder == 2 ? folder + "/second" : folder;
}

// 1 or 2; 0 when it is none of ours.
int RecorderAt(const char* path)
{
    static constinit Real<int (*)(const char*, int)> is_there("access");
    if (!Folder() || !path)
        return 0;
    if (strcmp(path, "/dev/sr1") == 0)
        return is_there(FolderOf(2).c_str(), F_OK) == 0 ? 2 : 0;
    return strcmp(path, "/dev/sr0") == 0;
}

// Other recorders of this computer stay out of the test.
bool IsOtherDevice(const char* path)
{
    return Folder() && path &&
           (strncmp(path, "/dev/sr", 7) == 0 || strncmp(path, "/dev/scd", 8) == 0 ||
               strncmp(path, "/dev/sg", 7) == 0) &&
           !RecorderAt(path);
}

bool IsUnplugged(int recorder)
{
    return access((FolderOf(recorder) + "/unplugged").c_str(), F_OK) == 0;
}

// A recorder's folder "mounted" stands for its disc as the desktop shows it. 0 for files elsewhere.
int RecorderWith(const std::string& path)
{
    const size_t end = (path + "/").find("/mounted/");
    if (!Folder() || end == path.npos)
        return 0;
    for (const int recorder : {1, 2}) {
        char folder[PATH_MAX];
        if (path.substr(0, end) == FolderOf(recorder) ||
            (realpath(FolderOf(recorder).c_str(), folder) && path.substr(0, end) == folder))
            return recorder;
    }
    return 0;
}

dev_t NumberOf(int recorder)
{
    return makedev(11, recorder - 1);
}

// What the system tells of the recorders, and of its disks, lies in the first one's folder.
std::string Redirected(const char* path)
{
    if (Folder() && path &&
        (strncmp(path, "/sys/block", 10) == 0 || strcmp(path, "/proc/sys/dev/cdrom/info") == 0 ||
            strcmp(path, "/etc/fstab") == 0))
        return std::string(Folder()) + path;
    return path ? path : "";
}

constexpr int kMostDescriptors = 4096;
char g_recorders[kMostDescriptors];
bool g_only_read[kMostDescriptors];

// 0 when no recorder is open there.
int RecorderAt(int descriptor)
{
    return descriptor >= 0 && descriptor < kMostDescriptors ? g_recorders[descriptor] : 0;
}

// As long as this file is there. It is empty until somebody waits.
void WaitWhileThere(const std::string& hangs)
{
    while (access(hangs.c_str(), F_OK) == 0) {
        [[maybe_unused]] const int gone = truncate(hangs.c_str(), 1);
        usleep(10000);
    }
}

// A file in a folder that doesn't answer has a file "NAME.hangs" beside it.
void WaitForFolder(const std::string& path)
{
    WaitWhileThere(path + ".hangs");
}

// Child programs ask, too, before they are started: they may not allocate anything then.
void WaitBeside(int descriptor, bool is_for_folder, const char* ending)
{
    const int error = errno;
    char entry[32], path[PATH_MAX + 16] = {};
    snprintf(entry, sizeof entry, "/proc/self/fd/%d", descriptor);
    if (Folder() && readlink(entry, path, PATH_MAX) > 0 && path[0] == '/') {
        strcpy(is_for_folder ? strrchr(path, '/') : path + strlen(path), ending);
        if (faccessat(AT_FDCWD, path, F_OK, 0) == 0)
            WaitWhileThere(path);
    }
    errno = error;
}

// The folder of an open file may have stopped answering since.
void WaitForFolderOf(int descriptor)
{
    WaitBeside(descriptor, true, ".hangs");
}

// A file that can be opened, but not read yet, has a file "NAME.stalls" beside it. Its first byte is there, for those
// who only try whether it can be read.
void WaitForContentOf(int descriptor)
{
    WaitBeside(descriptor, false, ".stalls");
}

int Open(const char* path, int flags, mode_t mode)
{
    static constinit Real<int (*)(const char*, int, ...)> real("open");
    if (IsOtherDevice(path)) {
        errno = ENOENT;
        return -1;
    }
    const int recorder = RecorderAt(path);
    if (!recorder) {
        WaitForFolder(path);
        return real(Redirected(path).c_str(), flags, mode);
    }
    if (IsUnplugged(recorder)) {
        errno = ENOENT;
        return -1;
    }
    if (access((FolderOf(recorder) + "/forbidden").c_str(), F_OK) == 0) {
        errno = EACCES;
        return -1;
    }
    // Who opens a drive with O_EXCL has it alone among those who do so, in all programs.
    const bool wants_it_alone = flags & O_EXCL;
    int descriptor = wants_it_alone ? real((FolderOf(recorder) + "/in-use").c_str(), O_RDWR | O_CREAT | O_CLOEXEC, 0600)
                                    : real("/dev/null", O_RDWR | O_CLOEXEC);
    if (wants_it_alone && flock(descriptor, LOCK_EX | LOCK_NB) != 0) {
        ::close(descriptor);
        errno = EBUSY;
        return -1;
    }
    if (descriptor >= 0 && descriptor < kMostDescriptors) {
        g_recorders[descriptor] = char(recorder);
        g_only_read[descriptor] = (flags & O_ACCMODE) == O_RDONLY;
    }
    return descriptor;
}

void DescribeDevice(struct stat* status, int recorder)
{
    memset(status, 0, sizeof *status);
    status->st_mode = S_IFBLK | 0660;
    status->st_rdev = NumberOf(recorder);
    status->st_ino = 11;
    status->st_nlink = 1;
}

int Stat(const char* path, struct stat* status, int flags)
{
    if (const int recorder = RecorderAt(path)) {
        DescribeDevice(status, recorder);
        return 0;
    }
    if (IsOtherDevice(path)) {
        errno = ENOENT;
        return -1;
    }
    WaitForFolder(path);
    const int answer = fstatat(AT_FDCWD, Redirected(path).c_str(), status, flags);
    if (const int recorder = answer == 0 && path ? RecorderWith(path) : 0)
        status->st_dev = NumberOf(recorder);
    return answer;
}

// What the system keeps from ordinary users who have opened a drive only to read: all that changes the disc or the
// drive.
bool IsForWriters(uint8_t command)
{
    return memchr("\x04\x15\x1e\x2a\x35\x53\x54\x55\x5b\x5d\xa1\xa6\xa7\xaa\xb6\xbb\xbf", command, 17);
}

int Execute(sg_io_hdr* request, const std::string& folder)
{
    WaitWhileThere(folder + "/hangs"); // a drive that doesn't answer

    // One recorder for each folder: a test program uses several, one after the other. They never go, because the last
    // question to a drive may outlive the program that asked it.
    static std::mutex lock;
    static auto& recorders = *new std::map<std::string, Recorder>;
    std::lock_guard guard(lock);
    Recorder& recorder = recorders.try_emplace(folder, folder).first->second;

    uint8_t command[16] = {};
    memcpy(command, request->cmdp, std::min<size_t>(request->cmd_len, sizeof command));
    size_t answered = 0;
    Sense sense = recorder.Execute(command, static_cast<uint8_t*>(request->dxferp), request->dxfer_len, answered);
    request->status = request->host_status = request->driver_status = request->sb_len_wr = request->info = 0;
    request->duration = 1;
    request->resid = request->dxfer_direction == SG_DXFER_FROM_DEV ? request->dxfer_len - answered : 0;
    if (sense.key == kNoAnswer.key) {
        request->host_status = 7;
    } else if (sense) {
        uint8_t bytes[18] = {0x70, 0, sense.key, 0, 0, 0, 0, 10, 0, 0, 0, 0, sense.asc, sense.ascq};
        request->status = 2;
        request->driver_status = 8;
        request->info = SG_INFO_CHECK;
        request->sb_len_wr = std::min<int>(request->mx_sb_len, sizeof bytes);
        if (request->sbp)
            memcpy(request->sbp, bytes, request->sb_len_wr);
    }
    return 0;
}

} // namespace

extern "C" {

int open(const char* path, int flags, ...)
{
    va_list arguments;
    va_start(arguments, flags);
    mode_t mode = flags & (O_CREAT | O_TMPFILE) ? va_arg(arguments, mode_t) : 0;
    va_end(arguments);
    return Open(path, flags, mode);
}

int __open_2(const char* path, int flags)
{
    return Open(path, flags, 0);
}

int close(int descriptor)
{
    static constinit Real<int (*)(int)> real("close");
    if (RecorderAt(descriptor))
        g_recorders[descriptor] = 0;
    else
        WaitForFolderOf(descriptor);
    return real(descriptor);
}

ssize_t read(int descriptor, void* bytes, size_t count)
{
    static constinit Real<ssize_t (*)(int, void*, size_t)> real("read");
    if (count > 1)
        WaitForContentOf(descriptor);
    return real(descriptor, bytes, count);
}

ssize_t write(int descriptor, const void* bytes, size_t count)
{
    static constinit Real<ssize_t (*)(int, const void*, size_t)> real("write");
    WaitForFolderOf(descriptor);
    return real(descriptor, bytes, count);
}

DIR* opendir(const char* path)
{
    static constinit Real<DIR* (*)(const char*)> real("opendir");
    WaitForFolder(path);
    return real(Redirected(path).c_str());
}

// A test that wants the folder "mounted" in the system's table, too, writes one.
FILE* setmntent(const char* path, const char* mode)
{
    static constinit Real<FILE* (*)(const char*, const char*)> real("setmntent");
    static constinit Real<int (*)(const char*, int)> is_there("access");
    const std::string own = Folder() ? std::string(Folder()) + "/mounts" : "";
    return real(!own.empty() && is_there(own.c_str(), F_OK) == 0 ? own.c_str() : path, mode);
}

// What was put onto a mounted disc and waits in the system's memory is a file "unwritten" beside its data.
int syncfs(int descriptor)
{
    static constinit Real<int (*)(int)> real("syncfs");
    char path[PATH_MAX] = {};
    if (Folder() && readlink(("/proc/self/fd/" + std::to_string(descriptor)).c_str(), path, sizeof path - 1) > 0)
        if (const int recorder = RecorderWith(path)) {
            rename((FolderOf(recorder) + "/unwritten").c_str(), (FolderOf(recorder) + "/disc.img").c_str());
            return 0;
        }
    return real(descriptor);
}

int access(const char* path, int mode)
{
    static constinit Real<int (*)(const char*, int)> real("access");
    return RecorderAt(path) ? 0 : real(Redirected(path).c_str(), mode);
}

char* realpath(const char* path, char* resolved)
{
    static constinit Real<char* (*)(const char*, char*)> real("realpath");
    WaitForFolder(path);
    return real(Redirected(path).c_str(), resolved);
}

int stat(const char* path, struct stat* status)
{
    return Stat(path, status, 0);
}
int lstat(const char* path, struct stat* status)
{
    return Stat(path, status, AT_SYMLINK_NOFOLLOW);
}
int __xstat(int, const char* path, struct stat* status)
{
    return Stat(path, status, 0);
}
int __lxstat(int, const char* path, struct stat* status)
{
    return Stat(path, status, AT_SYMLINK_NOFOLLOW);
}

int fstat(int descriptor, struct stat* status)
{
    if (const int recorder = RecorderAt(descriptor)) {
        DescribeDevice(status, recorder);
        return 0;
    }
    const int answer = fstatat(descriptor, "", status, AT_EMPTY_PATH);
    char path[4096] = {};
    if (answer == 0 && Folder() &&
        readlink(("/proc/self/fd/" + std::to_string(descriptor)).c_str(), path, sizeof path - 1) > 0)
        if (const int recorder = RecorderWith(path))
            status->st_dev = NumberOf(recorder);
    return answer;
}

int __fxstat(int, int descriptor, struct stat* status)
{
    return fstat(descriptor, status);
}

int clock_gettime(clockid_t clock, timespec* time) noexcept
{
    static constinit Real<int (*)(clockid_t, timespec*)> real("clock_gettime");
    const int answer = real(clock, time);
    if (clock == CLOCK_BOOTTIME)
        time->tv_sec += g_seconds_asleep;
    return answer;
}

int fcntl(int descriptor, int command, ...)
{
    static constinit Real<int (*)(int, int, ...)> real("fcntl");
    va_list arguments;
    va_start(arguments, command);
    void* argument = va_arg(arguments, void*);
    va_end(arguments);
    return RecorderAt(descriptor) ? 0 : real(descriptor, command, argument);
}

int ioctl(int descriptor, unsigned long request, ...)
{
    static constinit Real<int (*)(int, unsigned long, ...)> real("ioctl");
    va_list arguments;
    va_start(arguments, request);
    void* argument = va_arg(arguments, void*);
    va_end(arguments);
    const int recorder = RecorderAt(descriptor);
    if (!recorder)
        return real(descriptor, request, argument);
    if (IsUnplugged(recorder)) {
        errno = ENODEV;
        return -1;
    }
    if (request == SG_IO && g_only_read[descriptor] && IsForWriters(*static_cast<sg_io_hdr*>(argument)->cmdp)) {
        errno = EPERM;
        return -1;
    }
    constexpr unsigned kMostBytes = 32 * 1024; // that some USB adapters take at a time
    if (request == SG_IO && static_cast<sg_io_hdr*>(argument)->dxfer_len > kMostBytes &&
        access((FolderOf(recorder) + "/adapter").c_str(), F_OK) == 0) {
        errno = EIO;
        return -1;
    }
    if (request == SG_IO)
        return Execute(static_cast<sg_io_hdr*>(argument), FolderOf(recorder));
    if (request == CDROM_DRIVE_STATUS)
        return CDS_DISC_OK;
    if (request == SG_SET_RESERVED_SIZE)
        return 0;
    if (request == SG_GET_RESERVED_SIZE) {
        *static_cast<int*>(argument) = 256 * 1024;
        return 0;
    }
    if (request == SCSI_IOCTL_GET_BUS_NUMBER || request == SCSI_IOCTL_GET_IDLUN) {
        memset(argument, 0, request == SCSI_IOCTL_GET_IDLUN ? 8 : 4);
        if (request == SCSI_IOCTL_GET_IDLUN)
            *static_cast<int*>(argument) = recorder;
        return 0;
    }
    errno = EINVAL;
    return -1;
}
}
