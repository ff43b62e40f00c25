/*
 * Offers to report a crash, by two ways that meet in OfferReport. RunCrashHandler takes a report
 * that it is handed, while CheckPreviousRunEnded learns from the run marker that the last run
 * didn't end properly and looks for a report written since it began. If the person agrees,
 * ReportCrash opens the bug page and, when a server takes reports and the report is of this
 * version, uploads it under the name that the page was given.
 */
#include "services/crash_reports.h"

#include "foundation/files/file.h"
#include "foundation/files/standard_folders.h"
#include "foundation/network/http.h"
#include "foundation/network/service_hosts.h"
#include "foundation/program_version.h"
#include "foundation/settings/settings.h"
#include "foundation/system/open_url.h"
#include "foundation/system/program_start.h"
#include "foundation/system/system_info.h"
#include "foundation/texts/format.h"
#include "foundation/texts/url_encoding.h"
#include "platform/base/crash_reports.h"
#include "platform/base/memory.h"
#include "services/consent.h"
#include "services/run_marker.h"
#include "windows/dialogs/message_box.h"
#include "windows/dialogs/progress_dialog.h"

#include <algorithm>
#include <ctime>
#include <filesystem>
#include <optional>
#include <random>
#include <sys/stat.h>
#include <unistd.h>

