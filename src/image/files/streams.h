/*
 * Adapts memory and files to the source and sink interfaces of the platform, so that a decoder or
 * encoder need not know which of them it works on. None of the adapters owns what it wraps: they
 * hold a span or a reference, so the data, stream or file must outlive them. The file adapters
 * keep no position of their own and share that of the file.
 */
#pragma once

#include "foundation/containers/memory_stream.h"
#include "foundation/files/file.h"
#include "platform/pictures/streams.h"

#include <algorithm>
#include <span>

// The two places that image files are read from and written to: each format is written once, for both.

class LMemoryReader : public platform::PictureSource {
public:
    explicit LMemoryReader(std::span<const uint8_t> data) : m_data(data) {}

    size_t read(void* out, size_t byte_count) override;
    bool seek(uint64_t position) override;
    uint64_t position() const override { return m_position; }
    uint64_t size() const override { return m_data.size(); }

private:
    std::span<const uint8_t> m_data;
    // Never beyond the end of m_data, as read subtracts it from the size without a check.
    uint64_t m_position = 0;
};

class LFileReader : public platform::PictureSource {
public:
    // A negative size counts as 0. The size is taken once, so the reader does not notice when the
    // file grows later.
    explicit LFileReader(LBufferedFile& file) : m_file(file), m_size(uint64_t(std::max<int64_t>(file.Size(), 0))) {}

    size_t read(void* out, size_t byte_count) override { return m_file.Read(out, byte_count); }
    bool seek(uint64_t position) override
    {
        // As in memory, a position past the end moves to the end and returns false.
        return m_file.Seek(int64_t(std::min(position, m_size))) && position <= m_size;
    }
    uint64_t position() const override { return uint64_t(m_file.Tell()); }
    uint64_t size() const override { return m_size; }

private:
    LBufferedFile& m_file;
    uint64_t m_size;
};

class LMemoryWriter : public platform::PictureSink {
public:
    explicit LMemoryWriter(LMemoryStream& stream) : m_stream(stream) {}

    bool write(const void* data, size_t byte_count) override { return m_stream.Write(data, byte_count); }
    bool seek(uint64_t position) override;
    uint64_t position() const override { return m_stream.Position(); }

private:
    LMemoryStream& m_stream;
};

class LFileWriter : public platform::PictureSink {
public:
    explicit LFileWriter(LFile& file) : m_file(file) {}

    bool write(const void* data, size_t byte_count) override { return m_file.Write(data, byte_count); }
    bool seek(uint64_t position) override { return m_file.Seek(int64_t(position)); }
    uint64_t position() const override { return uint64_t(m_file.Tell()); }

private:
    LFile& m_file;
};
