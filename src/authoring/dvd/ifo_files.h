#pragma once

#include "authoring/dvd/program_chain.h"

#include <string>

// The pages of a menu, and chains that only lead elsewhere.
struct DvdMenu {
    DvdVobs vobs;
    std::vector<ProgramChain> chains;
};

// One title and its menu.
struct DvdTitleSet {
    DvdVobs vobs;
    ProgramChain chain; // its cells are the title's chapters
    DvdMenu menu;
    uint32_t sector_count = 0; // with its IFO files, once they are made
};

// The content of VTS_01_0.IFO and the others. The set learns how long it is.
IfoTable MakeTitleSetIfo(DvdTitleSet& title_set);

// The content of VIDEO_TS.IFO, once all title sets know their length. The disc begins with the first command.
IfoTable MakeDiscIfo(const DvdCommand& first, const DvdMenu& menu, const std::vector<DvdTitleSet>& title_sets);
