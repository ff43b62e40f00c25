#include "simulated_burner/simulated_burner.h"

#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <sstream>

namespace files = std::filesystem;

// What the system says of the drive.
static bool Describe(const std::string& folder)
{
    std::string facts = folder + "/sys/block/sr0/device";
    if (!files::create_directories(facts))
        return false;
    std::ofstream(facts + "/vendor") << "ORVELLE \n";
    std::ofstream(facts + "/model") << "SIMULATED BURNER\n";
    return true;
}

// Whoever tries the program by hand names a folder with nothing but a disc.
[[maybe_unused]] static const bool s_described = getenv("SIMULATED_BURNER") && Describe(getenv("SIMULATED_BURNER"));

SimulatedBurner::SimulatedBurner()
{
    Describe(m_folder.Path());
    setenv("SIMULATED_BURNER", m_folder.Path().c_str(), 1);
}

void SimulatedBurner::Insert(std::string_view disc)
{
    for (const char* name : {"disc.img", "disc.audio", "disc.cdtext", "tray-open"})
        files::remove(m_folder / name);
    // By another name first: the recorder looks at any moment.
    std::ofstream(m_folder / "disc.txt.new") << disc;
    files::rename(m_folder / "disc.txt.new", m_folder / "disc.txt");
}

void SimulatedBurner::TakeOut()
{
    files::remove(m_folder / "disc.txt");
}

void SimulatedBurner::CloseTray()
{
    files::remove(m_folder / "tray-open");
}

bool SimulatedBurner::IsTrayOpen() const
{
    return files::exists(m_folder / "tray-open");
}

std::string SimulatedBurner::DiscText() const
{
    std::ostringstream text;
    text << std::ifstream(m_folder / "disc.txt").rdbuf();
    return text.str();
}
