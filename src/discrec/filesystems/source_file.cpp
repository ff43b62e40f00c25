#include "discrec/filesystems/source_file.h"

#include "foundation/texts/format.h"

#include <algorithm>
#include <cerrno>
#include <cstring>
#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

// Writes up to byte_count bytes of the file and answers how many it could; errno is 0 at the file's end.
static uint64_t CopyContent(ImageOutput& out, int descriptor, uint64_t byte_count)
{
    uint64_t done = 0;
    while (done < byte_count) {
        const std::span<char> room = out.Room();
        if (room.empty())
            break;
        errno = 0;
        const ssize_t count = read(descriptor, room.data(), std::min<uint64_t>(room.size(), byte_count - done));
        if (count < 0 && errno == EINTR)
            continue;
        if (count <= 0)
            break;
        out.Advance(count);
        done += count;
    }
    return done;
}

static bool IsSameTime(const timespec& a, const timespec& b)
{
    return a.tv_sec == b.tv_sec && a.tv_nsec == b.tv_nsec;
}

// Whoever sets the time of the last change back, as programs for encrypted containers do, can't hide that he did.
bool HasChanged(int descriptor, const struct stat& before)
{
    struct stat now;
    return fstat(descriptor, &now) != 0 || now.st_size != before.st_size || !IsSameTime(now.st_mtim, before.st_mtim) ||
           !IsSameTime(now.st_ctim, before.st_ctim);
}

platform::Descriptor OpenSourceFile(const std::string& path, struct stat& status)
{
    platform::Descriptor file(open(path.c_str(), O_RDONLY | O_NONBLOCK | O_NOCTTY | O_CLOEXEC));
    if (file && (fstat(file.number(), &status) != 0 || !S_ISREG(status.st_mode))) {
        file.reset();
        errno = 0;
    }
    return file;
}

void WriteSourceFile(ImageOutput& out, const ImageItem& item, DamagedFiles& damaged)
{
    const std::string& path = item.path;
    struct stat status;
    const platform::Descriptor file = OpenSourceFile(path, status);
    if (!file) {
        damaged.unreadable.push_back(LFormat("\"%s\" could not be read: %s. Its place on the disc holds only zeros.",
            path, errno ? strerror(errno) : "it is no file any more"));
        out.WriteZeros(item.size);
        return;
    }

    const uint64_t done = CopyContent(out, file.number(), item.size);
    const int error = errno;
    if (done < item.size && !out.IsStopped()) {
        (error ? damaged.unreadable : damaged.changed)
            .push_back(LFormat("\"%s\" could be read only in part: %s. The rest of it on the disc is zeros.", path,
                error ? strerror(error) : "it has become shorter"));
        out.WriteZeros(item.size - done);
    } else if (uint64_t(status.st_size) > item.size) {
        damaged.changed.push_back(
            LFormat("\"%s\" has grown while the disc was written. Its new end is missing there.", path));
    } else if (HasChanged(file.number(), status)) {
        damaged.changed.push_back(LFormat("Another program wrote to \"%s\" at the same time.", path));
    }
}
