/*
 * Builds the tables by which a player finds its way through a title set and through the whole
 * disc. Each file starts with a head of fixed fields; the tables follow, each from a new sector,
 * and the number of that sector goes into the head. MakeTitleSetIfo also leaves the size of its
 * set in sector_count, and MakeDiscIfo adds these up to tell where each set begins, so all title
 * sets have to be made before the disc.
 */
#include "authoring/dvd/ifo_files.h"

#include "authoring/dvd/ifo_fields.h"
#include "foundation/program_version.h"
#include "foundation/texts/format.h"

#include <algorithm>

namespace {

constexpr uint32_t kVersion = 0x0011;

// Where fields lie in the first sector of both kinds of files.
constexpr size_t kLastSectorOfSet = 12;
constexpr size_t kLastSectorOfIfo = 28;
constexpr size_t kVersionPlace = 32;
constexpr size_t kMenuVobs = 192;
constexpr size_t kMenuStreams = 256;

// Takes 8 bytes, with the end at byte 4. Callers fill that in with SetLastByte(4) when nothing
// more is to be added.
void AddCount(IfoTable& table, size_t count) // and room for where the table ends
{
    table.Add16(uint32_t(count));
    table.Add16(0);
    table.Add32(0);
}

// Buttons and commands count on a chain's number, so there is only one language.
IfoTable MakeMenuChains(const DvdMenu& menu, bool is_disc)
{
    constexpr uint32_t kDiscMenu = 0x82;
    constexpr uint32_t kTitleSetMenu = 0x83;
    constexpr size_t kPointerSize = 8;
    IfoTable unit;
    AddCount(unit, menu.chains.size());
    unit.AddZeros(menu.chains.size() * kPointerSize);
    for (size_t i = 0; i < menu.chains.size(); i++) {
        // Pointers are as wide as the head before them, so the first one lies at 8.
        const size_t pointer = (i + 1) * kPointerSize;
        // Only the first chain is marked as the menu's entrance; the others are reached by number.
        // JumpToTitleMenu carries the same 0x83.
        if (i == 0)
            *unit.At(pointer) = is_disc ? kDiscMenu : kTitleSetMenu;
        // Counted from the start of the unit and taken just before the chain is added. With three
        // chains, the first lies at 8 + 3 * 8 = 32.
        unit.Set32(pointer + 4, uint32_t(unit.GetSize()));
        unit.Add(MakeProgramChain(menu.chains[i], menu.vobs.streams));
    }
    unit.SetLastByte(4);

    IfoTable table;
    AddCount(table, 1);
    table.Add8('e');
    table.Add8('n');
    table.Add8(0);
    table.Add8(0x80); // there is a menu
    // The 4 bytes are those of this field itself: the unit begins at 12 + 4 = 16.
    table.Add32(uint32_t(table.GetSize() + 4));
    table.Add(unit);
    table.SetLastByte(4);
    return table;
}

// Needs at least one VOBU. The last VOB number serves as the count, which holds while VOBs are
// numbered from 1 without gaps.
IfoTable MakeCellAddresses(const VobuTable& vobus)
{
    IfoTable table;
    AddCount(table, vobus.back().vob_id);
    for (const DvdCell& cell : FindCells(vobus)) {
        table.Add16(cell.vob_id);
        table.Add8(cell.number);
        table.Add8(0);
        table.Add32(cell.first_sector);
        table.Add32(cell.last_sector);
    }
    table.SetLastByte(4);
    return table;
}

IfoTable MakeVobuAddresses(const VobuTable& vobus)
{
    IfoTable table;
    // The head of this table is only the place of its end, without a count.
    table.Add32(0);
    for (const VobuTableEntry& vobu : vobus)
        table.Add32(vobu.start_sector);
    table.SetLastByte(0);
    return table;
}

// For each second of the title the VOBU that begins then, or next. Players have room for so many entries; in a long
// title more seconds lie between two.
IfoTable MakeTimeMap(const VobuTable& vobus)
{
    constexpr int64_t kMostEntries = 2048;
    constexpr size_t kEntryCount = 14;
    // Measured between the starts of the first and last VOBU, so the table must not be empty.
    const int64_t seconds = (vobus.back().start_time - vobus.front().start_time) / 90'000;
    // Rounded up, so that the entries fit. Three hours are 10,800 seconds, which gives a step of 6
    // and at most 1800 entries. A title shorter than a second still needs a step of 1.
    const int64_t step = std::max<int64_t>((seconds + kMostEntries - 1) / kMostEntries, 1);
    IfoTable table;
    AddCount(table, 1);
    // The only map follows this field: 8 bytes of head and 4 of its own.
    table.Add32(12);
    table.Add8(uint32_t(step));
    table.Add8(0);
    // Room for the number of entries, at kEntryCount, known only after the loop.
    table.Add16(0);
    int64_t entry = 1;
    for (const VobuTableEntry& vobu : vobus) {
        // Entry 1 stands for one step after the start, not for the start itself. With a step of 6,
        // it is the first VOBU that begins at least 540,000 ticks in.
        if (vobu.start_time - vobus.front().start_time >= entry * step * 90'000) {
            table.Add32(vobu.start_sector);
            entry++;
        }
    }
    // The counter is already at the entry that would come next.
    table.Set16(kEntryCount, uint32_t(entry - 1));
    table.SetLastByte(4);
    return table;
}

// Each chapter is a program of the title's only chain.
IfoTable MakeChapters(size_t count)
{
    IfoTable table;
    AddCount(table, 1);
    table.Add32(12);
    for (uint32_t chapter = 1; chapter <= count; chapter++) {
        // The number of the chain, then that of the program in it.
        table.Add16(1);
        table.Add16(chapter);
    }
    table.SetLastByte(4);
    return table;
}

IfoTable MakeTitleChain(const DvdTitleSet& title_set)
{
    constexpr uint32_t kFirstTitle = 0x81000000;
    IfoTable table;
    AddCount(table, 1);
    table.Add32(kFirstTitle);
    // Where the chain begins: after 8 bytes of head and two fields of 4.
    table.Add32(16);
    table.Add(MakeProgramChain(title_set.chain, title_set.vobs.streams));
    table.SetLastByte(4);
    return table;
}

// The disc's menu and those of title sets are described alike, at places of their own.
struct MenuTables {
    size_t chains;
    size_t cells;
    size_t vobus;
};

void AddMenuTables(IfoTable& file, const DvdMenu& menu, const MenuTables& places, bool is_disc)
{
    if (!menu.chains.empty())
        file.Set32(places.chains, file.AddInNewSector(MakeMenuChains(menu, is_disc)));
    // Chains without a picture can exist where no page does, so only the rest depends on the VOBs.
    if (menu.vobs.IsEmpty())
        return;
    WriteStreamAttributes(file.At(kMenuStreams), menu.vobs.streams);
    file.Set32(places.cells, file.AddInNewSector(MakeCellAddresses(menu.vobs.vobus)));
    file.Set32(places.vobus, file.AddInNewSector(MakeVobuAddresses(menu.vobs.vobus)));
}

// The sectors of the whole set: these tables, the streams, and the tables once more.
uint32_t FinishFile(IfoTable& file, const DvdMenu& menu, uint32_t title_sectors)
{
    // The size enters the sums below, so no table may be added after this. With 10 sectors of
    // tables, 100 of menu and 5000 of title, the set has 2 * 10 + 100 + 5000 = 5120, the last one
    // is 5119, and the menu starts at 10.
    const uint32_t own_sectors = file.FillSector();
    const uint32_t all = 2 * own_sectors + menu.vobs.GetSectorCount() + title_sectors;
    file.Set32(kLastSectorOfSet, all - 1);
    file.Set32(kLastSectorOfIfo, own_sectors - 1);
    file.Set16(kVersionPlace, kVersion);
    if (!menu.vobs.IsEmpty())
        file.Set32(kMenuVobs, own_sectors);
    return all;
}

IfoTable MakeTitleList(const std::vector<DvdTitleSet>& title_sets)
{
    constexpr uint32_t kOneSequence = 0x3C; // with commands in all places
    IfoTable table;
    AddCount(table, title_sets.size());
    for (uint32_t number = 1; number <= title_sets.size(); number++) {
        table.Add8(kOneSequence);
        table.Add8(1); // angle
        // Chapters, one for each cell.
        table.Add16(uint32_t(title_sets[number - 1].chain.cells.size()));
        table.Add16(0); // for all ages
        table.Add8(number);
        table.Add8(1);  // title of the set
        // MakeDiscIfo fills this in once it knows its own size.
        table.Add32(0); // where the set begins
    }
    table.SetLastByte(4);
    return table;
}

IfoTable MakeStreamList(const std::vector<DvdTitleSet>& title_sets)
{
    constexpr size_t kSize = 776;
    constexpr size_t kMenu = 8;
    constexpr size_t kTitle = 264;
    IfoTable table;
    AddCount(table, title_sets.size());
    for (size_t i = 0; i < title_sets.size(); i++)
        table.Add32(uint32_t(8 + 4 * title_sets.size() + kSize * i));
    for (const DvdTitleSet& title_set : title_sets) {
        const size_t place = table.GetSize();
        table.AddZeros(kSize);
        table.Set32(place, kSize - 1);
        // Without a menu, its part of the block stays zero.
        if (!title_set.menu.vobs.IsEmpty())
            WriteStreamAttributes(table.At(place + kMenu), title_set.menu.vobs.streams);
        WriteStreamAttributes(table.At(place + kTitle), title_set.vobs.streams);
    }
    table.SetLastByte(4);
    return table;
}

} // namespace

