#pragma once

#include "support/temporary_folder.h"

#include <string>
#include <string_view>

// A recorder as /dev/sr0 for one test program, which links simulated_burner. Make one for each test.
class SimulatedBurner {
public:
    SimulatedBurner();

    // What the disc is and what is on it, in the lines of disc.txt: "type dvd-r\nspeed 1000\n".
    void Insert(std::string_view disc);
    void TakeOut();
    void CloseTray();

    bool IsTrayOpen() const;
    std::string DiscText() const; // what disc.txt says now
    std::string Data() const { return m_folder / "disc.img"; }
    const std::string& Folder() const { return m_folder.Path(); }

private:
    TemporaryFolder m_folder;
};
