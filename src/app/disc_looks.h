#pragma once

#include "discrec/types/disk_type.h"

#include <cstdint>
#include <span>

// How the window offers a disc type. Data discs of all file systems look alike.
struct DiscLook {
    DiskType type;   // of data discs the one with ISO 9660
    int32_t command; // of the menu item and the toolbar button
    const char* title;
    const char* tip; // in the dialog for a new disc
};

std::span<const DiscLook> DiscLooks();       // in the order of that dialog
const DiscLook* FindDiscLook(DiskType type); // null: only command lines and projects know it