// The title needs at least one VOBU, because the time map and the cell addresses look at the last
// one.
IfoTable MakeTitleSetIfo(DvdTitleSet& title_set)
{
    constexpr size_t kLastByte = 128;
    constexpr size_t kTitleVobs = 196;
    constexpr size_t kChapters = 200;
    constexpr size_t kChain = 204;
    constexpr size_t kTimeMap = 212;
    constexpr size_t kCells = 224;
    constexpr size_t kVobus = 228;
    constexpr size_t kTitleStreams = 512;
    IfoTable file;
    file.AddZeros(IfoTable::kSectorSize);
    file.SetText(0, "DVDVIDEO-VTS");
    // Set while the file is only its head, since it tells where the head ends and not the file.
    file.SetLastByte(kLastByte);
    WriteStreamAttributes(file.At(kTitleStreams), title_set.vobs.streams);
    file.Set32(kChapters, file.AddInNewSector(MakeChapters(title_set.chain.cells.size())));
    file.Set32(kChain, file.AddInNewSector(MakeTitleChain(title_set)));
    file.Set32(kTimeMap, file.AddInNewSector(MakeTimeMap(title_set.vobs.vobus)));
    AddMenuTables(file, title_set.menu, {.chains = 208, .cells = 216, .vobus = 220}, false);
    file.Set32(kCells, file.AddInNewSector(MakeCellAddresses(title_set.vobs.vobus)));
    file.Set32(kVobus, file.AddInNewSector(MakeVobuAddresses(title_set.vobs.vobus)));
    const uint32_t title_sectors = title_set.vobs.GetSectorCount();
    title_set.sector_count = FinishFile(file, title_set.menu, title_sectors);
    // The title follows the tables and the menu. FinishFile has filled the last sector, so this
    // only asks for the count again.
    file.Set32(kTitleVobs, file.FillSector() + title_set.menu.vobs.GetSectorCount());
    return file;
}

