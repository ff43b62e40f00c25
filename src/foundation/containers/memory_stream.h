#pragma once

#include <cstddef>
#include <cstdint>
#include <memory>
#include <span>

// A file in memory: tables of discs are written here, also out of order. What was never written is zero.
class LMemoryStream {
public:
    // False when there is not enough memory; then nothing more is taken, so that a gap cannot go unnoticed. The data
    // may be a part of what the stream holds.
    bool Write(const void* data, size_t byte_count);

    uint64_t Position() const { return m_position; }
    void Seek(uint64_t position) { m_position = position; }
    uint64_t Size() const { return m_size; }
    bool SetSize(uint64_t size);
    std::span<uint8_t> Bytes() { return {m_bytes.get(), m_size}; }
    std::span<const uint8_t> Bytes() const { return {m_bytes.get(), m_size}; }

private:
    using Buffer = std::unique_ptr<uint8_t[]>;

    bool Reserve(uint64_t size, Buffer& previous);

    Buffer m_bytes;
    uint64_t m_size = 0;
    uint64_t m_capacity = 0;
    uint64_t m_position = 0;
    bool m_failed = false;
};
