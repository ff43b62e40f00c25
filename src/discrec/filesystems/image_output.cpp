#include "discrec/filesystems/image_output.h"

#include <algorithm>
#include <cstring>

void ImageOutput::Write(std::string_view bytes)
{
    while (!bytes.empty()) {
        const std::span<char> room = Room();
        if (room.empty())
            return;
        const size_t count = std::min(room.size(), bytes.size());
        std::memcpy(room.data(), bytes.data(), count);
        Advance(count);
        bytes.remove_prefix(count);
    }
}

void ImageOutput::WriteZeros(uint64_t byte_count)
{
    while (byte_count > 0) {
        const std::span<char> room = Room();
        if (room.empty())
            return;
        const size_t count = std::min<uint64_t>(room.size(), byte_count);
        std::memset(room.data(), 0, count);
        Advance(count);
        byte_count -= count;
    }
}
