/*
 * Serves a map of files as a read-only FUSE volume, with the faults that each file's settings ask
 * for. OnShare hands OnVolume a function that opens the device, mounts it and forks a server
 * process. There Run takes one request at a time and keeps its header in m_header, Answer chooses
 * the reply by opcode, and Send writes it back under the request's number. Node numbers tie the
 * requests together: the root is FUSE_ROOT_ID, and the files follow it in the order of m_files.
 * One thread does all this, so the counters need no lock.
 */
#include "support/share.h"

#include "support/small_volume.h"

#include <algorithm>
#include <cerrno>
#include <csignal>
#include <cstring>
#include <fcntl.h>
#include <linux/fuse.h>
#include <sys/mount.h>
#include <sys/prctl.h>
#include <sys/stat.h>
#include <sys/uio.h>
#include <unistd.h>
#include <vector>

namespace {

// Answers what the kernel asks about the volume, until that is gone.
class Server {
public:
    Server(int device, const std::map<std::string, SharedFile>& files) : m_device(device)
    {
        for (const auto& [name, file] : files)
            m_files.push_back({.name = name, .facts = file});
    }

    void Run()
    {
        // The kernel refuses a read into a buffer that is too small for its largest request. These
        // 128 KiB leave ample room for headers and the 4096 bytes of max_write.
        std::vector<char> request(1 << 17);
        for (;;) {
            const ssize_t size = read(m_device, request.data(), request.size());
            if (size < 0 && (errno == EINTR || errno == ENOENT)) // the question was taken back
                continue;
            // Once the volume is unmounted, read gives -1 and the server ends. The cast keeps the
            // comparison signed; otherwise -1 would count as a huge size.
            if (size < ssize_t(sizeof(fuse_in_header)))
                return;
            memcpy(&m_header, request.data(), sizeof m_header);
            Answer(request.data() + sizeof m_header);
        }
    }

private:
    struct File {
        std::string name;
        SharedFile facts;
        bool is_open = false;
    };

    void Answer(const char* question)
    {
        switch (m_header.opcode) {
        case FUSE_INIT: {
            fuse_init_out answer = {};
            answer.major = FUSE_KERNEL_VERSION;
            answer.minor = FUSE_KERNEL_MINOR_VERSION;
            answer.max_write = 4096;
            return Send(0, {reinterpret_cast<const char*>(&answer), sizeof answer});
        }
        case FUSE_LOOKUP:
            return LookUp(question);
        case FUSE_GETATTR: {
            fuse_attr_out answer = {};
            answer.attr = AttributesOf(m_header.nodeid);
            return Send(0, {reinterpret_cast<const char*>(&answer), sizeof answer});
        }
        case FUSE_OPEN:
        case FUSE_OPENDIR: {
            // The opcode is tested first because a folder arrives here too, and the root has no
            // entry in m_files that FileOf could return.
            if (m_header.opcode == FUSE_OPEN && FileOf(m_header.nodeid).facts.is_refused)
                return Send(EACCES, {});
            if (m_header.opcode == FUSE_OPEN && FileOf(m_header.nodeid).facts.in_turns &&
                FileOf(m_header.nodeid).is_open)
                return Send(EBUSY, {});
            if (m_header.opcode == FUSE_OPEN)
                FileOf(m_header.nodeid).is_open = true;
            fuse_open_out answer = {};
            // A new handle for each opening: m_next is kept by it, so whoever opens the file again
            // starts from 0.
            answer.fh = ++m_last_reader;
            answer.open_flags = FOPEN_DIRECT_IO; // or nobody would read behind the size
            return Send(0, {reinterpret_cast<const char*>(&answer), sizeof answer});
        }
        case FUSE_READ:
            return Read(*reinterpret_cast<const fuse_read_in*>(question));
        case FUSE_READDIR:
            return List(reinterpret_cast<const fuse_read_in*>(question)->offset);
        case FUSE_STATFS: {
            fuse_statfs_out answer = {};
            answer.st.bsize = answer.st.frsize = 4096;
            answer.st.namelen = 255;
            return Send(0, {reinterpret_cast<const char*>(&answer), sizeof answer});
        }
        case FUSE_RELEASE:
            // A flag is enough instead of a count, as it matters only for in_turns, where a second
            // opening is refused while it is set.
            FileOf(m_header.nodeid).is_open = false;
            return Send(0, {});
        case FUSE_RELEASEDIR:
            return Send(0, {});
        case FUSE_FORGET:
        case FUSE_BATCH_FORGET:
        case FUSE_INTERRUPT:
            return; // these are no questions
        default:
            Send(ENOSYS, {});
        }
    }

    // Takes a positive errno, or 0, and negates it as the protocol wants. The length in the header
    // includes the header itself, and the unique number tells the kernel which request is
    // answered. ENOENT means that the request was taken back meanwhile, so nobody misses the
    // answer.
    void Send(int error, std::string_view answer)
    {
        fuse_out_header header = {uint32_t(sizeof header + answer.size()), -error, m_header.unique};
        const iovec parts[] = {{&header, sizeof header}, {const_cast<char*>(answer.data()), answer.size()}};
        if (writev(m_device, parts, 2) < 0 && errno != ENOENT)
            perror("share");
    }

    // FUSE_ROOT_ID is 1, so node 2 is m_files[0] and node 3 is m_files[1]. Must not be called for
    // the root.
    File& FileOf(uint64_t node) { return m_files[node - FUSE_ROOT_ID - 1]; }

