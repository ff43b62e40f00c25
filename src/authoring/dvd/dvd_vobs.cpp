/*
 * Joins neighbouring VOBUs into cells, a new one beginning wherever the VOB or cell number differs
 * from the VOBU before.
 */
#include "authoring/dvd/dvd_vobs.h"

std::vector<DvdCell> FindCells(const VobuTable& vobus)
{
    std::vector<DvdCell> cells;
    for (const VobuTableEntry& vobu : vobus) {
        if (cells.empty() || cells.back().vob_id != vobu.vob_id || cells.back().number != vobu.cell_id)
            cells.push_back({vobu.vob_id, vobu.cell_id, 0, vobu.start_sector, 0, 0});
        DvdCell& cell = cells.back();
        cell.duration += vobu.end_time - vobu.start_time;
        // Overwritten by each VOBU, so that the last one counts.
        cell.last_vobu_sector = vobu.start_sector;
        cell.last_sector = vobu.start_sector + vobu.sector_count - 1;
    }
    return cells;
}
