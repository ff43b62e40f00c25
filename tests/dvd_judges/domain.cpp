#include "domain.h"

#include <algorithm>
#include <cmath>
#include <cstdio>
#include <cstdlib>
#include <set>

namespace {

// Pointers to other units: a distance in sectors below two flags, of which the upper one says that it is valid.
constexpr uint32_t nowhere = 0x3fffffff;
constexpr uint32_t valid = 0x80000000;

constexpr double frames_apart = 0.1; // seconds by which a time may be off: rounding to frames, in either direction
constexpr int frame = 3604;          // the longest frame, 90 kHz

std::string hex(uint32_t value)
{
    char text[16];
    std::snprintf(text, sizeof text, "0x%x", value);
    return text;
}

std::string seconds_text(double seconds)
{
    char text[32];
    std::snprintf(text, sizeof text, "%.2f s", seconds);
    return text;
}

int decimal(uint8_t bcd)
{
    return (bcd >> 4) * 10 + (bcd & 15);
}

double seconds_of(const dvd_time_t& time)
{
    const int rate = time.frame_u >> 6 == 1 ? 25 : 30;
    return decimal(time.hour) * 3600 + decimal(time.minute) * 60 + decimal(time.second) +
           decimal(time.frame_u & 0x3f) / double(rate);
}

// At 29.97 frames a second some discs count 30 frames as a second, others keep to the clock: both are common.
bool is_time(const dvd_time_t& says, double seconds, double tolerance)
{
    const double shortest = says.frame_u >> 6 == 1 ? seconds : seconds / 1.001;
    const double value = seconds_of(says);
    return value > shortest - tolerance && value < seconds + tolerance;
}

uint32_t pointer(const Unit& from, const Unit& to)
{
    return valid | (from.first < to.first ? to.first - from.first : from.first - to.first);
}

// The lower flag only says how densely fast play may show pictures.
uint32_t without_hint(uint32_t pointer)
{
    return (pointer & nowhere) == nowhere ? nowhere : pointer & ~0x40000000;
}

int first_stream(const audio_attr_t& audio)
{
    switch (audio.audio_format) {
    case 0:
        return 0x80;
    case 2:
    case 3:
        return 0xc0;
    case 4:
        return 0xa0;
    case 6:
        return 0x88;
    }
    return -1;
}

bool is_sound(uint8_t stream)
{
    return (stream >= 0x80 && stream < 0xa8) || (stream >= 0xc0 && stream < 0xe0);
}

bool has_buttons(const Unit& unit)
{
    return (unit.pci.hli.hl_gi.hli_ss & 3) && unit.pci.hli.hl_gi.btn_ns;
}

} // namespace

void Domain::check() const
{
    if (!vobs_.units.empty()) {
        check_navigation_packs();
        check_cell_addresses();
        check_unit_addresses();
        check_video();
        check_audio();
    }
    for (const Chain& chain : chains)
        check_chain(chain);
}

std::vector<const CellRun*> Domain::runs_of(int vob, int cell) const
{
    std::vector<const CellRun*> found;
    for (const CellRun& run : vobs_.runs)
        if (run.vob == vob && run.cell == cell)
            found.push_back(&run);
    return found;
}

std::vector<const Unit*> Domain::units_of(const Chain& chain, int number) const
{
    const cell_position_t& position = chain.pgc->cell_position[number - 1];
    std::vector<const Unit*> units;
    for (const CellRun* run : runs_of(position.vob_id_nr, position.cell_nr))
        for (size_t i = run->first_unit; i <= run->last_unit; i++)
            units.push_back(&vobs_.units[i]);
    return units;
}

void Domain::check_navigation_packs() const
{
    for (const CellRun& run : vobs_.runs) {
        for (size_t i = run.first_unit; i <= run.last_unit; i++) {
            const Unit& unit = vobs_.units[i];
            const bool is_interleaved = unit.dsi.sml_pbi.category & 0x4000;
            check_positions(unit);
            check_times(i, run);
            check_sync(unit);
            if (!is_interleaved)
                check_neighbours(i, run);
        }
    }
}

