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

// The file of that font, for those who have no fonts of their own. When it lacks characters of the text, that of the
// font which has most of them.
std::string findFontFile(const std::string& name, bool bold, bool italic, std::string_view text);

// For programs that draw one character after the other: letters with accents as one each, where Macs write two, and the
// text without the characters that the font of a file lacks.
std::string joinAccents(std::string_view text);
std::string keepCharactersOfFont(const std::string& path, std::string_view text);

} // namespace platform
