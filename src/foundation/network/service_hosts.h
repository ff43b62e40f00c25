#pragma once

#include <string>

// The servers and pages that the program may use, from the build's options (ORVELLE_WEB_SITE ...). Each is empty unless
// the build names it: then what depends on it fails at once, without a look-up, and isn't shown to the person.
struct ServiceHosts {
    // Host names.
    std::string componentServer;   // components, their versions, and announcements
    std::string templateServer;    // templates for the menus of discs
    std::string webSite;           // about this program
    std::string secondWebSite;     // about its relatives
    std::string helpSite;          // help pages that aren't installed with the program
    std::string purchaseServer;    // from where the program was fetched
    std::string reportServer;      // comments
    std::string crashReportServer; // files about crashes

    // Whole addresses, with "https://".
    std::string productPage;
    std::string supportPage;
    std::string forumPage;
    std::string facebookPage;
    std::string twitterPage;

    // Archives of components that the server offers, each with its SHA-256: "lame=3a7b...&ffmpeg=91cc...". No other is
    // ever used.
    std::string componentDigests;

    // How our packages are called where people fetch them: "orvelle_12.02_amd64.deb,orvelle.deb".
    std::string packageNames;
};

// Tests put servers of their own there, before they start a thread.
ServiceHosts& LServiceHosts();
