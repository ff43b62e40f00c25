#include "foundation/system/component_download.h"

#include "foundation/files/folders.h"
#include "foundation/files/paths.h"
#include "foundation/files/semaphore_lock.h"
#include "foundation/files/standard_folders.h"
#include "foundation/network/http.h"
#include "foundation/network/service_hosts.h"
#include "foundation/programs/unzip.h"
#include "foundation/settings/shared_settings.h"
#include "foundation/system/components.h"
#include "foundation/texts/text_utilities.h"
#include "foundation/texts/url_encoding.h"
#include "platform/base/sha256.h"

#include <filesystem>
#include <unistd.h>

namespace files = std::filesystem;

namespace {

// Another program or thread may be installing something.
LTaskResult WaitForLock(LTaskProgress& progress, LSemaphoreLock& lock)
{
    constexpr uint32_t kStep = 100;
    while (!lock.TryLockFor(1)) {
        if (progress.Wait(kStep))
            return LTaskResult::Cancelled;
    }
    return LTaskResult::Done;
}

// Files and folders only, which the user can read and run. A link could lead anywhere.
bool MakeUsable(const std::string& folder)
{
    std::error_code error;
    if (!files::is_directory(files::symlink_status(folder, error)))
        return false;
    for (const auto& entry : files::recursive_directory_iterator(folder, error)) {
        const files::file_type type = entry.symlink_status(error).type();
        if (type != files::file_type::regular && type != files::file_type::directory)
            return false;
        files::permissions(entry, files::perms::owner_all, files::perm_options::add, error);
    }
    return !error;
}

// Beside the folder that is in use; the archive holds a folder of the component's name.
LTaskResult Unpack(LTaskProgress& progress, const std::string& archive, const std::string& component)
{
    const std::string next = LMakePath(LGetComponentsFolder(), ".next");
    LDeleteFolder(next);
    LCreateFolder(next);
    LTaskResult result = LExtractZipWithProgress(progress, archive, next);
    if (result == LTaskResult::Done) {
        std::error_code error;
        const std::string target = LMakePath(LGetComponentsFolder(), component);
        if (MakeUsable(LMakePath(next, component))) {
            LDeleteFolder(target); // something was missing there
            files::rename(LMakePath(next, component), target, error);
        }
        std::string path;
        result = LGetComponentPath(component, path) ? LTaskResult::Done : LTaskResult::Failed;
    }
    LDeleteFolder(next);
    return result;
}

LTaskResult InstallFrom(LTaskProgress& progress, const std::string& host, const std::string& component)
{
    const std::string archive = LMakePath(LGetComponentsFolder(), component + "i.zip");
    LTaskResult result =
        LHttpsDownloadFile(progress, LFormat("https://%s/components/linux/%si.zip", host, component), archive, false);
    if (result == LTaskResult::Done) {
        const bool is_genuine = platform::sha256OfFile(archive) == LFindComponentDigest(component);
        result = is_genuine ? Unpack(progress, archive, component) : LTaskResult::Failed;
    }
    unlink(archive.c_str());
    return result;
}

void StoreVersion(const std::string& component)
{
    constexpr size_t kMostBytes = 2048;
    constexpr uint32_t kTimeLimit = 25'000;
    constexpr std::string_view kKey = "version=";
    LNullTaskProgress progress;
    std::string text;
    const std::string address =
        LFormat("https://%s/versions/components/%s_linux.txt", LServiceHosts().componentServer, component);
    if (LHttpsGet(progress, address, text, kMostBytes, kTimeLimit) != LTaskResult::Done ||
        LHttpParseStatus(text) != 200)
        return;
    if (const size_t position = text.find(kKey); position != text.npos)
        LSharedSettings::SetString("ComponentVersions", component,
            LFormat("%.2f", LStringToDouble(std::string_view(text).substr(position + kKey.size()))));
}

} // namespace

std::string LFindComponentDigest(const std::string& component)
{
    const LQueryMap digests = LParseQueryString(LServiceHosts().componentDigests);
    const std::string* const digest = digests.Find(component);
    return digest ? LStrToLower(*digest) : "";
}

bool LCanDownloadComponent(const std::string& component)
{
    return !LServiceHosts().componentServer.empty() && !LFindComponentDigest(component).empty();
}

LTaskResult LDownloadAndInstallComponent(LTaskProgress& progress, const std::string& component)
{
    LSemaphoreLock lock("components");
    if (WaitForLock(progress, lock) != LTaskResult::Done)
        return LTaskResult::Cancelled;
    if (std::string path; LGetComponentPath(component, path))
        return LTaskResult::Done;

    progress.SetText("Download install-on-demand", 0);
    progress.SetText(component, 1);
    const ServiceHosts& hosts = LServiceHosts();
    LTaskResult result = InstallFrom(progress, hosts.componentServer, component);
    if (result == LTaskResult::Failed && !hosts.webSite.empty())
        result = InstallFrom(progress, hosts.webSite, component);
    if (result == LTaskResult::Done)
        StoreVersion(component);
    else if (result == LTaskResult::Failed)
        progress.ShowErrorF("Error downloading component %s", component);
    return result;
}
