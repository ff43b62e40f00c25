#include "discrec/filesystems/source_file.h"

#include "foundation/files/file_kind.h"
#include "foundation/files/work_folder.h"
#include "foundation/texts/format.h"
#include "platform/base/files.h"

#include <algorithm>
#include <cerrno>
#include <chrono>
#include <cstring>
#include <ctime>
#include <fcntl.h>
#include <sys/sysmacros.h>
#include <unistd.h>
#include <utility>

static bool IsSameTime(const timespec& a, const timespec& b)
{
    return a.tv_sec == b.tv_sec && a.tv_nsec == b.tv_nsec;
}

// What people note about a file in their file manager: its stars, tags and comment.
static std::map<std::string, std::string> ReadTags(int file)
{
    auto tags = platform::readExtendedAttributes(file);
    std::erase_if(tags, [](const auto& tag) { return !tag.first.starts_with("user."); });
    return tags;
}

platform::Descriptor OpenSourceFile(const std::string& path, struct stat& status)
{
    platform::Descriptor file(open(path.c_str(), O_RDONLY | O_NONBLOCK | O_NOCTTY | O_CLOEXEC));
    struct statx asked; // of a file that it has copied to a Windows share, this computer may remember a wrong time
    if (file)
        statx(file.number(), "", AT_EMPTY_PATH | AT_STATX_FORCE_SYNC, STATX_MTIME | STATX_CTIME, &asked);
    if (file && (fstat(file.number(), &status) != 0 || !S_ISREG(status.st_mode))) {
        file.reset();
        errno = 0;
    }
    return file;
}

SourceFile::SourceFile(const std::string& path) : m_path(path)
{
    Open();
}

// Anew, when it has failed.
bool SourceFile::Open()
{
    struct stat status;
    platform::Descriptor file = OpenSourceFile(m_path, status);
    if (!file) {
        m_error = errno != 0 ? errno : m_error;
        return false;
    }
    if (!m_file) {
        m_status = status;
        m_tags = ReadTags(file.number());
    }
    m_file = std::move(file);
    return lseek(m_file.number(), off_t(m_done), SEEK_SET) >= 0;
}

void SourceFile::MoveTo(int least_number)
{
    if (platform::Descriptor moved(m_file ? fcntl(m_file.number(), F_DUPFD_CLOEXEC, least_number) : -1); moved)
        m_file = std::move(moved);
}

void SourceFile::TakeAsItIs()
{
    const timespec changed = m_status.st_ctim;
    if (m_file && fstat(m_file.number(), &m_status) == 0 && !IsSameTime(m_status.st_ctim, changed))
        m_tags = ReadTags(m_file.number());
}

void SourceFile::ReadOn(ImageOutput& out, uint64_t byte_count)
{
    m_error = 0;
    while (m_done < byte_count) {
        const std::span<char> room = out.Room();
        if (room.empty())
            return;
        const ssize_t count = read(m_file.number(), room.data(), std::min<uint64_t>(room.size(), byte_count - m_done));
        if (count < 0 && errno == EINTR)
            continue;
        if (count < 0)
            m_error = errno;
        if (count <= 0)
            return;
        out.Advance(count);
        m_done += count;
    }
}

// One a second. Shares and sticks may be back in a moment, and no disc that is written once can be had back. A disk
// with a damaged block has tried long enough itself.
int SourceFile::CountMoreAttempts() const
{
    constexpr int kOfShares[] = {ENOTCONN, ECONNABORTED, ECONNRESET, ECONNREFUSED, EHOSTDOWN, EHOSTUNREACH, ENETDOWN,
        ENETUNREACH, ETIMEDOUT, ESTALE, EAGAIN};
    const bool is_on_share = m_error == EIO && m_file && major(m_status.st_dev) == 0;
    return is_on_share || std::ranges::find(kOfShares, m_error) != std::end(kOfShares) ? 20 : 2;
}

uint64_t SourceFile::Write(ImageOutput& out, uint64_t byte_count, bool is_patient)
{
    if (m_file)
        ReadOn(out, byte_count);
    if (m_error != 0 && !is_patient && Open()) // its stick was away for a moment, and is another one to the system now
        ReadOn(out, byte_count);
    for (int i = 0; i < CountMoreAttempts() && is_patient && m_error != 0 && !out.IsStopped(); i++) {
        sleep(1);
        if (Open())
            ReadOn(out, byte_count);
    }
    return m_done;
}

bool SourceFile::IsAt(const std::string& path) const
{
    struct stat status;
    return stat(path.c_str(), &status) == 0 && status.st_dev == m_status.st_dev && status.st_ino == m_status.st_ino;
}

// Logs grow all the time, by whole lines. Copies and downloads stop anywhere.
bool SourceFile::EndsWithLine() const
{
    char last;
    return pread(m_file.number(), &last, 1, off_t(m_done) - 1) == 1 && last == '\n';
}

