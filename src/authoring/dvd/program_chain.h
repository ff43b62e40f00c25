#pragma once

#include "authoring/dvd/dvd_command.h"
#include "authoring/dvd/dvd_vobs.h"
#include "authoring/dvd/ifo_table.h"

#include <array>

// The colours of a chain's sub-pictures, as 0xRRGGBB.
using DvdPalette = std::array<uint32_t, 16>;
constexpr DvdPalette kDvdPalette = {0x0000FF, 0xFFFF00, 0x00FF00, 0xFF0000, 0x00FFFF, 0xFF00FF, 0x000000, 0xFFFFFF};

// What a player plays in one go: cells, and the commands before and after them. Without cells it only has commands.
struct ProgramChain {
    std::vector<DvdCell> cells = {};
    std::vector<DvdCommand> before = {};
    std::vector<DvdCommand> after = {};
    bool stays = false; // the last picture of each cell, as those of menus do
};

IfoTable MakeProgramChain(const ProgramChain& chain, const DvdStreams& streams);
