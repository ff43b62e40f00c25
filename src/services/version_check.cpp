/*
 * Finds out whether a newer version exists, by a small text fetched from the component server
 * behind a progress dialog, and offers to open its page. The command of the menu asks the server
 * each time and reports any outcome but a cancelled one. The check at startup first goes through
 * consent, the age of the build, the system's version and a wish left by a crash, and stays silent
 * unless there is something to offer. It also remembers a newer version in the settings, so that
 * later checks can do without the server.
 */
#include "services/version_check.h"

#include "foundation/network/http.h"
#include "foundation/network/service_hosts.h"
#include "foundation/program_version.h"
#include "foundation/settings/settings.h"
#include "foundation/system/open_url.h"
#include "foundation/system/system_info.h"
#include "foundation/texts/dates.h"
#include "foundation/texts/text_utilities.h"
#include "services/consent.h"
#include "services/web_pages.h"
#include "windows/dialogs/choice_dialog.h"
#include "windows/dialogs/message_box.h"
#include "windows/dialogs/progress_dialog.h"

#include <cmath>
#include <ctime>

namespace {

constexpr const char* kNewVersionCaption = "Updated Version Available";

struct VersionInfo {
    double version = 0;
    std::string page;
};

double OwnVersion()
{
    return LStringToDouble(kProgramVersion);
}

// From the key on, without what stands before it. Empty when it is missing.
std::string TakeValue(std::string_view& text, std::string_view key)
{
    // Moves the text on to the value, so keys have to be asked for in the order in which they
    // stand. From "version=7.5&info=x" the first call gives "7.5" and leaves "7.5&info=x" for the
    // next. A missing key empties the text, and every later key is then missing as well.
    const size_t position = text.find(key);
    text.remove_prefix(position == text.npos ? text.size() : position + key.size());
    return std::string(text.substr(0, text.find_first_of("&\r\n")));
}

LTaskResult FetchLatestVersion(LTaskProgress& progress, VersionInfo& latest)
{
    constexpr size_t kMostBytes = 2048;
    constexpr uint32_t kTimeLimit = 17'048;
    progress.SetText("Checking for updated version...", 0);
    progress.SetText("This should be quick. Please wait a moment...", 1);
    progress.SetProgress(0);
    std::string response;
    const std::string address = LFormat("https://%s/versions/orvelle_linux.txt", LServiceHosts().componentServer);
    if (const LTaskResult result = LHttpsGet(progress, address, response, kMostBytes, kTimeLimit);
        result != LTaskResult::Done)
        return result;
    if (LHttpParseStatus(response) != 200)
        return LTaskResult::Failed;

    std::string_view text = response;
    latest.version = LStringToDouble(TakeValue(text, "version="));
    latest.page = TakeValue(text, "info=");
    // An answer counts only when it is complete: a version above 0, a page and a download entry,
    // of which no more than its presence matters. The order of the three calls is that of the
    // text.
    if (latest.version <= 0 || latest.page.empty() || TakeValue(text, "download=").empty())
        return LTaskResult::Failed;
    progress.SetProgress(1);
    return LTaskResult::Done;
}

LTaskResult FetchInDialog(platform::View* parent, VersionInfo& latest)
{
    // The result is written through the reference. After a failure it may be half filled, so
    // callers read it only after Done.
    return LProgressDialog("Checking for Updates").Run(parent, [&latest](LTaskProgress& progress) {
        return FetchLatestVersion(progress, latest);
    });
}

bool MayPrompt()
{
    // Turns off only the question about a new version, not the fetching.
    return !LSettings::GetBool("Settings", "PromptUpdateDisabled");
}

void OfferToFollow(platform::View* parent)
{
    enum : int32_t { kFacebook = 5001, kTwitter = 5002 };
    const ServiceHosts& hosts = LServiceHosts();
    LChoiceDialog::Question question = {.title = "Follow Tavrin Software Releases",
        .message = "Sign up to follow Tavrin Software for automatic, instant program release notifications of new "
                   "versions.",
        .detail = {},
        .choices = {}};
    if (!hosts.facebookPage.empty())
        question.choices.push_back(
            {kFacebook, "Follow version updates on Facebook", "Select if you have a Facebook account"});
    if (!hosts.twitterPage.empty())
        question.choices.push_back(
            {kTwitter, "Follow version updates on Twitter", "Select if you have a Twitter account"});
    // Without any page to follow there is no dialog at all.
    if (question.choices.empty())
        return;
    const int32_t choice = LChoiceDialog(parent, question).DoModal();
    // Any other result, such as a closed dialog, opens nothing.
    if (choice == kFacebook || choice == kTwitter)
        LOpenURL(choice == kFacebook ? hosts.facebookPage : hosts.twitterPage);
}

void TellThatItIsCurrent(platform::View* parent)
{
    constexpr const char* kCaption = "Version Current";
    constexpr const char* kText = "You are using the current version.";
    const std::string& site = LServiceHosts().secondWebSite;
    if (site.empty()) {
        LMessageBox(parent, kText, kCaption).Run();
    } else if (LAskTwoButtons(parent,
                   LFormat("%s\r\n\r\nDo you want to sign up to the newsletter that tells about new versions?", kText),
                   kCaption, "Sign Up", "Maybe Later")) {
        OpenNewsletterPage(site);
    }
    // Follows either message, whatever was answered about the newsletter.
    OfferToFollow(parent);
}

// Systems older than five years get no new versions.
bool IsSystemOld(int major)
{
    // Counted from the release in the table. A system that isn't in it, older or newer, isn't
    // taken for old.
    constexpr int kMonths = 60;
    const struct {
        int major, year, month, day;
    } releases[] = {{10, 2019, 7, 6}, {11, 2021, 8, 14}, {12, 2023, 6, 10}, {13, 2025, 8, 9}};
    for (const auto& release : releases) {
        if (release.major == major)
            return time(nullptr) >= LAddMonths(LMakeTime(release.year, release.month, release.day, 0, 0, 0), kMonths);
    }
    return false;
}

bool WasAskedForAfterCrash()
{
    constexpr int64_t kFourWeeks = 2'419'200;
    const bool wanted = LSettings::GetBool("Settings", "VersionCheckAfterCrash");
    // The wish is good for one start: it is deleted before anything is decided, even when the
    // answer turns out to be no.
    LSettings::DeleteValue("Settings", "VersionCheckAfterCrash");
    const LDateTime now = time(nullptr);
    const bool is_new = now <= LAddMonths(LGetBuildDate(), 6);
    // While the build is less than six months old, crashes lead to one check in four weeks at
    // most; after that each wish counts. With a last check ten days ago, a build of two months is
    // refused and one of eight months isn't.
    if (!wanted || (is_new && LSettings::GetInt("Settings", "LastCrashCheck") >= now - kFourWeeks))
        return false;
    LSettings::SetInt("Settings", "LastCrashCheck", now);
    return true;
}

// What was seen once needs no server.
LTaskResult GetNewerVersion(double& version)
{
    // Kept as a whole number of hundredths: 7.5 is stored as 750. Once the program itself has
    // reached the stored version, it no longer counts as newer and the server is asked again.
    version = LSettings::GetInt32("Settings", "NewerVersion") / 100.0;
    if (version > OwnVersion())
        return LTaskResult::Done;
    VersionInfo latest;
    const LTaskResult result = FetchInDialog(nullptr, latest);
    if (result == LTaskResult::Done) {
        version = latest.version;
        // Rounded, because a product such as 1.15 * 100 comes out just below 115 and would be cut
        // to 114.
        LSettings::SetInt("Settings", "NewerVersion", std::lround(version * 100));
    }
    return result;
}

} // namespace

