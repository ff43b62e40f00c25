#pragma once

#include <cstddef>
#include <cstdint>

// What encoded pictures are read from and written to: open files, or memory.
namespace platform {

class PictureSource {
public:
    virtual ~PictureSource() = default;
    virtual size_t read(void* out, size_t byte_count) = 0; // fewer at the end
    virtual bool seek(uint64_t position) = 0;
    virtual uint64_t position() const = 0;
    virtual uint64_t size() const = 0;
};

class PictureSink {
public:
    virtual ~PictureSink() = default;
    virtual bool write(const void* data, size_t byte_count) = 0;
    virtual bool seek(uint64_t position) = 0;
    virtual uint64_t position() const = 0;
};

} // namespace platform
