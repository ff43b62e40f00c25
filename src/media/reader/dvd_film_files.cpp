#include "media/reader/dvd_film_files.h"

#include "foundation/big_endian.h"
#include "foundation/files/file.h"
#include "foundation/files/folder_iterator.h"
#include "foundation/files/paths.h"
#include "foundation/texts/format.h"
#include "foundation/texts/text_utilities.h"

#include <algorithm>
#include <cctype>
#include <filesystem>

constexpr size_t kDvdSector = 2048;

// In "VTS_01_2.VOB" the 2; none for files of other names.
static std::string::size_type FindPartNumber(const std::string& path)
{
    constexpr std::string_view kPattern = "VTS_00_0.VOB"; // 0 for any digit
    const std::string name = LGetFileNameFromPath(path);
    if (name.size() != kPattern.size())
        return std::string::npos;
    for (size_t i = 0; i < name.size(); i++) {
        const int character = static_cast<unsigned char>(name[i]);
        if (kPattern[i] == '0' ? !std::isdigit(character) : std::toupper(character) != kPattern[i])
            return std::string::npos;
    }
    return path.size() - 5;
}

bool IsDvdMenuFile(const std::string& path)
{
    const auto number = FindPartNumber(path);
    return number != std::string::npos ? path[number] == '0'
                                       : LCompareNoCase(LGetFileNameFromPath(path), "VIDEO_TS.VOB") == 0;
}

// A named pipe in a part's place would keep its reader waiting for somebody who writes.
static bool IsFile(const std::string& path)
{
    std::error_code none;
    return std::filesystem::is_regular_file(path, none);
}

std::string FindFirstDvdFile(const std::string& path)
{
    const auto number = FindPartNumber(path);
    if (number == std::string::npos || path[number] <= '1')
        return {};
    std::string part = path;
    while (part[number] > '1')
        if (part[number]--; !IsFile(part))
            return {};
    return part;
}

std::vector<std::string> FindFurtherDvdFiles(const std::string& path)
{
    std::vector<std::string> parts;
    const auto number = FindPartNumber(path);
    if (number == std::string::npos || path[number] != '1')
        return parts;
    std::string part = path;
    while (part[number] < '9') {
        part[number]++;
        if (!IsFile(part))
            break;
        parts.push_back(part);
    }
    return parts;
}

std::string FindMissingDvdFile(const std::string& path)
{
    const auto number = FindPartNumber(path);
    if (number == std::string::npos || path[number] == '0')
        return {};
    std::string part = path, missing;
    while (part[number] < '9') {
        part[number]++;
        if (!IsFile(part))
            missing = missing.empty() ? part : missing;
        else if (!missing.empty())
            return missing;
    }
    return {};
}

// Where the tables of a title set, and of the disc, name the sector in which the list of cells begins.
constexpr size_t kCellsOfMenu = 0xD8, kCellsOfFilms = 0xE0;

// How many sectors these cells take, as a file of tables tells; 0 when it doesn't.
static int64_t ReadSectors(const std::string& path, size_t cells)
{
    constexpr int64_t kLargestTables = 16 << 20;
    constexpr size_t kListHead = 8, kCellSize = 12;
    LFile file = LOpenToRead(path);
    std::string tables(file.IsOpen() ? std::clamp<int64_t>(file.Size(), 0, kLargestTables) : 0, '\0');
    tables.resize(file.Read(tables.data(), tables.size()));
    if (!tables.starts_with("DVDVIDEO-V") || tables.size() < kDvdSector)
        return 0;
    const size_t list = ReadBig32(&tables[cells]) * kDvdSector;
    if (list == 0 || list + kListHead > tables.size())
        return 0;
    const size_t end = std::min(list + ReadBig32(&tables[list + 4]) + 1, tables.size());
    int64_t sectors = 0;
    for (size_t next = list + kListHead + kCellSize; next <= end; next += kCellSize)
        sectors = std::max(sectors, int64_t(ReadBig32(&tables[next - 4])) + 1); // a cell ends with its last sector
    return sectors;
}

static bool IsCut(int64_t size, int64_t sectors)
{
    constexpr int64_t kLittle = 500; // sectors, about a second: not every program counts to the last one
    return size > 0 && size < (sectors - std::min(kLittle, sectors / 2)) * int64_t(kDvdSector); // 0 on some shares
}

bool IsDvdFilmCut(const std::string& path)
{
    const auto number = FindPartNumber(path);
    if (number == std::string::npos || path[number] != '1')
        return false;
    std::string tables = path;
    tables.replace(number, tables.npos, path.ends_with("VOB") ? "0.IFO" : "0.ifo");

    int64_t size = LOpenToRead(path).Size();
    for (const std::string& part : FindFurtherDvdFiles(path))
        size += LOpenToRead(part).Size();
    return IsCut(size, ReadSectors(tables, kCellsOfFilms));
}

// Players begin with the menu: without it, no film can be reached.
static std::string FindCutMenu(const std::string& tables)
{
    const int64_t sectors =
        LCompareNoCase(LGetFileExtension(tables), ".ifo") == 0 ? ReadSectors(tables, kCellsOfMenu) : 0;
    const std::string folder = LGetFolderFromPath(tables), name = LGetFileTitle(tables) + ".VOB";
    LFolderIterator menu;
    if (sectors == 0 || (menu.Open(folder, name) && !IsCut(LOpenToRead(menu.Path()).Size(), sectors)))
        return {};
    return LMakePath(folder, name);
}

std::string FindCutDvdFilm(const std::string& path)
{
    if (IsDvdFilmCut(path))
        return path;
    if (const std::string menu = FindCutMenu(path); !menu.empty())
        return menu;
    constexpr size_t kSetCount = 0x3E;
    std::string tables(kSetCount + 2, '\0');
    if (LCompareNoCase(LGetFileNameFromPath(path), "VIDEO_TS.IFO") != 0)
        return {};
    LFile file = LOpenToRead(path);
    if (!file.IsOpen() || file.Read(tables.data(), tables.size()) != tables.size() ||
        !tables.starts_with("DVDVIDEO-VMG"))
        return {};
    for (int set = 1; set <= std::min<int>(ReadBig16(&tables[kSetCount]), 99); set++) {
        const std::string film = LFormat("VTS_%.2d_1.VOB", set);
        if (!LFolderIterator().Open(LGetFolderFromPath(path), film))
            return LMakePath(LGetFolderFromPath(path), film);
    }
    return {};
}