void Domain::check_positions(const Unit& unit) const
{
    const dsi_gi_t& dsi = unit.dsi.dsi_gi;
    const uint32_t length = unit.last - unit.first;
    find_in_pack(unit, "PCI nv_pck_lbn", unit.pci.pci_gi.nv_pck_lbn, unit.first);
    find_in_pack(unit, "DSI nv_pck_lbn", dsi.nv_pck_lbn, unit.first);
    find_in_pack(unit, "DSI nv_pck_scr", dsi.nv_pck_scr, uint32_t(unit.clock));
    find_in_pack(unit, "DSI vobu_ea", dsi.vobu_ea, length);
    if (unit.first_picture_end == 0)
        return;
    const uint32_t picture_end = unit.first_picture_end - unit.first;
    if (dsi.vobu_1stref_ea < picture_end || dsi.vobu_1stref_ea > length)
        find_in_pack(unit, "DSI vobu_1stref_ea", dsi.vobu_1stref_ea, picture_end);
    for (const uint32_t end : {dsi.vobu_2ndref_ea, dsi.vobu_3rdref_ea})
        if (end > length)
            find_in_pack(
                unit, "DSI vobu_2ndref_ea or vobu_3rdref_ea", std::to_string(end), "at most " + std::to_string(length));
}

void Domain::check_times(size_t index, const CellRun& run) const
{
    const Unit& unit = vobs_.units[index];
    const pci_gi_t& pci = unit.pci.pci_gi;
    const dsi_gi_t& dsi = unit.dsi.dsi_gi;

    // Pictures that are shown before the first one in the stream put off its time a little.
    const int64_t put_off = unit.first_picture_time - unit.start();
    if (unit.first_picture_time >= 0 && (put_off < -1 || put_off > 4 * frame))
        find_in_pack(unit, "PCI vobu_s_ptm", int64_t(unit.start()), unit.first_picture_time);

    const bool last_of_vob = index + 1 == vobs_.units.size() || vobs_.units[index + 1].vob() != unit.vob();
    if (!last_of_vob)
        find_in_pack(unit, "PCI vobu_e_ptm", unit.end(), vobs_.units[index + 1].start());
    else if (unit.seconds() <= 0)
        find_in_pack(unit, "PCI vobu_e_ptm", std::to_string(unit.end()), "more than " + std::to_string(unit.start()));
    const bool ends_within =
        int32_t(pci.vobu_se_e_ptm - unit.start()) > 0 && int32_t(pci.vobu_se_e_ptm - unit.end()) <= frame;
    if (pci.vobu_se_e_ptm != 0 && !ends_within)
        find_in_pack(unit, "PCI vobu_se_e_ptm", pci.vobu_se_e_ptm, unit.end());

    const double elapsed = int32_t(unit.start() - vobs_.units[run.first_unit].start()) / 90000.0;
    if (!is_time(pci.e_eltm, elapsed, frames_apart))
        find_in_pack(unit, "PCI e_eltm", seconds_text(seconds_of(pci.e_eltm)), seconds_text(elapsed));
    if (!is_time(dsi.c_eltm, elapsed, frames_apart))
        find_in_pack(unit, "DSI c_eltm", seconds_text(seconds_of(dsi.c_eltm)), seconds_text(elapsed));

    const uint32_t vob_start = vobs_.units[run.vob_first_unit].start();
    const uint32_t vob_end = vobs_.units[run.vob_last_unit].end();
    if (std::abs(int32_t(unit.dsi.sml_pbi.vob_v_s_s_ptm - vob_start)) > frame)
        find_in_pack(unit, "DSI vob_v_s_s_ptm", unit.dsi.sml_pbi.vob_v_s_s_ptm, vob_start);
    if (std::abs(int32_t(unit.dsi.sml_pbi.vob_v_e_e_ptm - vob_end)) > frame)
        find_in_pack(unit, "DSI vob_v_e_e_ptm", unit.dsi.sml_pbi.vob_v_e_e_ptm, vob_end);
}

void Domain::check_neighbours(size_t index, const CellRun& run) const
{
    const Unit& unit = vobs_.units[index];
    const vobu_sri_t& search = unit.dsi.vobu_sri;
    const uint32_t next = index < run.last_unit ? pointer(unit, vobs_.units[index + 1]) : nowhere;
    const uint32_t previous = index > run.first_unit ? pointer(unit, vobs_.units[index - 1]) : nowhere;
    find_in_pack(unit, "DSI next_vobu", hex(without_hint(search.next_vobu)), hex(next));
    find_in_pack(unit, "DSI prev_vobu", hex(without_hint(search.prev_vobu)), hex(previous));
    if (!leads_to_unit(unit, search.next_video, true))
        find_in_pack(unit, "DSI next_video", hex(search.next_video), hex(next));
    if (!leads_to_unit(unit, search.prev_video, false))
        find_in_pack(unit, "DSI prev_video", hex(search.prev_video), hex(previous));

    static constexpr int steps[19] = {240, 120, 60, 20, 15, 14, 13, 12, 11, 10, 9, 8, 7, 6, 5, 4, 3, 2, 1};
    for (int i = 0; i < 19; i++) {
        check_search(index, run, true, steps[i], without_hint(search.fwda[i]));
        check_search(index, run, false, steps[18 - i], without_hint(search.bwda[i]));
    }
}

