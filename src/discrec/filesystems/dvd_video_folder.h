#pragma once

#include "discrec/filesystems/image_items.h"

#include <array>

// The order in which the files of VIDEO_TS lie on a disc: for the menu, then for each title set, the tables (IFO), the
// streams (VOB) and the copy of the tables (BUP).
bool LiesBeforeOnDvd(const LFileSystemNode& a, const LFileSystemNode& b);

// The tables of a DVD-Video name the sectors where its files begin. Most lie directly behind each other; but many
// programs, and most bought discs, leave gaps, and a player finds nothing where they are closed.
class DvdVideoPlaces {
public:
    // Where this file has to begin, when next is the first free sector. To be asked in the order of the disc.
    uint64_t Find(const ImageItem& file, uint64_t next);

private:
    void ReadTables(const std::string& path);

    uint64_t m_disc_start = 0; // the first sector of VIDEO_TS.IFO
    uint64_t m_set_start = 0;  // of the last IFO file
    // From m_set_start on; 0 when the tables don't say.
    uint32_t m_menu = 0;
    uint32_t m_titles = 0;
    uint32_t m_end = 0;
    std::array<uint32_t, 100> m_title_sets = {}; // from m_disc_start on
};