    fuse_attr AttributesOf(uint64_t node)
    {
        fuse_attr attributes = {};
        attributes.ino = node;
        attributes.nlink = 1;
        attributes.uid = getuid();
        attributes.mode = node == FUSE_ROOT_ID ? S_IFDIR | 0555 : S_IFREG | 0444;
        attributes.mtime = attributes.ctime = 1'000'000'000;
        // Only the number that stat shows is cleared; the kernel goes on asking by the node number
        // from LookUp.
        if (node != FUSE_ROOT_ID && !FileOf(node).facts.has_inode)
            attributes.ino = 0;
        if (node != FUSE_ROOT_ID && !FileOf(node).facts.hides_size)
            attributes.size = FileOf(node).facts.content.size();
        return attributes;
    }

    // The name ends with a zero byte in the request. A renamed file is still in List but isn't
    // found here, as if the folder had changed between the two.
    void LookUp(const char* name)
    {
        const auto file = std::ranges::find(m_files, name, &File::name);
        if (file == m_files.end() || file->facts.is_renamed)
            return Send(ENOENT, {});
        fuse_entry_out answer = {};
        answer.nodeid = FUSE_ROOT_ID + 1 + (file - m_files.begin());
        answer.attr = AttributesOf(answer.nodeid);
        Send(0, {reinterpret_cast<const char*>(&answer), sizeof answer});
    }

    // With 10 bytes, failures = 1 and reads = 1, a first read at offset 5 succeeds and brings
    // reads to 0. The next one there fails and brings failures to 0; after that everything can be
    // read. While the second half is away, a read from offset 0 gets 5 bytes only, so that the
    // reader has to come back for the rest and meets the failure.
    void Read(const fuse_read_in& wanted)
    {
        SharedFile& file = FileOf(m_header.nodeid).facts;
        const size_t half = file.content.size() / 2;
        const bool is_away = file.failures > 0 && file.reads == 0;
        if (is_away && wanted.offset >= half) {
            file.failures--;
            return Send(file.ends_early ? 0 : EIO, {});
        }
        file.reads -= file.reads > 0 && wanted.offset >= half;
        // A handle not seen before gets 0 here, so with in_one_go the first read must begin at the
        // start. Failed reads leave the value as it is, and the reader may try the same place
        // again.
        uint64_t& next = m_next[wanted.fh];
        if (file.in_one_go && wanted.offset != next)
            return Send(EOPNOTSUPP, {});
        const size_t end = is_away ? half : file.content.size();
        // An offset behind the end is moved to the end. The subtraction below then can't wrap, and
        // the empty answer means end of file.
        const size_t start = std::min<size_t>(wanted.offset, end);
        const size_t size = std::min<size_t>(wanted.size, end - start);
        next = start + size;
        Send(0, std::string_view(file.content).substr(start, size));
    }

    void List(uint64_t first)
    {
        std::string entries;
        for (uint64_t i = first; i < m_files.size(); i++) {
            // Names before this one are handed out first. If the second of two files has
            // ends_list, the first request gets one name; the next begins at 1, has nothing to
            // give and fails.
            if (m_files[i].facts.ends_list)
                return Send(entries.empty() ? EIO : 0, entries);
            const std::string& name = m_files[i].name;
            fuse_dirent entry = {};
            entry.ino = FUSE_ROOT_ID + 1 + i;
            // The kernel sends this back as the offset of its next request, so it names the entry
            // after this one.
            entry.off = i + 1;
            entry.namelen = uint32_t(name.size());
            entry.type = S_IFREG >> 12;
            // Only the fixed part of the entry is copied, then the name without a zero byte, then
            // padding to a multiple of 8: 24 + 3 bytes become 32.
            entries.append(reinterpret_cast<const char*>(&entry), FUSE_NAME_OFFSET);
            entries += name;
            entries.resize(FUSE_DIRENT_ALIGN(entries.size()));
        }
        Send(0, entries);
    }

    const int m_device;
    std::vector<File> m_files;
    uint64_t m_last_reader = 0;
    std::map<uint64_t, uint64_t> m_next; // of each reader: where what it has read ends
    fuse_in_header m_header;
};

} // namespace

void OnShare(const std::map<std::string, SharedFile>& files, const std::function<void(const std::string& folder)>& body,
    const char* kind)
{
    // Called by OnVolume in its child, after the mounts are hidden, so the share is seen there
    // alone.
    const auto mount_share = [&files, kind](const std::string& folder) {
        const int device = open("/dev/fuse", O_RDWR | O_CLOEXEC);
        const std::string options = "fd=" + std::to_string(device) +
                                    ",rootmode=40000,user_id=" + std::to_string(geteuid()) +
                                    ",group_id=" + std::to_string(getegid());
        if (device < 0 || mount("share", folder.c_str(), kind, MS_RDONLY, options.c_str()) != 0)
            return false;
        // The server needs a process of its own: the body blocks in its file calls until somebody
        // answers them. It is killed when the process that runs the body ends.
        if (fork() == 0) {
            prctl(PR_SET_PDEATHSIG, SIGKILL);
            Server(device, files).Run();
            _exit(0);
        }
        // Leaves the server as the only holder of the device. If it dies, the connection breaks
        // and calls on the volume fail instead of hanging.
        close(device);
        return true;
    };
    OnVolume(mount_share, body);
}
