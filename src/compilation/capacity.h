#pragma once

#include "compilation/compilation.h"
#include "discrec/drives/capacity_thread.h"
#include "discrec/drives/disk_burn_settings.h"

#include <cstdint>
#include <string>

struct CapacityLine {
    std::string label;
    std::string value;
    bool is_warning = false;
};

// What the disc offers and what the compilation takes of it, as it is shown beside the Burn button.
struct CapacityText {
    CapacityLine free;
    std::string used;
    double ratio = 0; // of the disc; above 1 the compilation is too large
    bool needs_other_disc = false;
};

// With what is known of the disc in the drive; kImageFileDrive: an image file.
CapacityText DescribeCapacity(
    const DiscContent& content, const LDiscCapacity& disc, int drive, const LDiskBurnSettings& settings);

uint64_t SizeOnDisc(const DiscContent& content); // of films an estimate
uint64_t SizeOfLongestFilm(const DiscContent& content);
