/*
 * Builds little-endian numbers, chunks and whole WAV files as strings, which nest: Wave wraps the
 * chunks that Format and Chunk return.
 */
#pragma once

#include <cstdint>
#include <string>

// Pieces of WAV files, for those that no program writes.
inline std::string Number(uint64_t value, int byte_count)
{
    std::string bytes;
    for (int i = 0; i < byte_count; i++)
        bytes += char(value >> 8 * i);
    return bytes;
}

inline std::string Chunk(const std::string& id, const std::string& body)
{
    // A body of odd size gets a zero byte after it that the stated size leaves out.
    return id + Number(body.size(), 4) + body + std::string(body.size() % 2, '\0');
}

inline std::string Format(int tag, int channels, int sample_rate, int bits, int frame_size = 0)
{
    // Whole bytes only: 12 bits in one channel give 1, and 4 bits give 0.
    frame_size = frame_size ? frame_size : channels * bits / 8;
    return Chunk("fmt ", Number(tag, 2) + Number(channels, 2) + Number(sample_rate, 4) +
                             Number(sample_rate * frame_size, 4) + Number(frame_size, 2) + Number(bits, 2));
}

inline std::string Wave(const std::string& chunks)
{
    return Chunk("RIFF", "WAVE" + chunks);
}
