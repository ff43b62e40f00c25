#pragma once

#include "discrec/types/disk_type.h"

#include <cstdint>
#include <span>

// How the window calls a disc type, and where the person chooses it. Data discs of all file systems look alike.
struct DiscLook {
    DiskType type;   // of data discs the one with ISO 9660
    int32_t command; // of the menu item and the toolbar button; 0: none
    const char* burn_text;
    const char* burn_tip;
    const char* new_disc_text; // in the dialog for a new disc; null: it doesn't offer this one
    const char* new_disc_tip;
};

std::span<const DiscLook> DiscLooks();       // in the order of that dialog
std::span<const DiscLook> OfferedNewDiscs(); // those that it offers
const DiscLook& GetDiscLook(DiskType type);
