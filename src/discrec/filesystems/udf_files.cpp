/*
 * Finds the sector behind the last one that the files or folders of a UDF disc occupy, by
 * following their records. FindEndOfUdfFiles goes through the tree level by level: ParseRecord
 * tells where the content of a record lies, and ParseFolder turns a folder's content into the next
 * blocks to visit. FindEndOfUdfFolders needs only the one record of the metadata partition. Blocks
 * count from the start of the partition, which is added before each read or comparison. An empty
 * answer means that the end could not be determined.
 */
#include "discrec/filesystems/udf_files.h"

#include "discrec/filesystems/udf_tag.h"

#include <algorithm>
#include <deque>
#include <set>
#include <vector>

namespace {

struct Extent {
    uint32_t block; // of the partition
    uint32_t byte_count;
};

// Of a file or folder.
struct Record {
    bool is_folder = false;
    std::string content = {}; // when it is so short that it stands in the record
    std::vector<Extent> extents = {};
};

// Expects a whole sector, which both callers check first. Empty when the record is of another kind
// or doesn't list its extents completely.
std::optional<Record> ParseRecord(const std::string& sector)
{
    constexpr unsigned kFolder = 4;
    enum { kShortAddresses, kLongAddresses, kNoExtendedAddresses, kContent };
    const unsigned what_follows = sector[34] & 7;
    if (!IsUdfFileRecord(sector) || what_follows == kNoExtendedAddresses || what_follows > kContent)
        return {};
    Record record{.is_folder = sector[27] == kFolder};
    const size_t lengths = UdfTagOf(sector) == UdfTag::FileEntry ? 168 : 208;
    // Attributes of variable length come before the addresses: in a FileEntry without them, 24
    // bytes of addresses reach from 176 to 200. Both ends are held within the sector, so a damaged
    // length can't lead behind it.
    size_t at = std::min<size_t>(lengths + 8 + size_t(ReadU32(sector, lengths)), kSectorSize);
    const size_t end = std::min<size_t>(at + ReadU32(sector, lengths + 4), kSectorSize);
    if (what_follows == kContent) {
        record.content = sector.substr(at, end - at);
        return record;
    }
    // Both forms begin with the length and the block, so the loop differs only in its step.
    const size_t address_size = what_follows == kShortAddresses ? 8 : 16;
    for (; at + address_size <= end; at += address_size) {
        constexpr uint32_t kLength = 0x3fffffff, kMoreElsewhere = 3;
        const uint32_t length = ReadU32(sector, at), kind = length >> 30;
        // The list goes on in another block, and without that part the end could come out too
        // small.
        if (kind == kMoreElsewhere)
            return {};
        if (kind == 0 && length > 0) // others have room, but no content
            record.extents.push_back({ReadU32(sector, at + 4), length & kLength});
    }
    return record;
}

// The blocks with the records of what lies in a folder.
std::vector<uint32_t> ParseFolder(std::string_view content)
{
    // The entry for the folder above would only lead back up the tree.
    constexpr unsigned kDeletedOrAbove = 4 | 8;
    constexpr size_t kShortest = 38;
    std::vector<uint32_t> blocks;
    for (size_t at = 0; at + kShortest <= content.size() && UdfTagOf(content.substr(at)) == UdfTag::FileIdentifier;) {
        if (!(content[at + 18] & kDeletedOrAbove))
            blocks.push_back(ReadU32(content, at + 24));
        // A name of 9 bytes with no other data makes 47, so the next entry begins 48 further on.
        // The cast keeps name lengths above 127 from turning negative.
        at += RoundUp(kShortest + ReadU16(content, at + 36) + uint8_t(content[at + 19]), 4);
    }
    return blocks;
}

} // namespace

std::optional<int64_t> FindEndOfUdfFiles(const std::function<std::string(uint32_t first_sector, uint32_t count)>& read,
    const std::string& volume, const std::string& partition)
{
    constexpr uint32_t kLargestFolder = 32 * 1024 * 1024;
    constexpr uint64_t kMostToRead = 256 * 1024 * 1024; // no person's disc has so many files
    if (volume.size() != kSectorSize || partition.size() != kSectorSize)
        return {};
    // With any other layout, a block could not be found by simply adding the start of the
    // partition.
    const bool has_one_plain_partition = ReadU32(volume, 268) == 1 && volume[440] == 1;
    if (!has_one_plain_partition)
        return {};
    const uint32_t start = ReadU32(partition, 188);
    const std::string file_set = read(start + ReadU32(volume, 252), 1);
    if (file_set.size() != kSectorSize)
        return {};

    int64_t end = 0;
    bool has_files = false;
    std::deque<uint32_t> blocks = {ReadU32(file_set, 404)}; // of the topmost folder
    // Several names may lead to one record, and damaged folders may form a circle; each block is
    // queued once, so the loop ends.
    std::set<uint32_t> seen = {blocks.front()};
    uint64_t byte_count_read = 0;
    for (; !blocks.empty(); blocks.pop_front()) {
        // Counted before the read, so that a record that can't be read still moves the end.
        end = std::max(end, int64_t(start) + blocks.front() + 1);
        const std::string sector = read(start + blocks.front(), 1);
        if (sector.size() != kSectorSize) // it isn't there
            continue;
        const std::optional<Record> record = ParseRecord(sector);
        if (!record || byte_count_read > kMostToRead)
            return {};
        has_files |= !record->is_folder;
        std::string content = record->content;
        for (const auto& [block, byte_count] : record->extents) {
            end = std::max(end, int64_t(start) + block + int64_t(SectorsFor(byte_count)));
            // Content is read for folders only; the extents of files just move the end. Each part
            // is cut to its byte count, since the filling of its last sector would otherwise stand
            // between two entries and stop ParseFolder.
            if (record->is_folder && content.size() < kLargestFolder)
                content += read(start + block, uint32_t(SectorsFor(std::min(byte_count, kLargestFolder))))
                               .substr(0, byte_count);
        }
        byte_count_read += kSectorSize + content.size();
        if (record->is_folder)
            for (const uint32_t block : ParseFolder(content))
                if (seen.insert(block).second)
                    blocks.push_back(block);
    }
    return has_files ? std::optional(end) : std::nullopt;
}

std::optional<int64_t> FindEndOfUdfFolders(
    const std::function<std::string(uint32_t first_sector, uint32_t count)>& read, const std::string& volume,
    const std::string& partition)
{
    // The first entry of the partition table starts at 440 and takes 6 bytes, as a plain one does.
    constexpr size_t kSecondPartition = 446;
    if (volume.size() != kSectorSize || partition.size() != kSectorSize ||
        volume.compare(kSecondPartition + 5, 23, "*UDF Metadata Partition") != 0)
        return {};
    const uint32_t start = ReadU32(partition, 188), place = ReadU32(volume, kSecondPartition + 40);
    // This much is known even when the record can't be read or parsed, so the answer is then the
    // sector behind it.
    int64_t end = int64_t(start) + place + 1;
    const std::string sector = read(start + place, 1);
    if (const std::optional<Record> record = sector.size() == kSectorSize ? ParseRecord(sector) : std::nullopt)
        for (const auto& [block, byte_count] : record->extents)
            end = std::max(end, int64_t(start) + block + int64_t(SectorsFor(byte_count)));
    return end;
}
