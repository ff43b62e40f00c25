#pragma once

#include "foundation/big_endian_table.h"

// A table of an IFO file.
class IfoTable : public BigEndianTable {
public:
    static constexpr size_t kSectorSize = 2048;

    void SetLastByte(size_t place) { Set32(place, uint32_t(GetSize() - 1)); } // tables tell where they end

    // Tables of a file begin with a sector, whose number is the answer.
    uint32_t AddInNewSector(const IfoTable& table)
    {
        const uint32_t sector = FillSector();
        Add(table);
        return sector;
    }
    uint32_t FillSector() // the sectors are then complete; answers how many
    {
        AddZeros((kSectorSize - GetSize() % kSectorSize) % kSectorSize);
        return uint32_t(GetSize() / kSectorSize);
    }
};
