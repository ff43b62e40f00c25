#include "simulated_burner/simulated_burner.h"

#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <sstream>

namespace files = std::filesystem;

// What the system says of a USB drive when it is plugged in. A test may change that, or unplug it.
static void Describe(const std::string& folder, const char* name, const char* model, const char* serial)
{
    const std::string device = std::string("/usb/") + name, drive = device + "/interface/host/target/drive";
    const std::string entry = folder + "/sys/block/" + name;
    if (!files::create_directories(folder + drive))
        return;
    std::ofstream(folder + device + "/serial") << serial << "\n";
    std::ofstream(folder + drive + "/vendor") << "ORVELLE \n";
    std::ofstream(folder + drive + "/model") << model << "\n";
    files::create_directories(entry);
    files::create_symlink("../../.." + drive, entry + "/device");
}

static bool DescribeDrives(const std::string& folder)
{
    Describe(folder, "sr0", "SIMULATED BURNER", "1001");
    if (files::exists(folder + "/second"))
        Describe(folder, "sr1", "SECOND BURNER", "1002");
    return true;
}

// Whoever tries the program by hand names a folder with nothing but a disc, and perhaps a second one in "second".
[[maybe_unused]] static const bool s_described =
    getenv("SIMULATED_BURNER") && DescribeDrives(getenv("SIMULATED_BURNER"));

SimulatedBurner::SimulatedBurner(const SimulatedBurner* beside)
{
    const std::string& first = (beside ? *beside : *this).Folder();
    if (beside)
        files::create_directory_symlink(Folder(), first + "/second");
    DescribeDrives(first);
    setenv("SIMULATED_BURNER", first.c_str(), 1);
}

void SimulatedBurner::Insert(std::string_view disc)
{
    for (const char* name : {"disc.img", "disc.audio", "disc.cdtext", "tray-open"})
        files::remove(m_folder / name);
    // By another name first: the recorder looks at any moment.
    std::ofstream(m_folder / "disc.txt.new") << disc;
    files::rename(m_folder / "disc.txt.new", m_folder / "disc.txt");
}

void SimulatedBurner::InsertNext(std::string_view disc)
{
    files::create_directory(m_folder / "next");
    std::ofstream(m_folder / "next/disc.txt") << disc;
}

void SimulatedBurner::TakeOut()
{
    files::remove(m_folder / "disc.txt");
}

void SimulatedBurner::CloseTray()
{
    files::remove(m_folder / "tray-open");
}

void SimulatedBurner::SwapNumbers() const
{
    const files::path drives = m_folder / "sys/block";
    files::rename(drives / "sr0", drives / "other");
    files::rename(drives / "sr1", drives / "sr0");
    files::rename(drives / "other", drives / "sr1");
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
