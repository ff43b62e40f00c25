#include "platform/base/volumes.h"

#include "platform/base/descriptor.h"
#include "platform/base/files.h"
#include "platform/base/folders.h"

#include <algorithm>
#include <cstdlib>
#include <fcntl.h>
#include <filesystem>
#include <fstream>
#include <iterator>
#include <linux/msdos_fs.h>
#include <set>
#include <sstream>
#include <string_view>
#include <sys/ioctl.h>
#include <sys/stat.h>
#include <unistd.h>

namespace platform {

namespace fs = std::filesystem;

namespace {

constexpr char kMountTable[] = "/proc/self/mountinfo";

// Blanks and the like are written as "\040".
std::string unescaped(const std::string& text)
{
    std::string result;
    for (size_t i = 0; i < text.size(); ++i) {
        if (text[i] == '\\' && i + 3 < text.size()) {
            result += char(std::strtol(text.substr(i + 1, 3).c_str(), nullptr, 8));
            i += 3;
        } else {
            result += text[i];
        }
    }
    return result;
}

// All of a table like that of the system: also shares, and folders of other disks.
std::vector<Volume> parseMounts(std::istream& table)
{
    std::vector<Volume> found;
    for (std::string line; std::getline(table, line);) {
        // 36 35 98:0 / /mount/path rw,noatime [optional fields] - ext3 /dev/root rw
        std::istringstream fields(line);
        std::string skipped, path, field, file_system, source;
        fields >> skipped >> skipped >> skipped >> skipped >> path;
        while (fields >> field && field != "-")
            ;
        fields >> file_system >> source;
        found.push_back({unescaped(source), unescaped(path), file_system});
    }
    return found;
}

std::set<std::string> mountedFolders()
{
    std::ifstream table(kMountTable);
    std::set<std::string> found;
    for (const Volume& mount : parseMounts(table))
        found.insert(mount.path);
    return found;
}

// A stranger's stick may have links in place of these folders: who empties them would empty what they lead to.
bool isTrash(const std::string& path)
{
    struct stat facts;
    const auto is_link = [&](const char* part) {
        return lstat((path + part).c_str(), &facts) == 0 && S_ISLNK(facts.st_mode);
    };
    return lstat(path.c_str(), &facts) == 0 && S_ISDIR(facts.st_mode) && facts.st_uid == getuid() &&
           !is_link("/files") && !is_link("/info");
}

} // namespace

bool Volume::isOptical() const
{
    return device.starts_with("sr") || fileSystem == "iso9660" || fileSystem == "udf";
}

bool Volume::isRemovable() const
{
    if (isOptical())
        return true;
    // A partition's own folder lies in that of its disk.
    for (const char* const place : {"/removable", "/../removable"}) {
        char flag = 0;
        if (std::ifstream("/sys/class/block/" + device + place) >> flag)
            return flag == '1';
    }
    return false;
}

std::vector<Volume> parseMountTable(const std::string& text)
{
    constexpr std::string_view kDevices = "/dev/";
    std::istringstream table(text);
    std::vector<Volume> found = parseMounts(table);
    std::erase_if(found, [&](const Volume& mount) { return !mount.device.starts_with(kDevices); });
    for (Volume& volume : found)
        volume.device.erase(0, kDevices.size());
    return found;
}

std::vector<Volume> volumes()
{
    std::ostringstream text;
    text << std::ifstream(kMountTable).rdbuf();
    return parseMountTable(text.str());
}

std::vector<std::string> foldersWithoutDisk(const std::string& table, bool also_by_hand)
{
    const std::set<std::string> mounted = mountedFolders();
    std::vector<std::string> found;
    std::istringstream lines(table);
    for (std::string line; std::getline(lines, line);) {
        // UUID=0a3407de /home/user/Pictures ext4 defaults,nofail 0 2
        std::istringstream fields(line);
        std::string source, path, file_system, options;
        fields >> source >> path >> file_system >> options;
        const bool is_by_hand = ("," + options + ",").find(",noauto,") != options.npos &&
                                options.find("x-systemd.automount") == options.npos;
        if (source.starts_with('#') || !path.starts_with('/') || (is_by_hand && !also_by_hand))
            continue;
        // A share that is mounted may not answer, and isn't touched. The system lists its folder without links.
        const fs::path folder = fs::path(unescaped(path) + "/").lexically_normal().parent_path();
        std::error_code failed;
        const std::string above = fs::weakly_canonical(folder.parent_path(), failed) / folder.filename();
        if (folder == "/" || mounted.contains(folder) || mounted.contains(above))
            continue;
        const std::string real = fs::weakly_canonical(above, failed);
        if (!mounted.contains(real))
            found.push_back(real);
    }
    return found;
}

std::string driveOfMusicCd(const std::string& path)
{
    constexpr std::string_view kFolder = "/gvfs/cdda:host=";
    const size_t at = path.find(kFolder);
    if (at == path.npos)
        return {};
    const size_t name = at + kFolder.size();
    return path.substr(name, path.find('/', name) - name);
}

bool isOnFtpServer(const std::string& path)
{
    return path.find("/gvfs/ftp") != path.npos;
}

bool isOnWebDavServer(const std::string& path)
{
    return path.find("/gvfs/dav") != path.npos;
}

bool showsOtherFolder(const std::string& path)
{
    constexpr std::string_view kKinds[] = {
        "ecryptfs", "fuse.bindfs", "fuse.cryfs", "fuse.encfs", "fuse.gocryptfs", "fuse.securefs", "overlay"};
    std::ifstream table(kMountTable);
    const std::string folder = mountPoint(path);
    return std::ranges::any_of(parseMounts(table), [&](const Volume& mount) {
        return mount.path == folder && std::ranges::find(kKinds, mount.fileSystem) != std::end(kKinds);
    });
}

uint64_t deviceOf(const std::string& path, uint64_t told)
{
    const std::string drive = driveOfMusicCd(path);
    struct stat status;
    return !drive.empty() && stat(("/dev/" + drive).c_str(), &status) == 0 ? status.st_rdev : told;
}

uint32_t numberOfStick(const std::string& folder)
{
    const Descriptor opened(open(folder.c_str(), O_RDONLY | O_DIRECTORY | O_CLOEXEC));
    uint32_t number = 0;
    return ioctl(opened.number(), FAT_IOCTL_GET_VOLUME_ID, &number) == 0 ? number : 0;
}

Token watchVolumes(std::function<void()> changed)
{
    const auto table = std::make_shared<Descriptor>(open(kMountTable, O_RDONLY | O_CLOEXEC));
    if (!*table)
        return nullptr;
    return watchPriority(table->number(), [table, changed = std::move(changed)] { changed(); });
}

std::vector<std::string> trashFolders(const std::vector<Volume>& volumes)
{
    const std::string id = std::to_string(getuid());
    const bool is_trial = std::getenv("ORVELLE_HOME");
    std::vector<std::string> candidates = {dataFolder() + "/Trash"};
    for (const Volume& volume : volumes) {
        if (is_trial && !volume.path.starts_with(homeFolder() + "/"))
            continue;
        // A folder that all users share counts only when they can't put links or their own folders in place of others'.
        struct stat shared;
        const std::string top = volume.path == "/" ? "" : volume.path;
        if (lstat((top + "/.Trash").c_str(), &shared) == 0 && S_ISDIR(shared.st_mode) && shared.st_mode & S_ISVTX)
            candidates.push_back(top + "/.Trash/" + id);
        candidates.push_back(top + "/.Trash-" + id);
    }
    std::erase_if(candidates, [](const std::string& path) { return !isTrash(path); });
    std::sort(candidates.begin(), candidates.end());
    candidates.erase(std::unique(candidates.begin(), candidates.end()), candidates.end());
    return candidates;
}

} // namespace platform
