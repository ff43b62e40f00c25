/*
 * Finds optional libraries and programs by a fixed table of components, their files and their
 * packages. findComponent and whyNotOpened go from a component's name to its files,
 * findComponentLibrary from a file back to its component. A file is sought in the system first, by
 * findProgram or findLibrary, and then by findOwnFile in the component's own folder. Nothing stays
 * loaded here; callers get paths and texts.
 */
#include "platform/base/components.h"

#include "platform/base/child_process.h"
#include "platform/base/folders.h"

#include <algorithm>
#include <array>
#include <cstddef>
#include <dlfcn.h>
#include <filesystem>
#include <span>
#include <vector>

#include <libavcodec/version_major.h>
#include <libavformat/version_major.h>
#include <libavutil/version.h>
#include <libraw/libraw_version.h>
#include <libswresample/version_major.h>
#include <libswscale/version_major.h>

namespace platform {

namespace {

struct Entry {
    std::string_view name;
    // Places that an entry doesn't fill are null, so each loop over them has to skip null.
    std::array<const char*, 5> files; // all of them have to be there; the first is the one to load or run
    // May hold several names with a space between them, as for ffmpeg.
    const char* package;
};

// Libraries with the version whose functions and structures we know: that of the headers where these differ with it.
constexpr Entry kComponents[] = {
    {"unzip", {"unzip"}, "unzip"},
    {"zlib", {"libz.so.1"}, "zlib1g"},
    {"ffmpeg",
        {"libavcodec.so." AV_STRINGIFY(LIBAVCODEC_VERSION_MAJOR),
            "libavformat.so." AV_STRINGIFY(LIBAVFORMAT_VERSION_MAJOR),
            "libavutil.so." AV_STRINGIFY(LIBAVUTIL_VERSION_MAJOR),
            "libswscale.so." AV_STRINGIFY(LIBSWSCALE_VERSION_MAJOR),
            "libswresample.so." AV_STRINGIFY(LIBSWRESAMPLE_VERSION_MAJOR)},
        "libavformat" AV_STRINGIFY(LIBAVFORMAT_VERSION_MAJOR) // needs the packages of the others
        " libswscale" AV_STRINGIFY(LIBSWSCALE_VERSION_MAJOR)},
    {"heif", {"libheif.so.1"}, "libheif1"},
    {"raw", {"libraw_r.so." AV_STRINGIFY(LIBRAW_SHLIB_CURRENT)}, "libraw" AV_STRINGIFY(LIBRAW_SHLIB_CURRENT)},
    {"tiff", {"libtiff.so.6"}, "libtiff6"},
    {"pulse", {"libpulse.so.0"}, "libpulse0"},
    {"lame", {"libmp3lame.so.0"}, "libmp3lame0"},
    {"fluidsynth", {"libfluidsynth.so.3"}, "libfluidsynth3"}, // brings a sound font
    {"oggdec", {"oggdec"}, "vorbis-tools"},
    {"flac", {"flac"}, "flac"},
    {"faad", {"faad"}, "faad"},
};

// Where the system's loader looks: that differs with the processor and the distribution.
std::vector<std::string> libraryFolders()
{
    std::vector<std::string> folders = {"/usr/local/lib"};
    void* const program = dlopen(nullptr, RTLD_LAZY);
    Dl_serinfo size = {};
    if (dlinfo(program, RTLD_DI_SERINFOSIZE, &size) != 0)
        return folders;
    // The list's size is known only after the first dlinfo. Elements of this type give the right
    // alignment, and the + 1 rounds up: if one has 32 bytes, 100 bytes need 100 / 32 + 1 = 4 of
    // them.
    std::vector<std::max_align_t> memory(size.dls_size / sizeof(std::max_align_t) + 1);
    // The header from the first call is copied in before the second, which reads the size and
    // count from it.
    auto* const info = reinterpret_cast<Dl_serinfo*>(memory.data());
    *info = size;
    if (dlinfo(program, RTLD_DI_SERINFO, info) != 0)
        return folders;
    for (const Dl_serpath& path : std::span(info->dls_serpath, info->dls_cnt))
        folders.emplace_back(path.dls_name);
    return folders;
}

std::string findLibrary(const std::string& name)
{
    // Asked of the loader once, at the first call, and kept for the life of the process.
    static const std::vector<std::string> folders = libraryFolders();
    for (const std::string& folder : folders) {
        const std::string path = folder + "/" + name;
        std::error_code missing;
        if (std::filesystem::is_regular_file(path, missing))
            return path;
    }
    return "";
}

std::string findOwnFile(std::string_view component, std::string_view name)
{
    // What came with the program is preferred to what was downloaded.
    for (const std::string& folder : {resourceFolder() + "/components", downloadedComponentsFolder()}) {
        const std::string path = folder + "/" + std::string(component) + "/" + std::string(name);
        std::error_code missing;
        if (std::filesystem::is_regular_file(path, missing))
            return path;
    }
    return "";
}

std::string findFile(std::string_view component, const std::string& name)
{
    // The name decides: "libz.so.1" contains ".so." and is sought as a library, "flac" as a
    // program in PATH.
    const std::string path = name.find(".so.") == std::string::npos ? findProgram(name) : findLibrary(name);
    return path.empty() ? findOwnFile(component, name) : path;
}

} // namespace

Component findComponent(std::string_view name)
{
    for (const Entry& entry : kComponents) {
        if (entry.name != name)
            continue;
        for (const char* file : entry.files) {
            // One missing file makes the whole component missing. The package is returned all the
            // same, so that the caller can name what to install.
            if (file && findFile(name, file).empty())
                return {"", entry.package};
        }
        return {findFile(name, entry.files[0]), entry.package};
    }
    return {};
}

std::string whyNotOpened(std::string_view name)
{
    const auto entry = std::ranges::find(kComponents, name, &Entry::name);
    if (entry == std::end(kComponents))
        return "";
    for (const char* file : entry->files) {
        if (!file)
            continue;
        // Opening a library also loads those it depends on, so this finds a missing dependency
        // that a look at the file alone wouldn't show.
        void* const library = dlopen(findFile(name, file).c_str(), RTLD_LAZY | RTLD_LOCAL);
        if (!library)
            return dlerror();
        // It was opened as a test only, so the reference is given back.
        dlclose(library);
    }
    return "";
}

std::string downloadedComponentsFolder()
{
    return dataFolder() + "/Tavrin Software/Components";
}

std::string findComponentLibrary(std::string_view file)
{
    for (const Entry& entry : kComponents) {
        for (const char* known : entry.files) {
            // Compares the text, as file is a string_view. The system's folders aren't searched
            // here.
            if (known && known == file)
                return findOwnFile(entry.name, file);
        }
    }
    return "";
}

} // namespace platform
