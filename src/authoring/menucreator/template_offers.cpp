/*
 * Fetches the server's list of menu templates, picks those that are missing here or older than the
 * server's, and installs them. The three public functions are steps to be called in order: the
 * document of the first goes into FindTemplateOffers, and the items it returns go into
 * InstallTemplates. Lists and archives are downloaded into the user's template folder, where
 * ".next" holds an unpacked template until it has been loaded as a test.
 */
#include "authoring/menucreator/template_offers.h"

#include "authoring/current_template.h"
#include "authoring/menus/disc_menu_template.h"
#include "foundation/files/folders.h"
#include "foundation/files/paths.h"
#include "foundation/network/http.h"
#include "foundation/network/service_hosts.h"
#include "foundation/programs/unzip.h"
#include "foundation/texts/text_utilities.h"
#include "foundation/texts/url_encoding.h"

#include <filesystem>
#include <unistd.h>

namespace {

constexpr const char* kLanguage = "en";

LTaskResult Download(LTaskProgress& progress, const std::string& file, const std::string& path)
{
    // The file of either caller goes into this folder, which may not exist before the first
    // download.
    LCreateFolder(LGetUserTemplatesFolder());
    const std::string address =
        LFormat("https://%s/components/ovtemplates/%s", LServiceHosts().templateServer, LUrlEncode(file));
    return LHttpsDownloadFile(progress, address, path, true);
}

bool ReadXml(const std::string& path, LXmlNode& document)
{
    LNullTaskProgress progress;
    std::string error;
    return document.LoadFile(progress, path, error) == LTaskResult::Done;
}

// A template without "ver" counts as version 1, on the server and here alike, so two without a
// number are equal and give no update.
int64_t ReadVersion(const LXmlNode& node)
{
    const std::string version = node.GetAttribute("ver");
    return version.empty() ? 1 : LStringToInt64(version);
}

// 0 when template.xml can't be read. That is below the 1 of a missing "ver", so a damaged
// installation is offered again.
int64_t FindInstalledVersion(const std::string& folder)
{
    LXmlNode document;
    const LXmlNode* const root =
        ReadXml(LMakePath(folder, "template.xml"), document) ? document.FindChild("template") : nullptr;
    return root ? ReadVersion(*root) : 0;
}

// They become parts of paths.
bool IsPlainName(const std::string& name)
{
    return !name.empty() && name[0] != '.' && name.find_first_of("/\\") == std::string::npos;
}

LTaskResult Install(LTaskProgress& progress, const TemplateDownloadItem& item)
{
    const std::string archive = LMakePath(LGetUserTemplatesFolder(), item.archive);
    const std::string next = LMakePath(LGetUserTemplatesFolder(), ".next");
    LTaskResult result = Download(progress, item.archive, archive);
    if (result != LTaskResult::Done)
        return result;
    // An earlier run that was broken off may have left files here, which would mix with the new
    // ones.
    LDeleteFolder(next);
    LCreateFolder(next);
    result = LExtractZipWithProgress(progress, archive, next);
    unlink(archive.c_str());
    // Loading it is the test that the archive held a usable template. The old folder goes only
    // after that, and before the rename, which can't replace a folder that has files in it.
    if (result == LTaskResult::Done && DiscMenuTemplate().Load(next)) {
        std::error_code error;
        LDeleteFolder(item.folder);
        std::filesystem::rename(next, item.folder, error);
        return error ? LTaskResult::Failed : LTaskResult::Done;
    }
    LDeleteFolder(next);
    // Unpacked but not loadable counts as failed; an extraction that was cancelled or failed keeps
    // its own result.
    return result == LTaskResult::Done ? LTaskResult::Failed : result;
}

} // namespace

LTaskResult DownloadTemplateList(LTaskProgress& progress, LXmlNode& document)
{
    constexpr const char* kList = "templates.xml";
    const std::string path = LMakePath(LGetUserTemplatesFolder(), kList);
    const LTaskResult result = Download(progress, kList, path);
    if (result == LTaskResult::Done)
        ReadXml(path, document);
    unlink(path.c_str());
    return result;
}

std::vector<TemplateDownloadItem> FindTemplateOffers(const LXmlNode& templates)
{
    std::vector<TemplateDownloadItem> offers;
    for (LXmlChildIterator node(templates, "template"); node; ++node) {
        const std::string folder = node->GetAttribute("folder");
        const std::string file = node->GetAttribute("file");
        for (LXmlChildIterator edition(*node, "lang"); edition; ++edition) {
            const std::string language = edition->GetAttribute("lang", kLanguage);
            if (LCompareNoCase(language, kLanguage) != 0 || !IsPlainName(folder) || !IsPlainName(file))
                continue;
            const TemplateDownloadItem item = {.name = edition->GetAttribute("name", "Default"),
                .folder = LFormat("%s/%s_%s", LGetUserTemplatesFolder(), folder, kLanguage),
                .archive = LFormat("%s_%s.zip", file, kLanguage),
                .is_update = LIsFolder(LFormat("%s/%s_%s", LGetUserTemplatesFolder(), folder, kLanguage))};
            // A folder that isn't there is offered whatever its version. Otherwise 3 on the server
            // against 2 here is an offer, and 3 against 3 is none.
            if (!item.is_update || ReadVersion(*node) > FindInstalledVersion(item.folder))
                offers.push_back(item);
        }
    }
    return offers;
}

LTaskResult InstallTemplates(LTaskProgress& progress, std::vector<TemplateDownloadItem>& items)
{
    std::vector<TemplateDownloadItem> installed;
    for (const TemplateDownloadItem& item : items) {
        progress.SetTextF(0, "Downloading %s...", item.name);
        const LTaskResult result = Install(progress, item);
        // After a cancel, items stays as it was, even if some of them have been installed by then.
        if (result == LTaskResult::Cancelled || progress.IsCancelled())
            return LTaskResult::Cancelled;
        if (result == LTaskResult::Done)
            installed.push_back(item);
    }
    // A template that fails doesn't fail the whole. Done is returned even if none could be
    // installed, and the caller learns it from what is left in items.
    items = std::move(installed);
    return LTaskResult::Done;
}
