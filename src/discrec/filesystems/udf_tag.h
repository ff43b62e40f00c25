#pragma once

#include "discrec/filesystems/byte_writer.h"

// Each descriptor of UDF begins with the number that tells what it is.
enum class UdfTag : uint16_t {
    PrimaryVolume = 1,
    Anchor = 2,
    ImplementationUse = 4,
    Partition = 5,
    LogicalVolume = 6,
    UnallocatedSpace = 7,
    Terminator = 8,
    Integrity = 9,
    FileSet = 256,
    FileIdentifier = 257,
    FileEntry = 261,
    ExtendedFileEntry = 266,
};

inline UdfTag UdfTagOf(std::string_view sector)
{
    return UdfTag(ReadU16(sector, 0));
}

// Whether a sector is the record of a file or folder.
inline bool IsUdfFileRecord(std::string_view sector)
{
    const UdfTag tag = UdfTagOf(sector);
    return tag == UdfTag::FileEntry || tag == UdfTag::ExtendedFileEntry;
}
