#pragma once

#include <optional>
#include <string>
#include <string_view>

namespace platform {

struct InstalledFont {
    std::string family;
    int weight = 400; // these two as far as the name says them ("Helvetica-BoldOblique")
    bool italic = false;
};

// The installed font with this family, full or PostScript name, or one that is made to take its place line by line
// (Liberation Sans for Arial). Any thread.
std::optional<InstalledFont> findInstalledFont(const std::string& name);

// The first font of a file.
std::optional<InstalledFont> readFontFile(const std::string& path);

// After a file was loaded, whose fonts count as installed from then on: names that weren't found are looked for again.
void forgetMissingFonts();

} // namespace platform
