#pragma once

#include <string>
#include <string_view>

// The program's installer in another language, as the first start offers it on a desktop in that language. The texts
// are in the language itself.
struct LLanguageOffer {
    const char* language; // "de"
    const char* version;  // of that installer
    const char* question;
    const char* button;
    const char* progressTitle;
    const char* progressText;
};

// Null when there is no such installer, or none is to be offered.
const LLanguageOffer* LFindLanguageOffer(std::string_view language);

// Its package on the build's server: "orvelle-de".
std::string LLanguagePackage(const LLanguageOffer& offer);

std::string LGetDesktopLanguage(); // "de"; "en" when the desktop has set none
