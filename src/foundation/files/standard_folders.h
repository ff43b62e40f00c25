#pragma once

#include <string>
#include <string_view>

// The user's folders; those of our own are created when missing.
std::string LGetHomeFolder();
std::string LGetDocumentsFolder();
std::string LGetMusicFolder();
std::string LGetMoviesFolder();
std::string LGetPicturesFolder();
std::string LGetDownloadsFolder();
std::string LGetDesktopFolder();

std::string LGetCachesFolder(); // ours alone: what lies here may be deleted when it is old
std::string LGetTempFolder();
std::string LGetAppDataFolder();
std::string LGetAppDataSubfolder(std::string_view name);
std::string LGetSharedFolder();
std::string LGetSharedDataPath(std::string_view name);
std::string LGetComponentsFolder();
std::string LGetResourcePath(std::string_view name); // a file that is installed with the program
