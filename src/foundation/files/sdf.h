#pragma once

#include "foundation/files/file.h"

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

// The 'lsdf' container: nested, typed chunks in a file of our own (index of the decoded-audio cache, settings of
// effects).
enum class LSdfKind : uint16_t { Container = 0, Byte = 1, Int = 2, Float = 4, Text = 6, Bytes = 7 };

// The file must be seekable. The first failure ends the writing, and Close tells of it.
class LSdfWriter {
public:
    bool Open(LFile& file, uint32_t type, uint16_t sub_version);
    bool BeginChunk(uint16_t id, LSdfKind kind);
    bool EndChunk(); // the innermost one, also a container
    void WriteBytes(const void* data, size_t byte_count);
    void WriteByteChunk(uint16_t id, uint8_t value);
    void WriteIntChunk(uint16_t id, int32_t value);
    void WriteFloatChunk(uint16_t id, float value);
    void WriteTextChunk(uint16_t id, std::string_view text);
    bool Close(); // ends what is still open

private:
    void WriteChunk(uint16_t id, LSdfKind kind, const void* body, size_t byte_count);

    LFile* m_file = nullptr;
    bool m_ok = false;
    std::vector<int64_t> m_open_bodies; // where each of them begins
};

struct LSdfChunkHeader {
    uint16_t id = 0;
    LSdfKind kind = LSdfKind::Container;
    int64_t body_offset = 0;
    uint64_t size = 0; // of the body; never beyond the end of the chunk around it
};

class LSdfReader {
public:
    bool Open(LBufferedFile& file, uint32_t type);
    uint16_t SubVersion() const { return m_sub_version; }
    bool CheckTrailer(); // the file is complete, and nothing failed before

private:
    friend class LSdfChunkIterator;
    bool Read(int64_t offset, void* out, size_t byte_count);
    std::optional<LSdfChunkHeader> ReadChunkHeader(int64_t offset, int64_t container_end);

    LBufferedFile* m_file = nullptr;
    bool m_ok = false;
    uint16_t m_sub_version = 0;
    LSdfChunkHeader m_root;
};

// for (LSdfChunkIterator chunk(reader); chunk; chunk.Next()) switch (chunk->id) ...
class LSdfChunkIterator {
public:
    explicit LSdfChunkIterator(LSdfReader& reader) : LSdfChunkIterator(reader, reader.m_root) {}
    LSdfChunkIterator(LSdfReader& reader, const LSdfChunkHeader& container);

    explicit operator bool() const { return m_current.has_value(); }
    const LSdfChunkHeader& operator*() const { return *m_current; }
    const LSdfChunkHeader* operator->() const { return &*m_current; }
    bool Next(); // whatever was read of the current body

    // The body of the current chunk. False when it has another size or cannot be read.
    bool ReadBody(std::vector<uint8_t>& out);
    bool ReadByte(uint8_t& out) { return ReadValue(&out, sizeof out); }
    bool ReadInt(int32_t& out) { return ReadValue(&out, sizeof out); }
    bool ReadFloat(float& out) { return ReadValue(&out, sizeof out); }
    bool ReadString(std::string& out);

private:
    bool ReadValue(void* out, size_t byte_count);

    LSdfReader& m_reader;
    int64_t m_end = 0;
    std::optional<LSdfChunkHeader> m_current;
};
