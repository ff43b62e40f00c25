/*
 * Lays out a program chain as bytes: a head of fixed size, then the commands, the list of
 * programs, the cells' playback data and their VOB and cell numbers. Each of these tables is
 * appended in turn, and its offset is entered in the head just before. Offsets of tables that are
 * left out stay zero.
 */
#include "authoring/dvd/program_chain.h"

#include "authoring/dvd/ifo_fields.h"

#include <algorithm>

static constexpr size_t kHeadSize = 236;

static IfoTable MakeCommandTable(const ProgramChain& chain)
{
    IfoTable table;
    table.Add16(uint32_t(chain.before.size()));
    table.Add16(uint32_t(chain.after.size()));
    table.Add16(0); // commands of cells
    table.Add16(0);
    for (const auto* commands : {&chain.before, &chain.after})
        for (const DvdCommand& command : *commands)
            table.Add(command);
    // The place of the last byte, counted from the start of this table. With a single command of 8
    // bytes behind the 8 bytes of head, it is 15.
    table.Set16(6, uint32_t(table.GetSize() - 1));
    return table;
}

static void AddCells(IfoTable& table, const ProgramChain& chain, bool is_pal)
{
    constexpr uint32_t kClockStartsAnew = 0x02;
    constexpr uint32_t kSeamless = 0x08;
    constexpr uint32_t kForever = 255;
    for (size_t i = 0; i < chain.cells.size(); i++) {
        const DvdCell& cell = chain.cells[i];
        // The first cell has nothing before it to join; the others follow on without a break.
        table.Add8(i == 0 ? kClockStartsAnew : kSeamless);
        table.Add8(0);
        table.Add8(chain.stays ? kForever : 0);
        table.Add8(0);
        table.Add32(EncodePlaybackTime(cell.duration, is_pal));
        table.Add32(cell.first_sector);
        table.Add32(0);
        table.Add32(cell.last_vobu_sector);
        table.Add32(cell.last_sector);
    }
}

IfoTable MakeProgramChain(const ProgramChain& chain, const DvdStreams& streams)
{
    constexpr uint32_t kAvailable = 0x80;
    IfoTable table;
    const uint32_t count = uint32_t(chain.cells.size());
    int64_t duration = 0;
    for (const DvdCell& cell : chain.cells)
        duration += cell.duration;
    table.Add16(0);
    // Both counts are single bytes, so a chain must not have more than 255 cells.
    table.Add8(count); // programs: one for each cell
    table.Add8(count);
    table.Add32(EncodePlaybackTime(duration, streams.is_pal));
    table.Add32(0); // nothing is forbidden

    uint8_t* const sound = table.AddZeros(8 * 2);
    if (streams.has_sound && count > 0)
        sound[0] = kAvailable;
    uint8_t* const sub_pictures = table.AddZeros(32 * 4);
    for (int i = 0; i < streams.sub_pictures && count > 0; i++) { // the same for each shape of screen
        // Four bytes for each stream, all with its number, and the flag in the first: stream 1
        // becomes 81 01 01 01.
        std::fill_n(sub_pictures + 4 * i, 4, uint8_t(i));
        sub_pictures[4 * i] |= kAvailable;
    }
    table.AddZeros(8); // no neighbours
    for (const uint32_t color : kDvdPalette)
        table.Add32(EncodeColor(color));

    // At this point 228 bytes are written. The 8 that remain up to 236 hold four offsets of 16
    // bits, filled in below.
    const size_t places = table.GetSize(); // of the tables that follow
    table.AddZeros(kHeadSize - places);
    if (!chain.before.empty() || !chain.after.empty()) {
        table.Set16(places, uint32_t(table.GetSize()));
        table.Add(MakeCommandTable(chain));
    }
    if (count == 0)
        return table;
    table.Set16(places + 2, uint32_t(table.GetSize()));
    for (uint32_t program = 1; program <= count; program++)
        table.Add8(program);
    // An odd number of programs gets a zero byte, so that the next table begins at an even offset.
    table.AddZeros(count % 2);
    table.Set16(places + 4, uint32_t(table.GetSize()));
    AddCells(table, chain, streams.is_pal);
    table.Set16(places + 6, uint32_t(table.GetSize()));
    for (const DvdCell& cell : chain.cells) {
        table.Add16(cell.vob_id);
        table.Add8(0);
        table.Add8(cell.number);
    }
    return table;
}
