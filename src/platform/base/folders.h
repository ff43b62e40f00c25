#pragma once

#include <string>

// Where the user's files and ours live. With ORVELLE_HOME set, that folder stands in for the user's home, and nothing
// outside it is named here: tests and trials leave the real settings alone.
namespace platform {

std::string homeFolder();
std::string configFolder(); // settings of all programs, ~/.config
std::string dataFolder();   // data of all programs, ~/.local/share
std::string cacheFolder();  // a folder of our own below ~/.cache: what it holds may be deleted at any time

// These two exist when the function returns.
std::string runtimeFolder();   // sockets and locks of ours; only this user can look into it
std::string temporaryFolder(); // small files that a program deletes itself; other users have theirs in it too

enum class UserFolder { desktop, documents, downloads, music, pictures, videos, templates, publicShare };

// What the user's desktop has set for this kind of file; empty when it has set none.
std::string userFolder(UserFolder kind);

std::string executablePath();
std::string resourceFolder(); // icons, help pages and templates that come with the program

} // namespace platform
