#pragma once

#include "foundation/files/file.h"

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

struct LAiffChunk {
    static constexpr int64_t kFirst = 12; // where the first one begins

    int64_t start = 0; // of what is in it
    uint32_t size = 0;

    int64_t End() const { return start + size + size % 2; }
};

// The next one of that kind, from the beginning of any chunk on.
std::optional<LAiffChunk> LFindAiffChunk(LFile& file, std::string_view id, int64_t offset = LAiffChunk::kFirst);

std::string LReadAiffBytes(LFile& file, int64_t offset, int64_t size); // fewer at the end of the file

// What the "COMM" chunk tells.
struct LAiffFormat {
    uint16_t channels = 0;
    uint16_t bits_per_sample = 0;
    uint32_t sample_rate = 0;
    std::string compression = "NONE";
    int64_t end = 0; // of the chunk, in the file
};

std::optional<LAiffFormat> LReadAiffFormat(LFile& file);
