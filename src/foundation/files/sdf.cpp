/*
 * Writes and reads nested chunks, each with its size in front. The writer doesn't know a size in
 * advance: it puts zero there, keeps the start of each open body on a stack and fills the size in
 * when the chunk ends. The reader checks the file header and the root chunk in Open, which must
 * come before any iterator. Iterators then go through one container each, jumping from body to
 * body. They share the reader's m_ok, so a failed read or a chunk that doesn't fit stops all of
 * them.
 */
#include "foundation/files/sdf.h"

#include "foundation/containers/allocation.h"

#include <algorithm>
#include <array>
#include <bit>
#include <cstring>

// File header:   "lsdf", u16 version, u32 type, u16 sub-version; then the root chunk and "lsdf" again
// Chunk header:  u16 id, u16 kind, u64 size of the body

namespace {

static_assert(std::endian::native == std::endian::little, "the file's numbers are copied as they are");

// 4 + 2 + 4 + 2 bytes for the file, 2 + 2 + 8 for a chunk.
constexpr size_t kHeaderSize = 12; // of the file and of each chunk
constexpr uint16_t kVersion = 1;
constexpr char kMagic[] = {'l', 's', 'd', 'f'};

using Header = std::array<uint8_t, kHeaderSize>;

template<class Number>
void Put(Header& header, size_t offset, Number value)
{
    // The type of value decides how many bytes are written, so it must be the one in the format.
    // memcpy also copes with offsets that are not aligned, such as 6 for the type.
    std::memcpy(header.data() + offset, &value, sizeof value);
}

template<class Number>
Number Get(const Header& header, size_t offset)
{
    Number value;
    std::memcpy(&value, header.data() + offset, sizeof value);
    return value;
}

} // namespace

bool LSdfWriter::Open(LFile& file, uint32_t type, uint16_t sub_version)
{
    m_file = &file;
    m_ok = true;
    m_open_bodies.clear();

    Header header;
    std::memcpy(header.data(), kMagic, sizeof kMagic);
    Put(header, 4, kVersion);
    Put(header, 6, type);
    Put(header, 10, sub_version);
    WriteBytes(header.data(), header.size());
    // The root chunk stays open until Close, and whatever is written in between becomes its
    // content.
    return BeginChunk(0, LSdfKind::Container);
}

bool LSdfWriter::BeginChunk(uint16_t id, LSdfKind kind)
{
    Header header{}; // its size follows with the end of the chunk
    Put(header, 0, id);
    Put(header, 2, kind);
    WriteBytes(header.data(), header.size());
    if (m_ok)
        m_open_bodies.push_back(m_file->Tell());
    return m_ok;
}

bool LSdfWriter::EndChunk()
{
    if (!m_ok || m_open_bodies.empty())
        return false;
    const int64_t body = m_open_bodies.back();
    const int64_t end = m_file->Tell();
    // For a container this counts the headers of the chunks inside as well as their bodies.
    const uint64_t size = end - body;
    m_open_bodies.pop_back();
    // The size is the last 8 bytes of the header: a body at 24 has it at 16. The second Seek goes
    // back to the end, or the next chunk would overwrite this body.
    m_ok = body >= 0 && end >= 0 && m_file->Seek(body - sizeof size) && m_file->Write(&size, sizeof size) &&
           m_file->Seek(end);
    return m_ok;
}

void LSdfWriter::WriteBytes(const void* data, size_t byte_count)
{
    m_ok = m_ok && m_file->Write(data, byte_count);
}

void LSdfWriter::WriteChunk(uint16_t id, LSdfKind kind, const void* body, size_t byte_count)
{
    // Results need no look here: after a failure m_ok turns the following calls into nothing.
    BeginChunk(id, kind);
    WriteBytes(body, byte_count);
    EndChunk();
}

void LSdfWriter::WriteByteChunk(uint16_t id, uint8_t value)
{
    WriteChunk(id, LSdfKind::Byte, &value, sizeof value);
}

void LSdfWriter::WriteIntChunk(uint16_t id, int32_t value)
{
    WriteChunk(id, LSdfKind::Int, &value, sizeof value);
}

void LSdfWriter::WriteFloatChunk(uint16_t id, float value)
{
    WriteChunk(id, LSdfKind::Float, &value, sizeof value);
}

void LSdfWriter::WriteTextChunk(uint16_t id, std::string_view text)
{
    const std::string with_end(text);
    // The zero at the end is part of the body, so "ab" takes 3 bytes.
    WriteChunk(id, LSdfKind::Text, with_end.c_str(), with_end.size() + 1);
}

