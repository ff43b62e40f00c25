/*
 * Starts a related program, or gets its installation going when it is missing. RunRelatedProgram
 * turns to InstallRelatedProgram, which runs DownloadCompanionProgram and shows the reason that
 * this leaves behind. The package comes either from a server of the build, checked by its digest,
 * or through an "apt:" address. Done from the installing functions means that the program was
 * there already or that the desktop took over, not that an installation has finished.
 */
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

// Whether the desktop has a program for it.
bool HasProgramFor(LTaskProgress& progress, const char* type)
{
    // The answer is the name of a .desktop file, or nothing when no program is set for the type,
    // so the output decides here.
    const platform::Ended answer =
        platform::run({"xdg-mime", "query", "default", type}, {}, platform::Output::capture, LWaitWithTask(progress));
    return answer.output.find(".desktop") != std::string::npos;
}

// Answers where the package lies. One that was fetched before is taken; another file of that name is the person's own.
LTaskResult FetchPackage(LTaskProgress& progress, const std::string& package, std::string& path, std::string& reason)
{
    const std::string digest = LFindComponentDigest(package), folder = LGetDownloadsFolder();
    path = LMakePath(folder, package, ".deb");
    if (platform::sha256OfFile(path) == digest)
        return LTaskResult::Done;
    // A file with another content already has the plain name, or none has it. A unique name keeps
    // the download from overwriting that file.
    path = LMakeUniquePath(folder, package, ".deb");
    bool is_wrong = false;
    const ServiceHosts& hosts = LServiceHosts();
    // Tried in this order until one delivers a file with the right digest. A server that fails
    // only passes the turn to the next.
    for (const std::string& host : {hosts.componentServer, hosts.webSite, hosts.secondWebSite}) {
        if (host.empty())
            continue;
        const LTaskResult result =
            LHttpsDownloadFile(progress, LFormat("https://%s/components/linux/%s.deb", host, package), path, false);
        if (result == LTaskResult::Failed)
            continue;
        // Cancelling ends the whole search at once and leaves the reason empty, so that no message
        // follows.
        if (result == LTaskResult::Cancelled || platform::sha256OfFile(path) == digest)
            return result;
        // The next server writes to the same path. is_wrong stays set: if the first server sends a
        // wrong file and the others don't answer, the person still hears of the wrong package, not
        // of the connection.
        unlink(path.c_str());
        is_wrong = true;
    }
    reason = is_wrong ? LFormat("The package \"%s\" that came from the server is not the right one. It was deleted.",
                            package)
                      : "Download failed, please check your internet connection and try again";
    return LTaskResult::Failed;
}

} // namespace

LTaskResult DownloadPackage(LTaskProgress& progress, const std::string& package, std::string& reason)
{
    std::string path;
    const LTaskResult result = FetchPackage(progress, package, path, reason);
    if (result != LTaskResult::Done)
        return result;
    // When no program takes the package, the file stays where it is and the reason says where.
    if (HasProgramFor(progress, "application/vnd.debian.binary-package") && platform::openWithDesktop(path))
        return LTaskResult::Done;
    reason = LFormat("No program was found to install the package. It lies in %s", path);
    return LTaskResult::Failed;
}

LTaskResult DownloadCompanionProgram(LTaskProgress& progress, const RelatedProgram& program, std::string& reason)
{
    if (IsRelatedProgramInstalled(program))
        return LTaskResult::Done;
    // A build that can fetch the package stays with this way: when it fails, the "apt:" address
    // below is not tried as well.
    if (LCanDownloadComponent(program.package)) {
        progress.SetText("Download install-on-demand", 0);
        progress.SetText(program.title, 1);
        return DownloadPackage(progress, program.package, reason);
    }
    if (HasProgramFor(progress, "x-scheme-handler/apt") &&
        platform::openWithDesktop(LFormat("apt:%s", program.package)))
        return LTaskResult::Done;
    reason = LFormat("%s is not installed. Please install the package \"%s\".", program.title, program.package);
    return LTaskResult::Failed;
}

bool InstallRelatedProgram(platform::View* parent, const RelatedProgram& program)
{
    std::string reason;
    const auto install = [&](LTaskProgress& progress) { return DownloadCompanionProgram(progress, program, reason); };
    LNullTaskProgress at_once;
    // Only a download gets a progress dialog. The other way just asks the desktop and opens an
    // address, so it runs directly, with a progress that shows nothing.
    const LTaskResult result = LCanDownloadComponent(program.package)
                                   ? LProgressDialog(LFormat("Run %s", program.title)).Run(parent, install)
                                   : install(at_once);
    // Empty after success and after cancelling; the person needs no message then.
    if (!reason.empty())
        LMessageBox(parent, reason, program.title).Run();
    return result == LTaskResult::Done;
}

bool RunRelatedProgram(platform::View* parent, const RelatedProgram& program, const std::vector<std::string>& files)
{
    const std::string path = GetRelatedProgramPath(program);
    if (path.empty()) {
        // Even when this succeeds the program isn't started in the same call, since the desktop
        // may still be installing it.
        InstallRelatedProgram(parent, program);
        return false;
    }
    LNullTaskProgress at_once;
    if (LLaunchApplication(at_once, path, files) == LTaskResult::Done)
        return true;
    LMessageBox(parent,
        LFormat("%s could not be started. The program in \"%s\" is missing or can't be run.", program.title, path),
        program.title)
        .Run();
    return false;
}
