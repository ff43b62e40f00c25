#pragma once

#include "media/dvd/vobu_table.h"

// The streams in the VOB files of a title or menu. Pictures are MPEG-2 and 720 pixels wide.
struct DvdStreams {
    bool is_pal = false;
    bool is_widescreen = false;
    bool has_sound = false; // AC-3, two channels
    int sub_pictures = 0;
};

// Finished VOB files.
struct DvdVobs {
    DvdStreams streams;
    VobuTable vobus;

    bool IsEmpty() const { return vobus.empty(); }
    uint32_t GetSectorCount() const { return IsEmpty() ? 0 : vobus.back().start_sector + vobus.back().sector_count; }
};

// A piece of a film that playback can go to. Times are 90,000ths.
struct DvdCell {
    uint8_t vob_id;
    uint8_t number; // in its VOB
    int64_t duration;
    uint32_t first_sector;
    uint32_t last_vobu_sector;
    uint32_t last_sector;
};

// The VOBUs of a cell have its number.
std::vector<DvdCell> FindCells(const VobuTable& vobus);