const Unit* Domain::unit_behind(const Unit& unit, uint32_t says, bool forward) const
{
    const uint32_t away = says & nowhere;
    return says & valid ? vobs_.unit_at(forward ? unit.first + away : unit.first - away) : nullptr;
}

bool Domain::leads_to_unit(const Unit& unit, uint32_t says, bool forward) const
{
    return (says & nowhere) == nowhere || unit_behind(unit, says, forward);
}

// The pointers for fast play lead to the unit that plays so many half seconds later or earlier; one unit more or less
// is not seen. Beyond the cell they may lead nowhere.
void Domain::check_search(size_t index, const CellRun& run, bool forward, int half_seconds, uint32_t says) const
{
    const Unit& unit = vobs_.units[index];
    const uint32_t time = unit.start() + (forward ? 1 : -1) * half_seconds * 45000;
    const auto cell_begin = vobs_.units.begin() + run.first_unit;
    const auto cell_end = vobs_.units.begin() + run.last_unit + 1;
    const auto right =
        std::partition_point(cell_begin, cell_end, [&](const Unit& other) { return int32_t(time - other.end()) >= 0; });
    const bool in_cell = right != cell_end && int32_t(time - cell_begin->start()) >= 0;
    const std::string field =
        std::string(forward ? "DSI forward " : "DSI backward ") + seconds_text(half_seconds / 2.0);

    if (says == nowhere) {
        const bool at_edge = forward ? right + 1 == cell_end : right == cell_begin;
        if (in_cell && !at_edge)
            find_in_pack(unit, field, hex(says), hex(pointer(unit, *right)));
        return;
    }
    const Unit* target = unit_behind(unit, says, forward);
    if (in_cell && (!target || std::abs(target - &*right) > 1))
        find_in_pack(unit, field, hex(says), hex(pointer(unit, *right)));
    else if (!target)
        find_in_pack(unit, field, hex(says), hex(nowhere));
}

void Domain::check_sync(const Unit& unit) const
{
    for (int i = 0; i < 8; i++) {
        const uint16_t says = unit.dsi.synci.a_synca[i];
        const uint32_t away = says & 0x3fff;
        if (away == 0 || away == 0x3fff)
            continue;
        const uint32_t sector = says & 0x8000 ? unit.first - away : unit.first + away;
        if (!is_sound(vobs_.stream_at(sector)))
            find_in_pack(
                unit, "DSI a_synca " + std::to_string(i), hex(says), std::string("the distance to a pack of sound"));
    }
    for (int i = 0; i < 32; i++) {
        const uint32_t says = unit.dsi.synci.sp_synca[i];
        const uint32_t away = says & nowhere;
        if (away != 0 && away != nowhere && !vobs_.unit_at(says & 0x80000000 ? unit.first - away : unit.first + away))
            find_in_pack(unit, "DSI sp_synca " + std::to_string(i), hex(says), std::string("the distance to a unit"));
    }
}

void Domain::check_cell_addresses() const
{
    const std::string table = prefix + "C_ADT";
    if (!cell_addresses) {
        findings_.add(ifo, table + " number of cells", 0, vobs_.runs.size());
        return;
    }
    std::vector<CellRun> runs = vobs_.runs;
    std::stable_sort(runs.begin(), runs.end(),
        [](const CellRun& a, const CellRun& b) { return std::pair(a.vob, a.cell) < std::pair(b.vob, b.cell); });
    const size_t count = (cell_addresses->last_byte + 1 - C_ADT_SIZE) / sizeof(cell_adr_t);
    std::set<int> vobs;
    for (const CellRun& run : runs)
        vobs.insert(run.vob);
    findings_.check(ifo, table + " number of VOBs", size_t(cell_addresses->nr_of_vobs), vobs.size());
    findings_.check(ifo, table + " number of cells", count, runs.size());
    for (size_t i = 0; i < std::min(count, runs.size()); i++) {
        const cell_adr_t& says = cell_addresses->cell_adr_table[i];
        const std::string entry = table + " entry " + std::to_string(i + 1);
        findings_.check(ifo, entry + " VOB id", int(says.vob_id), runs[i].vob);
        findings_.check(ifo, entry + " cell id", int(says.cell_id), runs[i].cell);
        findings_.check(ifo, entry + " start sector", says.start_sector, vobs_.units[runs[i].first_unit].first);
        findings_.check(ifo, entry + " last sector", says.last_sector, vobs_.units[runs[i].last_unit].last);
    }
}

