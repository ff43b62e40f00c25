#include "disc.h"

#include <algorithm>
#include <cctype>
#include <cstdio>
#include <fcntl.h>
#include <filesystem>
#include <map>
#include <sys/stat.h>
#include <unistd.h>

#include <dvdread/dvd_udf.h>

namespace fs = std::filesystem;

std::string title_set_file(int title_set, int part, const char* extension)
{
    char name[32];
    std::snprintf(name, sizeof name, "VTS_%02d_%d.%s", title_set, part, extension);
    return name;
}

namespace {

// Every name that a DVD-Video can have, in the order in which the files lie on a disc.
std::vector<std::string> names_in_order()
{
    std::vector<std::string> names = {"VIDEO_TS.IFO", "VIDEO_TS.VOB", "VIDEO_TS.BUP"};
    for (int title_set = 1; title_set <= 99; title_set++) {
        names.push_back(title_set_file(title_set, 0, "IFO"));
        for (int part = 0; part <= 9; part++)
            names.push_back(title_set_file(title_set, part, "VOB"));
        names.push_back(title_set_file(title_set, 0, "BUP"));
    }
    return names;
}

std::map<std::string, fs::path> paths_by_name(const fs::path& folder)
{
    std::map<std::string, fs::path> paths;
    for (const fs::directory_entry& entry : fs::directory_iterator(folder)) {
        std::string name = entry.path().filename();
        std::transform(name.begin(), name.end(), name.begin(), [](unsigned char c) { return std::toupper(c); });
        paths[name] = entry.path();
    }
    return paths;
}

uint32_t read_u32(const uint8_t* at)
{
    return uint32_t(at[0]) << 24 | at[1] << 16 | at[2] << 8 | at[3];
}

// How far behind itself an IFO expects its backup.
uint32_t backup_distance(const DiscFile& ifo)
{
    uint8_t head[32] = {};
    Disc::read(ifo, 0, head, sizeof head);
    return read_u32(head + 12) - read_u32(head + 28);
}

// A small set of files is spread a little, so that one scratch can't hit both the IFO and its backup.
constexpr uint64_t widest_gap = 32;

} // namespace

Disc::Disc(const char* path, dvd_reader_t* reader)
{
    std::map<std::string, fs::path> paths;
    if (fs::is_directory(path)) {
        paths = paths_by_name(path);
        if (const auto inner = paths.find("VIDEO_TS"); inner != paths.end())
            paths = paths_by_name(inner->second);
    } else {
        image_ = open(path, O_RDONLY);
        image_size_ = fs::file_size(path);
    }

    uint64_t next_sector = 0;
    uint64_t backup_sector = 0;
    for (const std::string& name : names_in_order()) {
        DiscFile file;
        file.name = name;
        if (is_image()) {
            uint32_t size = 0;
            file.sector = UDFFindFile(reader, ("/VIDEO_TS/" + name).c_str(), &size);
            file.size = size;
            file.offset = file.sector * 2048;
            file.descriptor = image_;
            if (file.sector == 0)
                continue;
        } else {
            const auto found = paths.find(name);
            if (found == paths.end())
                continue;
            file.size = fs::file_size(found->second);
            file.descriptor = open(found->second.c_str(), O_RDONLY);
            file.sector = next_sector;
            if (name.ends_with(".IFO"))
                backup_sector = next_sector + backup_distance(file);
            else if (name.ends_with(".BUP") && backup_sector > next_sector && backup_sector < next_sector + widest_gap)
                file.sector = backup_sector;
            next_sector = file.sector + file.sectors();
        }
        files_.push_back(file);
    }
}

Disc::~Disc()
{
    for (const DiscFile& file : files_)
        if (file.descriptor != image_)
            close(file.descriptor);
    if (is_image())
        close(image_);
}

const DiscFile* Disc::find(const std::string& name) const
{
    for (const DiscFile& file : files_)
        if (file.name == name)
            return &file;
    return nullptr;
}

size_t Disc::read(const DiscFile& file, uint64_t at, void* to, size_t size)
{
    if (at >= file.size)
        return 0;
    const ssize_t got = pread(file.descriptor, to, std::min<uint64_t>(size, file.size - at), file.offset + at);
    return got < 0 ? 0 : got;
}

std::string Disc::read_whole(const DiscFile& file)
{
    std::string bytes(file.size, '\0');
    bytes.resize(read(file, 0, bytes.data(), bytes.size()));
    return bytes;
}
