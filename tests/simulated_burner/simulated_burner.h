#pragma once

#include "support/temporary_folder.h"

#include <string>
#include <string_view>

// A recorder as /dev/sr0 for one test program, which links simulated_burner. Make one for each test, or a second one,
// /dev/sr1, beside it. What the system says of them lies in the first one's folder, in "usb", and as long as they are
// plugged in also in "sys/block".
class SimulatedBurner {
public:
    explicit SimulatedBurner(const SimulatedBurner* beside = nullptr);

    // What the disc is and what is on it, in the lines of disc.txt: "type dvd-r\nspeed 1000\n".
    void Insert(std::string_view disc);
    void InsertNext(std::string_view disc); // by a hand, when the tray opens
    void TakeOut();
    void CloseTray();
    void SwapNumbers() const; // with the one beside it, as when both are plugged in again

    bool IsTrayOpen() const;
    std::string DiscText() const; // what disc.txt says now
    std::string Data() const { return m_folder / "disc.img"; }
    const std::string& Folder() const { return m_folder.Path(); }

private:
    TemporaryFolder m_folder;
};
