#pragma once

#include <array>
#include <cstdint>
#include <string>
#include <vector>

// What a DVD's tables say about one VOBU: a group of pictures with its sound. Addresses are sectors, times 90,000ths.
struct VobuTableEntry {
    static constexpr int64_t kNoTime = -1;

    int64_t first_decoding_time = 0; // of its first picture; 0 when there is none
    int64_t start_time = kNoTime;
    int64_t end_time = kNoTime;
    uint64_t first_audio = 0;  // from the VOBU's own start; 0 when there is none
    uint64_t video_mark = 0;   // not 0 when it holds pictures
    uint32_t start_sector = 0; // in the title, over all its files
    uint64_t file_offset = 0;
    std::array<uint32_t, 3> reference_ends = {}; // of the first pictures that others need
    uint8_t vob_id = 0;
    uint8_t file_number = 0; // the part of the title that holds it, from 1 on
    uint32_t sector_count = 0;
    uint8_t cell_id = 1;
};

// In the order of the film.
using VobuTable = std::vector<VobuTableEntry>;

// Where a pack lies, for its VOBU's entry.
struct PackPlace {
    uint64_t in_file = 0;  // bytes
    uint64_t in_title = 0; // bytes, over all its files
    uint8_t file_number = 1;
};

// Walks through the packets of one pack, from a position on, which moves behind the packet that is found. It stops at a
// sub-picture and, without an entry, at a navigation packet, and returns where its data lies. With an entry it goes on
// to the end, notes there what the packets tell, and returns the last navigation packet. 0 when there is none.
size_t WalkPack(const uint8_t* pack, size_t& position, uint16_t& start_code, VobuTableEntry* entry = nullptr,
    const PackPlace& place = {});

// Makes the table of a title that is written. The pattern names its files by title set and part; one without "%" is the
// name of the only file. False when there is none or one can't be read.
bool ScanVobFiles(const std::string& folder, const std::string& pattern, int title_set, VobuTable& table);

// Of a menu's file, which is one VOBU.
bool ReadSingleVobu(const std::string& path, VobuTableEntry& entry);
