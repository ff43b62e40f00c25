#pragma once

#include "discrec/filesystems/disc_image.h"
#include "discrec/filesystems/image_output.h"

// The loader of a disc that a computer can start from, and the two sectors by which its firmware finds it (El Torito).
class BootImage {
public:
    static constexpr size_t kBootSectorSize = 512; // the unit in which firmware counts

    // Of the floppy disk that the catalogue calls by this type, else 0.
    static size_t FloppySize(unsigned media_type);

    // On failure a note says why.
    bool Load(const std::string& path, DiscImageNotes& notes);

    // Puts the catalogue and the loader from this sector on and answers the first sector after them.
    uint32_t Place(uint32_t first_sector);

    void WriteDescriptor(ImageOutput& out) const;
    void WriteCatalogAndLoader(ImageOutput& out) const;

private:
    std::string m_loader;
    uint32_t m_sector = 0; // of the catalogue; the loader follows
    bool m_has_table = false;
};

// A loader that is the image of a hard disk. Firmware starts from it when it has one partition.
struct HardDisk {
    static constexpr unsigned kMediaType = 4; // in the catalogue

    static HardDisk Find(std::string_view beginning); // of the loader

    unsigned partition_type = 0; // 0: it is none
    uint64_t size = 0;           // up to the partition's end
};

// Many loaders keep a table in their bytes 8 to 63, in which they expect to be told where they lie.
struct BootInfoTable {
    static constexpr size_t kOffset = 8;
    static constexpr size_t kEnd = 64;

    // Whether the loader has room for such a table: an empty one, or one that was filled in for another disc.
    static bool IsIn(std::string_view loader);
    static void Fill(std::string& loader, uint32_t loader_sector);
    // What the table says of the loader that lies in this sector; 0 when this is no table.
    static uint32_t LoaderSize(std::string_view beginning, uint32_t loader_sector);
};
