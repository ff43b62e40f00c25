#pragma once

#include "discrec/filesystems/udf_tag.h"
#include "foundation/files/file.h"

#include <cstdint>
#include <functional>
#include <optional>
#include <string>
#include <string_view>

// Whether readers of UDF may begin with this sector, which knows its own number.
bool IsUdfAnchor(const std::string& sector, uint32_t number);

// Reads what an image or a disc says about itself. Everything in it may be damaged or made up.
class DiscImageReader {
public:
    // Answers whole sectors of 2048 bytes; fewer, or none, where they cannot be read.
    using ReadSectors = std::function<std::string(uint32_t first_sector, uint32_t count)>;

    // Where a computer that starts from the disc finds the loader.
    struct BootLoader {
        uint32_t sector = 0;
        uint64_t byte_count = 0;
    };

    bool Open(const std::string& path);
    void Open(ReadSectors read) { m_read = std::move(read); }
    void Close();

    // False when this is neither ISO 9660 nor UDF. The label may be empty.
    bool GetVolumeLabel(std::string& label) const;
    std::optional<BootLoader> FindBootLoader() const;
    bool IsVideoDvd() const;
    bool IsVideoBluray() const;

    // How many sectors hold data, by the file systems and the partitions; none when there is no file system that is
    // known here, and any sector may hold some.
    std::optional<int64_t> FindDataEnd() const;
    // By ISO 9660 and UDF alone, 0 without them: tables of partitions often promise more than there is. UDF, too, has
    // more than are there only when its files reach behind them.
    // On a disc that is formatted as it fills, which has room, only the files can tell.
    int64_t FindFileSystemEnd(int64_t there, bool has_room = false) const;
    // Whether a file goes on behind the first sectors.
    bool HasFileBehind(int64_t end) const;
    // Whether the last block that was written tells where all files are, as on a disc written once that is used like a
    // memory stick.
    bool IsReadFromEnd() const;

private:
    std::string ReadDescriptor(unsigned type) const;
    std::string ReadUdfDescriptor(UdfTag type) const;
    std::string ReadAnchor() const;
    bool GetUdfLabel(std::string& label) const;
    bool HasIsoFolder(std::string_view name) const;
    bool IsMarkedAsUdf() const;
    bool IsMarkedAsStick() const;
    int64_t FindIsoEnd() const;
    int64_t FindUdfEnd() const;
    int64_t FindPartitionEnd() const;
    int64_t FindMacPartitionEnd() const;
    bool FindIsoFile(const std::function<bool(uint32_t sector, uint64_t byte_count)>& look) const;
    std::optional<uint64_t> SizeOfFileAt(uint32_t sector) const;

    LFile m_file;
    ReadSectors m_read;
};
