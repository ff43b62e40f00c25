#include "services/companion_program.h"

#include "foundation/files/paths.h"
#include "foundation/files/standard_folders.h"
#include "foundation/network/http.h"
#include "foundation/network/service_hosts.h"
#include "foundation/programs/run_program.h"
#include "foundation/system/component_download.h"
#include "platform/base/open_with_desktop.h"
#include "platform/base/sha256.h"
#include "windows/dialogs/message_box.h"
#include "windows/dialogs/progress_dialog.h"

#include <unistd.h>

namespace {

bool HasSoftwareCentre(LTaskProgress& progress)
{
    const platform::Ended answer = platform::run({"xdg-mime", "query", "default", "x-scheme-handler/apt"}, {},
        platform::Output::capture, LWaitWithTask(progress));
    return answer.output.find(".desktop") != std::string::npos;
}

LTaskResult FetchPackage(LTaskProgress& progress, const std::string& package, const std::string& path)
{
    const ServiceHosts& hosts = LServiceHosts();
    LTaskResult result = LTaskResult::Failed;
    for (const std::string& host : {hosts.componentServer, hosts.webSite, hosts.secondWebSite}) {
        if (result == LTaskResult::Failed && !host.empty())
            result =
                LHttpsDownloadFile(progress, LFormat("https://%s/components/linux/%s.deb", host, package), path, false);
    }
    return result;
}

} // namespace

LTaskResult DownloadPackage(
    LTaskProgress& progress, const std::string& package, const std::string& title, std::string& reason)
{
    const std::string path = LMakePath(LGetDownloadsFolder(), package, ".deb");
    const LTaskResult result = FetchPackage(progress, package, path);
    if (result == LTaskResult::Failed)
        reason = "Download failed, please check your internet connection and try again";
    if (result != LTaskResult::Done)
        return result;
    if (platform::sha256OfFile(path) != LFindComponentDigest(package)) {
        unlink(path.c_str());
        reason = LFormat("The package of %s that came from the server is not the right one.", title);
        return LTaskResult::Failed;
    }
    if (platform::openWithDesktop(path))
        return LTaskResult::Done;
    reason = LFormat("No program could be started to install %s", path);
    return LTaskResult::Failed;
}

LTaskResult DownloadCompanionProgram(LTaskProgress& progress, const RelatedProgram& program, std::string& reason)
{
    if (IsRelatedProgramInstalled(program))
        return LTaskResult::Done;
    if (LCanDownloadComponent(program.package)) {
        progress.SetText("Download install-on-demand", 0);
        progress.SetText(program.title, 1);
        return DownloadPackage(progress, program.package, program.title, reason);
    }
    if (HasSoftwareCentre(progress) && platform::openWithDesktop(LFormat("apt:%s", program.package)))
        return LTaskResult::Done;
    reason = LFormat("%s is not installed. Please install the package \"%s\".", program.title, program.package);
    return LTaskResult::Failed;
}

bool RunRelatedProgram(platform::View* parent, const RelatedProgram& program, const std::vector<std::string>& files)
{
    LNullTaskProgress at_once;
    std::string reason;
    if (const std::string path = GetRelatedProgramPath(program); !path.empty()) {
        if (LLaunchApplication(at_once, path, files) == LTaskResult::Done)
            return true;
        reason =
            LFormat("%s could not be started. The program in \"%s\" is missing or can't be run.", program.title, path);
    } else if (LCanDownloadComponent(program.package)) {
        LProgressDialog(LFormat("Run %s", program.title)).Run(parent, [&](LTaskProgress& progress) {
            return DownloadCompanionProgram(progress, program, reason);
        });
    } else {
        DownloadCompanionProgram(at_once, program, reason);
    }
    if (!reason.empty())
        LMessageBox(parent, reason, program.title).Run();
    return false;
}
