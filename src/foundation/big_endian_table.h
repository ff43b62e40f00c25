/*
 * Builds a byte table by adding at its end, while earlier places can still be filled in. A caller
 * can note GetSize, add zeros there and set the real value once it is known.
 */
#pragma once

#include "foundation/big_endian.h"

#include <cstddef>
#include <span>
#include <string_view>
#include <vector>

// A table of a disc's small files while it is put together. Numbers are big-endian.
class BigEndianTable {
public:
    size_t GetSize() const { return m_bytes.size(); }
    const std::vector<uint8_t>& GetBytes() const { return m_bytes; }

    void Add8(uint32_t value) { m_bytes.push_back(uint8_t(value)); }
    void Add16(uint32_t value) { WriteBig16(AddZeros(2), value); }
    void Add32(uint32_t value) { WriteBig32(AddZeros(4), value); }
    void Add(std::span<const uint8_t> bytes) { m_bytes.insert(m_bytes.end(), bytes.begin(), bytes.end()); }
    void Add(const BigEndianTable& table) { Add(table.m_bytes); }
    void AddText(std::string_view text) { m_bytes.insert(m_bytes.end(), text.begin(), text.end()); }
    // The pointer leads to the first new zero and holds only until the next addition, which may
    // move the bytes.
    uint8_t* AddZeros(size_t count)
    {
        m_bytes.resize(m_bytes.size() + count);
        return m_bytes.data() + m_bytes.size() - count;
    }

    // The Set methods write through this and never grow the table, so the whole value must lie
    // within GetSize.
    uint8_t* At(size_t place) { return m_bytes.data() + place; }
    void Set16(size_t place, uint32_t value) { WriteBig16(At(place), value); }
    void Set32(size_t place, uint32_t value) { WriteBig32(At(place), value); }
    void SetText(size_t place, std::string_view text) { text.copy(reinterpret_cast<char*>(At(place)), text.size()); }

private:
    std::vector<uint8_t> m_bytes;
};