void CheckForUpdatesCommand(platform::View* parent)
{
    VersionInfo latest;
    const LTaskResult result = FetchInDialog(parent, latest);
    // Who cancels needs no message; a failure gets one.
    if (result == LTaskResult::Cancelled)
        return;
    if (result != LTaskResult::Done) {
        LMessageBox(
            parent, "Online version information for Orvelle is not currently available.", "No Version Information")
            .Run();
    } else if (latest.version <= OwnVersion()) {
        TellThatItIsCurrent(parent);
    } else if (MayPrompt() && LAskTwoButtons(parent,
                                  "An updated version of Orvelle is now available for download online. Do you want to "
                                  "see more information about the new version?",
                                  kNewVersionCaption, "View", "Cancel")) {
        // The page's address came from the server, so it goes through the test for http and https.
        OpenWebAddress(latest.page);
    }
}

void CheckVersionAtStartup()
{
    constexpr int kMonthsOfRest = 18;
    // Comes before WasAskedForAfterCrash, so that a wish isn't used up by a start that may not
    // ask.
    if (!LHasConsent() || LServiceHosts().componentServer.empty())
        return;
    uint8_t major, minor, bugfix;
    LGetOSVersion(major, minor, bugfix);
    // Major and minor in one number: 12.4 gives 1204. A change of either allows a new check.
    const int system = major * 100 + minor;
    // A wish after a crash skips both other conditions. Otherwise the build has to be 18 months
    // old and this system's version not yet checked.
    if (!WasAskedForAfterCrash() && (time(nullptr) < LAddMonths(LGetBuildDate(), kMonthsOfRest) ||
                                        LSettings::GetInt32("Settings", "OSCheck") == system))
        return;
    double latest;
    // Nothing is recorded on these ways out, so after a failed or cancelled check the next start
    // may try again.
    if (IsSystemOld(major) || GetNewerVersion(latest) != LTaskResult::Done)
        return;
    // Recorded before the question, so "Maybe later" also settles it for this version of the
    // system.
    LSettings::SetInt("Settings", "OSCheck", system);
    const std::string& page = LServiceHosts().productPage;
    if (latest > OwnVersion() && MayPrompt() && !page.empty() &&
        LAskTwoButtons(nullptr,
            LFormat("New features and bug fixes have been added to Orvelle.\r\n\r\nThe new version is on %s.", page),
            kNewVersionCaption, "Get New Version", "Maybe later"))
        LOpenURL(page);
}
