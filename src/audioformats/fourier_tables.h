#pragma once

#include <cstddef>
#include <cstdint>
#include <vector>

// What a fast Fourier transform of 2^bits points looks up. Entry i of cosine and sine belongs to i/size of a full turn.
struct FourierTables {
    uint64_t bits = 0;
    uint64_t size = 0;
    std::vector<uint64_t> reversed; // i with its bits in reverse order
    std::vector<double> cosine;
    std::vector<double> sine;

    void Init(uint64_t bits);
};
