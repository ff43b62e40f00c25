#pragma once

#include <cstdint>

// The file systems that a disc type asks for.
struct DiscFormat {
    bool iso9660 = false;
    bool joliet = false;
    unsigned udf_revision = 0;   // 0x102, 0x250 or none
    bool is_dvd_video = false;   // players look for the files of VIDEO_TS at fixed places
    uint32_t file_alignment = 1; // in sectors
    uint32_t write_unit = 1;     // sectors that the drive writes at once; the image ends with a whole unit
};

DiscFormat GetDiscFormat(int disc_type);
