#pragma once

#include <array>
#include <cstdint>

// What a DVD player can be told to do. Chains of the disc's menu are its pages, and then one without a picture for each
// title, which only plays that.
using DvdCommand = std::array<uint8_t, 8>;

namespace dvd {

constexpr DvdCommand kStop = {0x30, 0x01};

constexpr DvdCommand PlayTitle(int title) // from the disc's menu, or when it is inserted
{
    return {0x30, 0x02, 0, 0, 0, uint8_t(title)};
}

constexpr DvdCommand CallDiscMenu(int chain) // from a title
{
    return {0x30, 0x08, uint8_t(chain >> 8), uint8_t(chain), 0x01, 0xC0};
}

} // namespace dvd