void Domain::check_unit_addresses() const
{
    const std::string table = prefix + "VOBU_ADMAP";
    if (!unit_addresses) {
        findings_.add(ifo, table + " number of units", 0, vobs_.units.size());
        return;
    }
    const size_t count = (unit_addresses->last_byte + 1 - VOBU_ADMAP_SIZE) / sizeof(uint32_t);
    findings_.check(ifo, table + " number of units", count, vobs_.units.size());
    for (size_t i = 0; i < std::min(count, vobs_.units.size()); i++)
        findings_.check(ifo, table + " entry " + std::to_string(i + 1), unit_addresses->vobu_start_sectors[i],
            vobs_.units[i].first);
}

void Domain::check_chain(const Chain& chain) const
{
    const pgc_t& pgc = *chain.pgc;
    for (const auto& [field, number] :
        {std::pair("next", pgc.next_pgc_nr), {"previous", pgc.prev_pgc_nr}, {"go-up", pgc.goup_pgc_nr}})
        if (number > chain.siblings)
            findings_.add(ifo, chain.name + " " + field + " program chain", int(number),
                "at most " + std::to_string(chain.siblings));
    if (pgc.nr_of_cells == 0 || !pgc.cell_playback || !pgc.cell_position)
        return;

    double seconds = 0;
    for (int number = 1; number <= pgc.nr_of_cells; number++) {
        check_cell(chain, number);
        const cell_playback_t& cell = pgc.cell_playback[number - 1];
        if (cell.block_mode == BLOCK_MODE_NOT_IN_BLOCK || cell.block_mode == BLOCK_MODE_FIRST_CELL)
            seconds += seconds_of(cell.playback_time);
    }
    if (std::fabs(seconds_of(pgc.playback_time) - seconds) > frames_apart + 0.04 * pgc.nr_of_cells)
        findings_.add(ifo, chain.name + " playback time", seconds_text(seconds_of(pgc.playback_time)),
            seconds_text(seconds) + " as its cells");
    check_programs(chain);
    check_chain_streams(chain);
    check_hidden_streams(chain);
}

void Domain::check_cell(const Chain& chain, int number) const
{
    const cell_playback_t& cell = chain.pgc->cell_playback[number - 1];
    const cell_position_t& position = chain.pgc->cell_position[number - 1];
    const std::string who = chain.name + " cell " + std::to_string(number);
    const std::vector<const Unit*> units = units_of(chain, number);
    if (units.empty()) {
        const std::string says =
            "VOB " + std::to_string(position.vob_id_nr) + " cell " + std::to_string(position.cell_nr);
        findings_.add(ifo, who + " position", says, "a cell of the VOBs");
        return;
    }
    findings_.check(ifo, who + " first sector", cell.first_sector, units.front()->first);
    findings_.check(ifo, who + " last VOBU start sector", cell.last_vobu_start_sector, units.back()->first);
    findings_.check(ifo, who + " last sector", cell.last_sector, units.back()->last);

    double seconds = 0;
    for (const Unit* unit : units)
        seconds += unit->seconds();
    if (!is_time(cell.playback_time, seconds, frames_apart))
        findings_.add(ifo, who + " playback time", seconds_text(seconds_of(cell.playback_time)),
            seconds_text(seconds) + " as its VOBUs");

    const int commands = chain.pgc->command_tbl ? chain.pgc->command_tbl->nr_of_cell : 0;
    if (cell.cell_cmd_nr > commands)
        findings_.add(ifo, who + " command number", int(cell.cell_cmd_nr), "at most " + std::to_string(commands));

    if (number > 1 && cell.block_mode == BLOCK_MODE_NOT_IN_BLOCK && !cell.stc_discontinuity) {
        const std::vector<const Unit*> before = units_of(chain, number - 1);
        if (!before.empty() && std::abs(int32_t(units.front()->start() - before.back()->end())) > frame)
            findings_.add(ifo, who + " STC discontinuity flag", 0,
                "1: the clock jumps from " + std::to_string(before.back()->end()) + " to " +
                    std::to_string(units.front()->start()));
    }
    check_buttons_are_seen(chain, number);
}