namespace {

constexpr const char* kCaption = "Abnormal Termination Detected";
constexpr uint64_t kMegabyte = 1 << 20;

std::string ReportFolder()
{
    return LGetAppDataSubfolder("Logs");
}

// One marker for the process, made at first use, so that Remove works on the same object as Check.
LRunMarker& RunMarker()
{
    static LRunMarker marker;
    return marker;
}

// Without a web site there is no page to report on, so the marker isn't checked at start and no
// crash handler is set to follow a crash.
bool HasBugPage()
{
    return !LServiceHosts().webSite.empty();
}

// The last one that was written since then; empty without any.
std::string FindCrashReport(int64_t since)
{
    std::string latest; // their names begin with the time
    std::error_code error;
    // With the error code a missing folder gives no entries instead of an exception.
    for (const auto& entry : std::filesystem::directory_iterator(ReportFolder(), error)) {
        struct stat facts = {};
        if (entry.path().extension() == ".crash" && stat(entry.path().c_str(), &facts) == 0 && facts.st_mtime >= since)
            latest = std::max(latest, entry.path().string());
    }
    return latest;
}

// The program may have been renewed since, and its maker has no use for what is mended.
bool IsOfThisVersion(const std::string& report)
{
    std::string text;
    return LReadFileBytes(report, text) && text.find(LFormat("Version: %s\n", kProgramVersion)) != text.npos;
}

std::string MakeUploadName()
{
    const time_t now = time(nullptr);
    tm utc;
    char text[40];
    strftime(text, sizeof text, "%Y-%m-%d-%H-%M-%S", gmtime_r(&now, &utc));
    // The random number tells apart reports made in the same second; 57 is written as 0057.
    return LFormat("Linux_Orvelle_%s-%04d.crash", text, std::random_device()() % 10'000);
}

void OpenBugPage(const std::string& upload_name)
{
    uint8_t major, minor, bugfix;
    LGetOSVersion(major, minor, bugfix);
    std::string data = upload_name.empty() ? "" : "dump=" + upload_name + "&";
    // BuildSystemInfoData hands over encoded text that begins with "&". It is decoded to follow
    // the free memory as plain text, since all of it goes into the address as the one value
    // "data".
    data += LFormat("memfrhp=%d", platform::availableMemory() / kMegabyte) + LUrlDecode(BuildSystemInfoData());
    LOpenURL(
        LFormat("https://%s/software/bug.html?software=Orvelle&version=%s&xi=AbTermOrHang-Linux%d%02d&iid=%U&data=%U",
            LServiceHosts().webSite, kProgramVersion, major, minor,
            LHasConsent() ? LSettings::GetString("Software", "IID") : "", data));
}

std::string UploadHost()
{
    // A host that names its own port stays as it is; any other gets port 120.
    const std::string& host = LServiceHosts().crashReportServer;
    return host.find(':') == host.npos ? host + ":120" : host;
}

// It stays until the server has it.
void UploadReport(platform::View* parent, const std::string& path, const std::string& name)
{
    constexpr uint32_t kTimeLimit = 60'000;
    LProgressDialog("Uploading Crash Dump File").Run(parent, [&](LTaskProgress& progress) {
        progress.SetText("Uploading crash dump file", 0);
        int status = 0;
        const LTaskResult result = LHttpUploadFile(progress, LFormat("https://%s/minidumpupload", UploadHost()), path,
            name, "application/octet-stream", status, kTimeLimit);
        // A finished transfer isn't enough, as the server may have refused the file. 204 / 100 is
        // 2 and deletes the report; 404 / 100 is 4 and keeps it.
        if (result == LTaskResult::Done && status / 100 == 2)
            unlink(path.c_str());
        return result;
    });
}

void ReportCrash(platform::View* parent, const std::string& report)
{
    const bool goes_along = !LServiceHosts().crashReportServer.empty() && IsOfThisVersion(report);
    // Made before the page opens, because the page and the upload must use the same name. An empty
    // name leaves "dump=" out of the address.
    const std::string name = goes_along ? MakeUploadName() : "";
    OpenBugPage(name);
    if (goes_along)
        UploadReport(parent, report, name);
}

void OfferReport(platform::View* parent, const std::string& report)
{
    if (LAskTwoButtons(parent,
            "Oops! Orvelle had an abnormal termination. Help us fix this problem by clicking 'Report Bug' below and "
            "entering a bug report for our developers.\r\n\r\nWe appreciate your help!",
            kCaption, "Report Bug", "No"))
        ReportCrash(parent, report);
}

} // namespace

void InstallCrashHandling(bool asks_person)
{
    const std::string program = LGetProgramPath();
    // An empty list under "afterwards" means that no program is started after a crash.
    platform::startCrashReporting({.folder = ReportFolder(),
        .header = LFormat("Process: Orvelle [%d]\nPath: %s\nIdentifier: com.tavrinsoftware.orvelle\nVersion: %s\n",
            getpid(), program, kProgramVersion),
        .afterwards = asks_person && HasBugPage() ? std::vector<std::string>{program, "-crashhandler"}
                                                  : std::vector<std::string>()});
}

void CheckPreviousRunEnded(platform::View* parent)
{
    const bool is_called_for_more = LGetProgramArguments().size() > 1; // a question would hold up a script
    // The marker is checked even when the program was called with arguments; only the question is
    // left out then.
    const std::optional<int64_t> start_of_last_run = HasBugPage() ? RunMarker().Check() : std::nullopt;
    if (start_of_last_run && !is_called_for_more &&
        LAskTwoButtons(parent,
            "Did Orvelle hang or crash when last run?\r\n\r\nClick 'It Crashed' if Orvelle failed. Click 'Something "
            "Else' if it was because of something else (a hard logoff for example) or if you did not notice anything "
            "wrong or don't remember.",
            kCaption, "It Crashed", "Something Else"))
        OfferReport(parent, FindCrashReport(*start_of_last_run));
}

void RemoveRunMarker()
{
    RunMarker().Remove();
}

// Has no window of its own, hence the null parent. The marker is removed only after the offer has
// been dealt with.
void RunCrashHandler(const std::string& report)
{
    RunMarker().Check(); // so that the next start doesn't ask again
    OfferReport(nullptr, report);
    RunMarker().Remove();
}

// The whole text is encoded, with its "&" and "=", so a caller that wants to add to it has to
// decode it first.
std::string BuildSystemInfoData()
{
    // Both factors are widened before they are multiplied, as the bytes may exceed 32 bits:
    // 4,194,304 pages of 4,096 bytes make 16,384 megabytes.
    const uint64_t memory = uint64_t(sysconf(_SC_PHYS_PAGES)) * uint64_t(sysconf(_SC_PAGESIZE)) / kMegabyte;
    std::string cards;
    for (int i = 0; const std::string& name : LGetGraphicsCardNames())
        cards += LFormat("GPU%d:%s", i++, name);
    return LUrlEncode(LFormat("&memphys=%d&cpu=%s (%d CPUs)&disp=%s&paybld=free", memory, LGetCPUBrand(),
        sysconf(_SC_NPROCESSORS_CONF), cards));
}
