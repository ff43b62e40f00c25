#pragma once

#include "foundation/big_endian.h"

#include <cstddef>
#include <cstdint>
#include <span>
#include <string_view>
#include <vector>

// A table of an IFO file while it is put together. Numbers are big-endian.
class IfoTable {
public:
    static constexpr size_t kSectorSize = 2048;

    size_t GetSize() const { return m_bytes.size(); }
    const std::vector<uint8_t>& GetBytes() const { return m_bytes; }

    void Add8(uint32_t value) { m_bytes.push_back(uint8_t(value)); }
    void Add16(uint32_t value) { WriteBig16(AddZeros(2), value); }
    void Add32(uint32_t value) { WriteBig32(AddZeros(4), value); }
    void Add(std::span<const uint8_t> bytes) { m_bytes.insert(m_bytes.end(), bytes.begin(), bytes.end()); }
    void Add(const IfoTable& table) { Add(table.m_bytes); }
    uint8_t* AddZeros(size_t count)
    {
        m_bytes.resize(m_bytes.size() + count);
        return m_bytes.data() + m_bytes.size() - count;
    }

    uint8_t* At(size_t place) { return m_bytes.data() + place; }
    void Set16(size_t place, uint32_t value) { WriteBig16(At(place), value); }
    void Set32(size_t place, uint32_t value) { WriteBig32(At(place), value); }
    void SetText(size_t place, std::string_view text) { text.copy(reinterpret_cast<char*>(At(place)), text.size()); }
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
        m_bytes.resize((m_bytes.size() + kSectorSize - 1) / kSectorSize * kSectorSize);
        return uint32_t(m_bytes.size() / kSectorSize);
    }

private:
    std::vector<uint8_t> m_bytes;
};
