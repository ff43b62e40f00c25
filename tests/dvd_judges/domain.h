// The disc's menu, a title set's menu or its titles: the tables that describe them, held against their VOBs.
#pragma once

#include <string>
#include <vector>

#include <dvdread/ifo_types.h>

#include "findings.h"
#include "vobs.h"

struct Chain {
    std::string name;
    const pgc_t* pgc;
    int siblings; // how many program chains it can link to
};

class Domain {
public:
    std::string ifo;    // name of the file with the tables
    std::string prefix; // of the tables' names
    const c_adt_t* cell_addresses = nullptr;
    const vobu_admap_t* unit_addresses = nullptr;
    std::vector<Chain> chains;
    video_attr_t video = {};
    std::vector<audio_attr_t> audio;
    int sub_pictures = 0;

    Domain(Vobs& vobs, Findings& findings) : vobs_(vobs), findings_(findings) {}

    void check() const;
    void check_time_maps(const vts_tmapt_t* maps) const;

private:
    void check_navigation_packs() const;
    void check_positions(const Unit& unit) const;
    void check_times(size_t index, const CellRun& run) const;
    void check_neighbours(size_t index, const CellRun& run) const;
    void check_search(size_t index, const CellRun& run, bool forward, int half_seconds, uint32_t says) const;
    void check_sync(const Unit& unit) const;
    void check_cell_addresses() const;
    void check_unit_addresses() const;
    void check_chain(const Chain& chain) const;
    void check_cell(const Chain& chain, int number) const;
    void check_programs(const Chain& chain) const;
    void check_chain_streams(const Chain& chain) const;
    void check_buttons_are_seen(const Chain& chain, int number) const;
    void check_video() const;
    void check_audio() const;
    void check_hidden_streams(const Chain& chain) const;
    void check_time_map(const vts_tmap_t& map, const Chain& chain, const std::string& who) const;

    const Unit* unit_behind(const Unit& unit, uint32_t says, bool forward) const;
    bool leads_to_unit(const Unit& unit, uint32_t says, bool forward) const;
    std::vector<const CellRun*> runs_of(int vob, int cell) const;
    std::vector<const Unit*> units_of(const Chain& chain, int number) const;
    void find_in_pack(const Unit& unit, const std::string& field, const auto& says, const auto& right) const
    {
        findings_.check(vobs_.file_at(unit.first),
            "navigation pack at sector " + std::to_string(unit.first) + ", " + field, says, right);
    }

    Vobs& vobs_;
    Findings& findings_;
};
