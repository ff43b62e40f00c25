#include "platform/base/folders.h"

#include "platform/base/files.h"

#include <climits>
#include <cstdlib>
#include <fstream>
#include <pwd.h>
#include <sys/stat.h>
#include <unistd.h>

namespace platform {

namespace {

std::string environment(const char* name)
{
    const char* value = getenv(name);
    return value ? value : "";
}

// Where the desktop or the user has put this kind of file, else its usual place below the home folder.
std::string baseFolder(const char* variable, const char* below_home)
{
    const std::string set = environment("ORVELLE_HOME").empty() ? environment(variable) : "";
    return set.starts_with('/') ? set : homeFolder() + below_home;
}

const char* const kUserFolderNames[] = {
    "DESKTOP", "DOCUMENTS", "DOWNLOAD", "MUSIC", "PICTURES", "VIDEOS", "TEMPLATES", "PUBLICSHARE"};

} // namespace

std::string homeFolder()
{
    for (const char* variable : {"ORVELLE_HOME", "HOME"}) {
        if (const std::string home = environment(variable); !home.empty())
            return home;
    }
    const passwd* user = getpwuid(getuid());
    return user ? user->pw_dir : "/";
}

std::string configFolder()
{
    return baseFolder("XDG_CONFIG_HOME", "/.config");
}

std::string dataFolder()
{
    return baseFolder("XDG_DATA_HOME", "/.local/share");
}

std::string cacheFolder()
{
    return baseFolder("XDG_CACHE_HOME", "/.cache") + "/orvelle";
}

std::string runtimeFolder()
{
    constexpr const char* kBelowHome = "/.cache/runtime";
    std::string base = baseFolder("XDG_RUNTIME_DIR", kBelowHome);
    struct stat facts;
    // After "su", the variable still names the folder of the user before. In containers it may name /tmp, where others
    // could make ours.
    if (stat(base.c_str(), &facts) != 0 || facts.st_uid != geteuid() || facts.st_mode & S_IWOTH)
        base = homeFolder() + kBelowHome;
    const std::string folder = base + "/orvelle";
    createFolders(folder, 0700);
    return folder;
}

std::string temporaryFolder()
{
    if (environment("ORVELLE_HOME").empty()) {
        const std::string set = environment("TMPDIR");
        return set.starts_with('/') ? set : "/tmp";
    }
    const std::string folder = homeFolder() + "/tmp";
    createFolders(folder, 0700);
    return folder;
}

// The file is written for a shell: XDG_MUSIC_DIR="$HOME/Music".
std::string userFolder(UserFolder kind)
{
    const std::string start = std::string("XDG_") + kUserFolderNames[int(kind)] + "_DIR=\"";
    std::ifstream file(configFolder() + "/user-dirs.dirs");
    std::string found;
    for (std::string line; std::getline(file, line);) {
        line.erase(0, line.find_first_not_of(" \t"));
        if (!line.starts_with(start))
            continue;
        line.erase(0, start.size());
        found.clear();
        if (line.starts_with("$HOME")) {
            found = homeFolder();
            line.erase(0, 5);
        }
        for (size_t i = 0; i < line.size() && line[i] != '"'; ++i) {
            if (line[i] == '\\' && i + 1 < line.size())
                ++i;
            found += line[i];
        }
    }
    return found.starts_with('/') ? found : "";
}

std::string executablePath()
{
    char path[PATH_MAX];
    const ssize_t size = readlink("/proc/self/exe", path, sizeof path);
    return size > 0 ? std::string(path, size) : "";
}

// bin/orvelle finds share/orvelle beside its folder, where it is installed and where it was built.
std::string resourceFolder()
{
    const std::string program = executablePath();
    const std::string folder = program.substr(0, program.rfind('/'));
    return folder.substr(0, folder.rfind('/')) + "/share/orvelle";
}

} // namespace platform
