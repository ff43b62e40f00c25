#pragma once

#include "foundation/threads/task_progress.h"
#include "platform/pictures/streams.h"

#include <bit>
#include <string_view>
#include <vector>

// What the encoders share that write their files themselves.

// Collects the numbers of a file in the byte order of its format.
class FileBytes {
public:
    explicit FileBytes(std::endian byte_order) : m_byte_order(byte_order) {}

    FileBytes& Add8(uint32_t number) { return Add(number, 1); }
    FileBytes& Add16(uint32_t number) { return Add(number, 2); }
    FileBytes& Add32(uint32_t number) { return Add(number, 4); }
    FileBytes& AddText(std::string_view text);
    FileBytes& AddBytes(const std::vector<uint8_t>& bytes);
    FileBytes& AddBits(const std::vector<uint8_t>& bits); // each 0 or 1, the first one highest in its byte
    FileBytes& AddZeros(size_t count);
    FileBytes& AlignTo(size_t size); // with zeros

    void Clear() { m_bytes.clear(); }
    size_t Size() const { return m_bytes.size(); }
    const std::vector<uint8_t>& Bytes() const { return m_bytes; }
    bool WriteTo(platform::PictureSink& output) const { return output.write(m_bytes.data(), m_bytes.size()); }

private:
    FileBytes& Add(uint32_t number, int byte_count);

    std::endian m_byte_order;
    std::vector<uint8_t> m_bytes;
};

// Writes what add_row (y, bytes) makes of each row, and tells how far it is.
template<class AddRow>
LTaskResult WriteRows(LTaskProgress& progress, platform::PictureSink& output, std::endian byte_order, int32_t height,
    const AddRow& add_row)
{
    FileBytes bytes(byte_order);
    for (int32_t y = 0; y < height; ++y) {
        bytes.Clear();
        add_row(y, bytes);
        if (!bytes.WriteTo(output))
            return LTaskResult::Failed;
        progress.SetProgress(double(y + 1) / height);
        if (progress.IsCancelled())
            return LTaskResult::Cancelled;
    }
    return LTaskResult::Done;
}