void Domain::check_programs(const Chain& chain) const
{
    int last = 0;
    for (int i = 0; i < chain.pgc->nr_of_programs; i++) {
        const int cell = chain.pgc->program_map[i];
        const std::string who = chain.name + " program " + std::to_string(i + 1) + " first cell";
        if (i == 0)
            findings_.check(ifo, who, cell, 1);
        else if (cell <= last || cell > chain.pgc->nr_of_cells)
            findings_.add(
                ifo, who, cell, "from " + std::to_string(last + 1) + " to " + std::to_string(chain.pgc->nr_of_cells));
        last = cell;
    }
}

// A program chain says which streams of its VOBs a viewer can choose: they must be there.
void Domain::check_chain_streams(const Chain& chain) const
{
    for (int i = 0; i < 8; i++) {
        const uint16_t control = chain.pgc->audio_control[i];
        if (!(control & 0x8000))
            continue;
        const std::string who = chain.name + " audio stream " + std::to_string(i);
        if (i >= int(audio.size())) {
            findings_.add(ifo, who, "available", "one of " + std::to_string(audio.size()) + " streams");
            continue;
        }
        const int stream = first_stream(audio[i]) + (control >> 8 & 7);
        if (!vobs_.has_stream(stream))
            findings_.add(ifo, who, "stream " + hex(stream), "a stream of the VOBs");
    }
    for (int i = 0; i < 32; i++) {
        const uint32_t control = chain.pgc->subp_control[i];
        if (!(control & 0x80000000))
            continue;
        const std::string who = chain.name + " sub-picture stream " + std::to_string(i);
        const int stream = 0x20 + (control >> (video.display_aspect_ratio == 3 ? 16 : 24) & 0x1f);
        if (i >= sub_pictures)
            findings_.add(ifo, who, "available", "one of " + std::to_string(sub_pictures) + " streams");
        else if (!vobs_.has_stream(stream))
            findings_.add(ifo, who, "stream " + hex(stream), "a stream of the VOBs");
    }
}

// Players show which button is chosen by colouring the sub-picture under it.
void Domain::check_buttons_are_seen(const Chain& chain, int number) const
{
    const std::vector<const Unit*> units = units_of(chain, number);
    const auto with_buttons =
        std::find_if(units.begin(), units.end(), [](const Unit* unit) { return has_buttons(*unit); });
    if (with_buttons == units.end())
        return;
    const int stream = 0x20 + (chain.pgc->subp_control[0] >> (video.display_aspect_ratio == 3 ? 16 : 24) & 0x1f);
    if (!vobs_.has_stream(stream, units.front()->first, units.back()->last))
        findings_.add(vobs_.file_at(units.front()->first),
            chain.name + " cell " + std::to_string(number) + " sub-picture of its buttons", "nothing",
            "stream " + hex(stream));

    const Unit& unit = **with_buttons;
    const hli_t& highlight = unit.pci.hli;
    if (int32_t(highlight.hl_gi.hli_s_ptm - unit.end()) >= 0)
        find_in_pack(
            unit, "PCI hli_s_ptm", std::to_string(highlight.hl_gi.hli_s_ptm), "before " + std::to_string(unit.end()));
    for (int i = 0; i < std::min<int>(highlight.hl_gi.btn_ns, 36); i++) {
        const int colours = highlight.btnit[i].btn_coln;
        const uint32_t chosen = colours ? highlight.btn_colit.btn_coli[colours - 1][0] : 0;
        if ((chosen & 0xffff) == 0)
            find_in_pack(unit, "PCI button " + std::to_string(i + 1) + " colours when chosen", hex(chosen),
                std::string("of some contrast"));
    }
}

void Domain::check_video() const
{
    const VideoSeen& seen = vobs_.video_seen;
    if (!seen.width)
        return;
    static constexpr int widths[] = {720, 704, 352, 352};
    const bool pal = video.video_format == 1;
    const std::string who = prefix + "V_ATR video ";
    const int height = (pal ? 576 : 480) / (video.picture_size == 3 ? 2 : 1);
    findings_.check(ifo, who + "width", widths[video.picture_size], seen.width);
    findings_.check(ifo, who + "height", height, seen.height);
    findings_.check(ifo, who + "aspect", std::string(video.display_aspect_ratio == 3 ? "16:9" : "4:3"),
        std::string(seen.aspect == 3 ? "16:9" : "4:3"));
    findings_.check(ifo, who + "frame rate", std::string(pal ? "25" : "29.97"),
        std::string(seen.frame_rate == 3   ? "25"
                    : seen.frame_rate == 4 ? "29.97"
                                           : "another"));
    findings_.check(ifo, who + "coding", std::string(video.mpeg_version == 1 ? "MPEG-2" : "MPEG-1"),
        std::string(seen.mpeg2 ? "MPEG-2" : "MPEG-1"));
}