bool LSdfWriter::Close()
{
    // A second Close writes nothing and repeats the result of the first.
    if (!m_file)
        return m_ok;
    // After a failure EndChunk leaves the stack as it is, so without m_ok this would never end.
    while (m_ok && !m_open_bodies.empty())
        EndChunk();
    WriteBytes(kMagic, sizeof kMagic);
    m_file = nullptr;
    return m_ok;
}

bool LSdfReader::Open(LBufferedFile& file, uint32_t type)
{
    m_file = &file;
    m_ok = true;

    Header header;
    m_ok = Read(0, header.data(), header.size()) && std::memcmp(header.data(), kMagic, sizeof kMagic) == 0 &&
           Get<uint16_t>(header, 4) == kVersion && Get<uint32_t>(header, 6) == type;
    if (!m_ok)
        return false;
    m_sub_version = Get<uint16_t>(header, 10);

    const auto root = ReadChunkHeader(kHeaderSize, file.Size());
    m_ok = root && root->id == 0 && root->kind == LSdfKind::Container;
    m_root = root.value_or(LSdfChunkHeader());
    return m_ok;
}

bool LSdfReader::Read(int64_t offset, void* out, size_t byte_count)
{
    // Offsets count from the start of the file, so it doesn't matter where the last read stopped.
    m_ok = m_ok && m_file->Skip(offset - m_file->Tell()) && m_file->Read(out, byte_count) == byte_count;
    return m_ok;
}

std::optional<LSdfChunkHeader> LSdfReader::ReadChunkHeader(int64_t offset, int64_t container_end)
{
    Header header;
    if (!Read(offset, header.data(), header.size()))
        return std::nullopt;
    const int64_t body = offset + int64_t(kHeaderSize);
    const auto size = Get<uint64_t>(header, 4);
    // The first test keeps the difference from being negative, which would turn into a huge
    // unsigned number. Nothing is added to size, so it can't overflow. In a container that ends at
    // 100, a chunk at 80 has its body at 92 and room for 8 bytes.
    m_ok = body <= container_end && size <= uint64_t(container_end - body);
    if (!m_ok)
        return std::nullopt;
    return LSdfChunkHeader{Get<uint16_t>(header, 0), Get<LSdfKind>(header, 2), body, size};
}

bool LSdfReader::CheckTrailer()
{
    char trailer[sizeof kMagic];
    return Read(m_root.body_offset + int64_t(m_root.size), trailer, sizeof trailer) &&
           std::memcmp(trailer, kMagic, sizeof kMagic) == 0;
}

LSdfChunkIterator::LSdfChunkIterator(LSdfReader& reader, const LSdfChunkHeader& container) : m_reader(reader)
{
    if (!reader.m_ok || container.kind != LSdfKind::Container)
        return;
    m_end = container.body_offset + int64_t(container.size);
    // An empty container is no error. Reading a header there would fail and stop the whole reader.
    if (container.size > 0)
        m_current = reader.ReadChunkHeader(container.body_offset, m_end);
}

bool LSdfChunkIterator::Next()
{
    if (!m_current)
        return false;
    const int64_t next = m_current->body_offset + int64_t(m_current->size);
    // Ending exactly at m_end is the normal end. A few bytes left over, too short for a header,
    // count as a failure.
    m_current = next < m_end ? m_reader.ReadChunkHeader(next, m_end) : std::nullopt;
    return m_current.has_value();
}

bool LSdfChunkIterator::ReadBody(std::vector<uint8_t>& out)
{
    out.clear();
    // The size comes from the file, so memory is checked before resize. When it is short, m_ok
    // stays true and Next still works.
    if (!m_current || !LHasMemoryFor(m_current->size))
        return false;
    out.resize(m_current->size);
    if (!m_reader.Read(m_current->body_offset, out.data(), out.size()))
        out.clear();
    return m_reader.m_ok;
}

bool LSdfChunkIterator::ReadValue(void* out, size_t byte_count)
{
    // A wrong size is refused before anything is read, so the caller may go on to the next chunk.
    return m_current && m_current->size == byte_count && m_reader.Read(m_current->body_offset, out, byte_count);
}

bool LSdfChunkIterator::ReadString(std::string& out)
{
    std::vector<uint8_t> body;
    const bool done = ReadBody(body);
    // Stops at the first zero, or takes the whole body if it has none; after a failure out is
    // empty.
    out.assign(body.begin(), std::find(body.begin(), body.end(), 0));
    return done;
}
