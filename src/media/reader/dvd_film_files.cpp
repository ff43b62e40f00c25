#include "media/reader/dvd_film_files.h"

#include "foundation/files/folders.h"
#include "foundation/files/paths.h"
#include "foundation/texts/text_utilities.h"

#include <cctype>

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

// FFmpeg puts this between the names of files that it is to read as one.
static bool CanBeJoined(const std::string& path)
{
    return path.find('|') == std::string::npos;
}

std::string FindFirstDvdFile(const std::string& path)
{
    const auto number = FindPartNumber(path);
    if (number == std::string::npos || path[number] <= '1' || !CanBeJoined(path))
        return {};
    std::string part = path;
    while (part[number] > '1')
        if (part[number]--; !LFileExists(part))
            return {};
    return part;
}

std::vector<std::string> FindFurtherDvdFiles(const std::string& path)
{
    std::vector<std::string> parts;
    const auto number = FindPartNumber(path);
    if (number == std::string::npos || path[number] != '1' || !CanBeJoined(path))
        return parts;
    std::string part = path;
    while (part[number] < '9') {
        part[number]++;
        if (!LFileExists(part))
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
        if (!LFileExists(part))
            missing = missing.empty() ? part : missing;
        else if (!missing.empty())
            return missing;
    }
    return {};
}
