#pragma once

#include <cstdint>
#include <functional>
#include <optional>
#include <string>

// The first sector behind all files of UDF: a partition may be larger than its disc. None when there are no files, or
// when they aren't listed in the plain way of a disc that was written at once. It is told by the descriptors of the
// volume and its partition.
std::optional<int64_t> FindEndOfUdfFiles(const std::function<std::string(uint32_t first_sector, uint32_t count)>& read,
    const std::string& volume, const std::string& partition);

// The same behind the folders of a volume that keeps them apart from its files, as Blu-ray discs do.
std::optional<int64_t> FindEndOfUdfFolders(
    const std::function<std::string(uint32_t first_sector, uint32_t count)>& read, const std::string& volume,
    const std::string& partition);
