#pragma once

#include "discrec/filesystems/image_output.h"
#include "discrec/filesystems/item_names.h"

// What the descriptors of a disc say about all of it.
struct VolumeFacts {
    std::string label;
    std::string set_identifier; // begins with 16 hexadecimal digits that no other disc has
    LDateTime time = 0;
    uint32_t sector_count = 0;
};

// ISO 9660 as ECMA-119 has it, or its second tree with Unicode names, which is called Joliet. Both hold the same files.
class Iso9660Tree {
public:
    enum class Kind { Primary, Joliet };

    // Items and facts stay the caller's, who completes them (where the content of files lies) before anything is
    // written.
    Iso9660Tree(Kind kind, const std::vector<ImageItem>& items, const VolumeFacts& facts);

    const std::vector<NamedItem>& Names() const { return m_names; }
    // False when there are more than the path tables can number.
    bool CanHoldFolders() const { return m_folders.size() <= 0xFFFF; }

    // Puts the tables and folders behind each other from this sector on and answers the first sector after them.
    uint32_t Place(uint32_t first_sector);

    void WriteDescriptor(ImageOutput& out) const;
    void WriteFolders(ImageOutput& out) const;

private:
    std::string Identifier(const NamedItem& named) const;
    std::string FolderContent(uint32_t folder) const;
    std::string PathTable(bool big_endian) const;
    std::string TextField(std::string_view text, size_t width) const;

    const std::vector<ImageItem>& m_items;
    const VolumeFacts& m_facts;
    Kind m_kind;
    std::vector<NamedItem> m_names;
    std::vector<uint32_t> m_folders;      // indexes into m_names, in the order of the path tables
    std::vector<uint32_t> m_folder_sizes; // in bytes, for each of them
    std::vector<uint32_t> m_folder_numbers;
    uint32_t m_path_table_size = 0;
    uint32_t m_path_table_sector = 0;
};