IfoTable MakeDiscIfo(const DvdCommand& first, const DvdMenu& menu, const std::vector<DvdTitleSet>& title_sets)
{
    constexpr size_t kVolumes = 38;
    constexpr size_t kTitleSets = 62;
    constexpr size_t kMaker = 64;
    constexpr size_t kLastByte = 128;
    constexpr size_t kFirstPlay = 132;
    constexpr size_t kTitles = 196;
    constexpr size_t kStreams = 208;
    constexpr size_t kHeadSize = 1024;
    constexpr size_t kTitleSize = 12;
    constexpr size_t kFarApart = 32 * IfoTable::kSectorSize; // of twins with little between: a scratch takes 16 sectors
    IfoTable file;
    file.AddZeros(kHeadSize);
    file.SetText(0, "DVDVIDEO-VMG");
    file.Set16(kVolumes, 1);
    file.Set16(kVolumes + 2, 1); // the first one
    *file.At(kVolumes + 4) = 1;  // side
    file.Set16(kTitleSets, uint32_t(title_sets.size()));
    file.SetText(kMaker, LFormat("Orvelle %s", kProgramVersion));
    // A place in bytes, unlike those of the tables below: this chain follows the head directly.
    file.Set32(kFirstPlay, kHeadSize);
    file.Add(MakeProgramChain({.before = {first}}, {}));
    // Covers the head and the first chain, so it comes before any table.
    file.SetLastByte(kLastByte);

    const uint32_t titles = file.AddInNewSector(MakeTitleList(title_sets));
    file.Set32(kTitles, titles);
    file.Set32(kStreams, file.AddInNewSector(MakeStreamList(title_sets)));
    AddMenuTables(file, menu, {.chains = 200, .cells = 216, .vobus = 220}, true);
    // Between the starts of the tables and of their copy lie the tables themselves and the menu.
    // If those take 16 sectors, 16 more are added. This has to happen before FinishFile counts the
    // sectors.
    const size_t until_twin = file.GetSize() + menu.vobs.GetSectorCount() * IfoTable::kSectorSize;
    if (until_twin < kFarApart)
        file.AddZeros(kFarApart - until_twin);
    uint32_t sector = FinishFile(file, menu, 0);
    for (size_t i = 0; i < title_sets.size(); i++) {
        // Skips the head of the title list, the entries before, and 8 bytes of this one. If the
        // disc's own part has 200 sectors and the first set 5000, the sets begin at 200 and 5200.
        file.Set32(titles * IfoTable::kSectorSize + 8 + kTitleSize * i + 8, sector);
        sector += title_sets[i].sector_count;
    }
    return file;
}
