#pragma once

#include <string>
#include <string_view>

// The user's folders, as the desktop names them; created when it names none.
std::string LGetHomeFolder();
std::string LGetDocumentsFolder();
std::string LGetMusicFolder();
std::string LGetMoviesFolder();
std::string LGetPicturesFolder();
std::string LGetDownloadsFolder();
std::string LGetDesktopFolder();

// Folders of our own, created when missing.
std::string LGetCachesFolder(); // what lies here may be deleted when it is old
std::string LGetTempFolder();   // for large files: the one that the user has set, if it is there, else the caches folder
std::string LGetAppDataFolder();
std::string LGetAppDataSubfolder(std::string_view name);
std::string LGetSharedFolder();
std::string LGetSharedDataPath(std::string_view name);
std::string LGetComponentsFolder();

// Where all programs keep their data, and where the desktop finds programs to start.
std::string LGetApplicationSupportFolder();
std::string LGetApplicationsFolder();
std::string LGetUserApplicationsFolder();

// What is installed with the program.
std::string LGetProgramPath();
std::string LGetHelpFolder();
std::string LGetResourcePath(std::string_view name);
