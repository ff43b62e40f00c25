/*
 * Builds the paths of the user's folders, the program's own and the installed ones from what the
 * platform layer reports. Folders that go through Created are made again at each call, so one that
 * was deleted meanwhile comes back. The path of a shared file is built in steps, from the data
 * folder through the program's own folder to "Shared", and each call creates what is missing on
 * the way.
 */
#include "foundation/files/standard_folders.h"

#include "foundation/files/folders.h"
#include "foundation/files/paths.h"
#include "foundation/settings/settings.h"
#include "platform/base/components.h"
#include "platform/base/files.h"
#include "platform/base/folders.h"

using platform::UserFolder;

static std::string Created(const std::string& folder)
{
    // The result isn't looked at: the path is returned even when the folder could not be made, and
    // the caller notices when using it.
    platform::createFolders(folder);
    return folder;
}

static std::string UserFolderOr(UserFolder kind, std::string_view usual_name)
{
    const std::string folder = platform::userFolder(kind);
    // Only the substitute in the home folder is created. A folder that the desktop names is
    // returned as it is.
    return folder.empty() ? Created(LMakePath(LGetHomeFolder(), usual_name)) : folder;
}

std::string LGetHomeFolder()
{
    return platform::homeFolder();
}

std::string LGetDocumentsFolder()
{
    return UserFolderOr(UserFolder::documents, "Documents");
}

std::string LGetMusicFolder()
{
    return UserFolderOr(UserFolder::music, "Music");
}

std::string LGetMoviesFolder()
{
    return UserFolderOr(UserFolder::videos, "Videos");
}

std::string LGetPicturesFolder()
{
    return UserFolderOr(UserFolder::pictures, "Pictures");
}

std::string LGetDownloadsFolder()
{
    return UserFolderOr(UserFolder::downloads, "Downloads");
}

std::string LGetDesktopFolder()
{
    return UserFolderOr(UserFolder::desktop, "Desktop");
}

std::string LGetCachesFolder()
{
    return Created(platform::cacheFolder());
}

std::string LGetTempFolder()
{
    // Read at each call, so a new setting counts from the next file on. If the folder is gone, say
    // with its disk, the caches folder steps in without changing the setting.
    const std::string set = LSettings::GetString("Settings", "TempFolder");
    return LIsFolder(set) ? set : LGetCachesFolder();
}

std::string LGetAppDataFolder()
{
    return Created(LMakePath(LGetApplicationSupportFolder(), "Orvelle"));
}

std::string LGetAppDataSubfolder(std::string_view name)
{
    return Created(LMakePath(LGetAppDataFolder(), name));
}

std::string LGetSharedFolder()
{
    return LGetAppDataSubfolder("Shared");
}

std::string LGetSharedDataPath(std::string_view name)
{
    // Creates the folder but not the file, which may be missing.
    return LMakePath(LGetSharedFolder(), name);
}

std::string LGetComponentsFolder()
{
    return Created(platform::downloadedComponentsFolder());
}

std::string LGetApplicationSupportFolder()
{
    return platform::dataFolder();
}

std::string LGetApplicationsFolder()
{
    // Belongs to the system, so it isn't created, unlike the user's own below.
    return "/usr/share/applications";
}

std::string LGetUserApplicationsFolder()
{
    return Created(LMakePath(platform::dataFolder(), "applications"));
}

std::string LGetProgramPath()
{
    return platform::executablePath();
}

std::string LGetHelpFolder()
{
    return LGetResourcePath("help");
}

std::string LGetResourcePath(std::string_view name)
{
    // Only joins the names; whether the resource exists is for the caller to find out.
    return LMakePath(platform::resourceFolder(), name);
}