void Domain::check_audio() const
{
    for (size_t i = 0; i < audio.size(); i++) {
        const std::string who = prefix + "AST_ATR audio stream " + std::to_string(i) + " ";
        const auto seen = vobs_.audio.find(first_stream(audio[i]) + i);
        if (seen == vobs_.audio.end() || !seen->second.channels)
            continue;
        findings_.check(ifo, who + "channels", audio[i].channels + 1, seen->second.channels);
        findings_.check(ifo, who + "sample rate", audio[i].sample_frequency ? 96000 : 48000, seen->second.sample_rate);
    }
}

// Sound or sub-pictures that are in its cells but that a program chain does not offer can't be chosen.
void Domain::check_hidden_streams(const Chain& chain) const
{
    std::set<int> offered;
    for (size_t i = 0; i < audio.size() && i < 8; i++)
        if (chain.pgc->audio_control[i] & 0x8000)
            offered.insert(first_stream(audio[i]) + (chain.pgc->audio_control[i] >> 8 & 7));
    for (int i = 0; i < 32; i++)
        if (chain.pgc->subp_control[i] & 0x80000000)
            for (const int shift : {0, 8, 16, 24})
                offered.insert(0x20 + (chain.pgc->subp_control[i] >> shift & 0x1f));

    std::set<int> present;
    for (int number = 1; number <= chain.pgc->nr_of_cells; number++)
        for (const Unit* unit : units_of(chain, number))
            for (uint32_t sector = unit->first; sector <= unit->last; sector++)
                present.insert(vobs_.stream_at(sector));
    for (const int stream : present)
        if ((is_sound(stream) || (stream >= 0x20 && stream < 0x40)) && !offered.count(stream))
            findings_.add(ifo, chain.name + " stream " + hex(stream), "not available", "available: it is in the cells");
}

void Domain::check_time_maps(const vts_tmapt_t* maps) const
{
    const size_t count = maps ? maps->nr_of_tmaps : 0;
    findings_.check(ifo, prefix + "TMAPT number of maps", count, chains.size());
    for (size_t i = 0; i < std::min(count, chains.size()); i++)
        check_time_map(maps->tmap[i], chains[i], prefix + "TMAPT map " + std::to_string(i + 1));
}

void Domain::check_time_map(const vts_tmap_t& map, const Chain& chain, const std::string& who) const
{
    std::vector<const Unit*> units;
    std::vector<double> starts = {0};
    for (int number = 1; number <= chain.pgc->nr_of_cells && chain.pgc->cell_position; number++)
        for (const Unit* unit : units_of(chain, number)) {
            units.push_back(unit);
            starts.push_back(starts.back() + unit->seconds());
        }
    const int entries = map.tmu ? starts.back() / map.tmu : 0;
    if (std::abs(map.nr_of_entries - entries) > 1 || (map.tmu == 0 && !units.empty()))
        findings_.add(ifo, who + " number of entries", int(map.nr_of_entries),
            std::to_string(entries) + " for " + seconds_text(starts.back()));
    if (units.empty())
        return;

    // An entry leads to the unit that plays at its time, or to the next one. Where 30 frames of 29.97 count as a
    // second, that time comes a little later.
    size_t playing = 0;
    for (int entry = 1; entry <= map.nr_of_entries; entry++) {
        const double time = double(entry) * map.tmu;
        const double latest = (video.video_format == 1 ? time : time * 1.001) + 0.01;
        while (playing + 1 < units.size() && starts[playing + 1] <= time)
            playing++;
        const uint32_t says = map.map_ent[entry - 1] & 0x7fffffff;
        size_t unit = playing;
        while (units[unit]->first != says && unit + 1 < units.size() && (unit == playing || starts[unit + 1] <= latest))
            unit++;
        if (units[unit]->first != says)
            findings_.add(ifo, who + " entry " + std::to_string(entry) + " sector", says, units[playing]->first);
    }
}
