#pragma once

#include <optional>
#include <string>

namespace platform {

struct InstalledFont {
    std::string family;
    int weight = 400; // these two as far as the name says them ("Helvetica-BoldOblique")
    bool italic = false;
};

// The installed font with this family, full or PostScript name, or one that is made to take its place line by line
// (Liberation Sans for Arial). Any thread.
std::optional<InstalledFont> findInstalledFont(const std::string& name);

} // namespace platform
