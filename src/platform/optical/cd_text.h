#pragma once

#include <cstdint>
#include <string>
#include <vector>

namespace platform {

// The texts of a music CD, in ISO 8859-1.
struct CdTexts {
    struct Entry {
        std::string title, artist;
    };
    std::string genre;          // a disc has one
    std::vector<Entry> entries; // the album, then each track
};

// As they are written before the first track: packs of 18 bytes. There is room for some 3,000 letters: the longest
// texts are shortened until all fit. Empty when there is no text.
std::vector<uint8_t> makeCdTextPacks(CdTexts& texts);

} // namespace platform
