#pragma once

#include "discrec/filesystems/byte_writer.h"

#include <cstddef>
#include <span>

// Takes the bytes of an image from its first to its last.
class ImageOutput {
public:
    virtual ~ImageOutput() = default;

    // Where the next bytes may be put, at least one; then tell with Advance how many they were.
    // Empty once nobody wants the rest of the image.
    virtual std::span<char> Room() = 0;
    virtual void Advance(size_t byte_count) = 0;

    uint64_t Position() const { return m_position; }
    bool IsStopped() { return Room().empty(); }

    void Write(std::string_view bytes);
    void WriteZeros(uint64_t byte_count);
    void FillSector() { WriteZeros((kSectorSize - m_position % kSectorSize) % kSectorSize); }
    void FillTo(uint32_t sector) { WriteZeros(uint64_t(sector) * kSectorSize - m_position); }

protected:
    uint64_t m_position = 0;
};
