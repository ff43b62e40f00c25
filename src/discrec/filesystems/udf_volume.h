#pragma once

#include "discrec/filesystems/iso9660_tree.h"
#include "discrec/filesystems/udf_tag.h"

// The UDF file system of an image, revision 1.02 or 2.50, as ECMA-167 and OSTA have it. Where things lie, in sectors:
//
//   16        what says that this is UDF, behind the descriptors of ISO 9660 when there are some
//   32, 48    the descriptors of the volume, twice
//   64        how the volume was left
//   256       the anchor, by which readers find the descriptors; another one is the last sector of the image
//   from 257  the partition: the records (one sector for each file and folder, then the lists of the folders), and
//             behind them, placed by the caller, the content of the files
//
// Revision 2.50 keeps the records in a partition of their own inside the first, and all of it twice. Readers use the
// one behind the files; the one before them is for a scratched disc. (The other way round, programs that look for the
// end of the image take the records there for waste.)
//
// What ECMA-167 and UDF call it:
//
//   record of a file or folder     ICB with a file entry; from revision 2.50 on with an extended one
//   address, and a long one        short_ad and long_ad, which also names the partition
//   list of a folder               file identifier descriptors
//   partition of the records       metadata partition; the two copies are the metadata file and its mirror
//   how the volume was left        logical volume integrity descriptor
class UdfVolume {
public:
    static constexpr uint32_t kFirstSector = 32;
    static constexpr uint32_t kAnchorSector = 256;

    // Items and facts stay the caller's, who completes them (where the content of files lies) before anything is
    // written.
    UdfVolume(unsigned revision, ItemNameRule names, const std::vector<ImageItem>& items, const VolumeFacts& facts);

    const std::vector<NamedItem>& Names() const { return m_names; }
    uint64_t LargestFile() const; // that its record has room for

    // Each answers the first sector after what it has placed.
    uint32_t Place();
    uint32_t PlaceSecondRecords(uint32_t first_sector);

    void WriteRecognition(ImageOutput& out) const;
    void WriteVolume(ImageOutput& out) const; // from kFirstSector to the end of the records
    void WriteSecondRecords(ImageOutput& out) const;
    void WriteAnchor(ImageOutput& out) const;

private:
    struct FileFacts {
        unsigned type = 0;
        uint64_t size = 0;
        LDateTime time = 0;
        unsigned link_count = 0;
        uint32_t unique_id = 0;
        bool long_addresses = false; // those that also name the partition
        ByteWriter extents = {};
    };

    bool HasRecordPartition() const { return m_revision >= 0x250; }
    std::string Descriptor(UdfTag type, uint32_t sector, const ByteWriter& body) const;
    void WriteDescriptor(ImageOutput& out, UdfTag type, const ByteWriter& body, uint32_t first_sector = 0) const;
    void WriteDescriptors(ImageOutput& out) const;
    void WriteIntegrity(ImageOutput& out) const;
    void WriteRecordFile(ImageOutput& out, unsigned type, uint32_t first_sector) const;
    void WriteRecords(ImageOutput& out) const;
    ByteWriter FileSet() const;
    ByteWriter FileRecord(const FileFacts& file) const;
    FileFacts FactsOfFile(const ImageItem& item) const;
    FileFacts FactsOfFolder(uint32_t index) const;
    std::string FolderContent(uint32_t folder) const;
    void AddRecordAddress(ByteWriter& out, uint32_t index) const;
    void AddDomain(ByteWriter& out) const;

    const std::vector<ImageItem>& m_items;
    const VolumeFacts& m_facts;
    unsigned m_revision;
    std::vector<NamedItem> m_names; // their sectors count from m_records
    uint32_t m_partition;           // its first sector
    uint32_t m_records = 0;         // their first sector
    uint32_t m_record_sectors = 0;
    uint32_t m_second_records = 0;
};