bool SourceFile::HasMore() const
{
    char byte;
    return read(m_file.number(), &byte, 1) > 0;
}

// What others keep open, but leave in peace, is whole: a letter in an editor, or the notes of a script that runs.
bool SourceFile::HasMoreSoon(ImageOutput& out) const
{
    using std::chrono::steady_clock;
    constexpr std::chrono::seconds kMostBetweenParts(2);
    const time_t rest = time(nullptr) - m_status.st_mtim.tv_sec;
    if (rest < 0 || rest > kMostBetweenParts.count() || LIsInWorkFolder(m_path) || EndsWithLine() ||
        !platform::isOpenToWrite(m_path))
        return false;
    const auto end = steady_clock::now() + kMostBetweenParts;
    while (steady_clock::now() < end && !HasChanged() && !out.IsStopped())
        usleep(50'000);
    // Many downloads have their whole size from the beginning. Databases are written all the time.
    return HasMore() || (LMayBeScan(m_path) && HasChanged());
}

// Whoever sets the time of the last change back, as programs for encrypted containers do, can't hide that he did. Who
// moves or deletes the file meanwhile, puts a new version in its place, links to it, or changes its tags or rights
// leaves what we read as it was, though the system notes it in the same place. Nobody else writes into our own folders,
// and a Windows share changes the times there a second after we have.
bool SourceFile::HasChanged() const
{
    struct stat now;
    if (fstat(m_file.number(), &now) != 0) // its share has gone just now
        return false;
    if (now.st_size != m_status.st_size)
        return true;
    const bool is_written = !IsSameTime(now.st_mtim, m_status.st_mtim);
    if (!is_written && IsSameTime(now.st_ctim, m_status.st_ctim))
        return false;
    const bool is_moved = !IsAt(m_path);
    const bool is_linked = now.st_nlink != m_status.st_nlink; // as backups do, and undo later
    const bool is_relabelled = is_linked || now.st_mode != m_status.st_mode || now.st_uid != m_status.st_uid ||
                               now.st_gid != m_status.st_gid || ReadTags(m_file.number()) != m_tags;
    return (is_written || !(is_moved || is_relabelled)) && !LIsInWorkFolder(m_path);
}

static void LeaveOut(ImageOutput& out, const ImageItem& item, const char* reason, DamagedFiles& damaged)
{
    damaged.unreadable.push_back(
        LFormat("\"%s\" could not be read: %s. Its place on the disc holds only zeros.", item.path, reason));
    out.WriteZeros(item.size);
}

std::unique_ptr<SourceFile> FindSourceFile(const ImageItem& item, SourceFolders& folders)
{
    if (const std::string place = folders.FindPlace(item.path); !place.empty())
        if (auto moved = std::make_unique<SourceFile>(place); *moved)
            return moved;
    auto file = std::make_unique<SourceFile>(item.path);
    const bool is_another = *file && HasAnotherInItsPlace(item, file->Status());
    // As photos that get new numbers. Some shares give each file another inode whenever they are asked.
    const auto is_other = [&item](const struct stat& now) {
        const bool seems_same = uint64_t(now.st_size) == item.size && item.listed.HasTime(now.st_mtime, true);
        return now.st_ino != item.inode && (item.listed.id != 0 || !seems_same);
    };
    if (is_another || (*file ? is_other(file->Status()) : file->Error() == ENOENT))
        if (const std::string place = folders.FindFile(item); !place.empty())
            if (auto moved = std::make_unique<SourceFile>(place); *moved)
                return moved;
    return is_another ? nullptr : std::move(file);
}

void WriteSourceFile(ImageOutput& out, const ImageItem& item, SourceFile* file, DamagedFiles& damaged)
{
    if (!file)
        return LeaveOut(out, item, kAnotherFile, damaged);
    const std::string& path = item.path;
    // Once others have failed, the whole share or stick is gone, and waiting for each of its files would take hours.
    const uint64_t done = file->Write(out, item.size, damaged.unreadable.empty());
    if (!*file) {
        LeaveOut(out, item, file->Error() ? strerror(file->Error()) : "it is no file any more", damaged);
    } else if (done < item.size && !out.IsStopped()) {
        (file->Error() ? damaged.unreadable : damaged.changed)
            .push_back(LFormat("\"%s\" could be read only in part: %s. The rest of it on the disc is zeros.", path,
                file->Error() ? strerror(file->Error()) : "it has become shorter"));
        out.WriteZeros(item.size - done);
    } else {
        const bool has_changed = file->HasChanged(); // until now: databases are written all the time
        const bool is_written = !has_changed && file->HasMoreSoon(out);
        if (done == item.size && file->HasMore())
            damaged.changed.push_back(
                LFormat("\"%s\" has grown while the disc was written. Its new end is missing there.", path));
        else if (has_changed || is_written)
            damaged.changed.push_back(LFormat("Another program wrote to \"%s\" at the same time.", path));
    }
}
