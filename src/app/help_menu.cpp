/*
 * Builds the rows of the Help menu and carries out the commands they send. MakeHelpMenu keeps the
 * entries whose address is set in LServiceHosts and places separators between the groups that
 * remain. HandleHelpMenuCommand maps the same command numbers to pages, a wizard or the update
 * check, so a new entry needs a row in the one and a case in the other.
 */
#include "app/help_menu.h"

#include "foundation/network/service_hosts.h"
#include "foundation/system/open_url.h"
#include "services/optional_programs.h"
#include "services/version_check.h"
#include "services/web_pages.h"
#include "windows/window.h"

namespace {

enum : int32_t {
    kHomePage = 3333,
    kSitePage = 3334,
    kSupportPage = 3336,
    kSuggestion = 3337,
    kBugReport = 3338,
    kNewsletter = 3340,
    kFacebook = 9030,
    kTwitter = 9031,
    kRelatedTools = 9036,
    kNewVersion = 9405,
};

} // namespace

std::vector<LMenuRow> MakeHelpMenu()
{
    const ServiceHosts& hosts = LServiceHosts();
    const struct {
        LMenuRow row;
        bool is_there;
    } items[] = {
        {{kHomePage, "Orvelle Home Page"}, !hosts.productPage.empty()},
        {{kSupportPage, "Technical Support Page"}, !hosts.supportPage.empty()},
        {{kSuggestion, "Send Improvement Suggestion or Feedback"}, !hosts.webSite.empty()},
        {{kBugReport, "Send Bug Report"}, !hosts.webSite.empty()},
        {{kNewsletter, "Sign up to Newsletter"}, !hosts.webSite.empty()},
        {{0}, false},
        {{kFacebook, "Like Tavrin Software on Facebook", 305}, !hosts.facebookPage.empty()},
        {{kTwitter, "Follow Tavrin Software on Twitter", 306}, !hosts.twitterPage.empty()},
        {{kRelatedTools, "Install Related Tools..."}, true},
        {{0}, false},
        {{kSitePage, "Tavrin Software Home Page"}, !hosts.webSite.empty()},
        {{0}, false},
        {{kNewVersion, "Check for New Version"}, !hosts.componentServer.empty()},
    };

    // A row with -1 and a title opens the menu, and a bare -1 closes it after the loop.
    std::vector<LMenuRow> rows = {{-1, "&Help"}, {kCommandHelpPage, "Orvelle Disc Burning Help"}};
    bool begins_group = true;
    for (const auto& [row, is_there] : items) {
        // A row with command 0 is never copied, as its is_there is false; it only notes that a
        // group ends. The separator is added when the next present entry comes, so empty groups
        // leave no double or trailing line. With all hosts empty, the result is the title, the
        // help page, one separator, "Install Related Tools..." and the closing row.
        begins_group |= row.command == 0;
        if (!is_there)
            continue;
        if (begins_group)
            rows.push_back({0});
        begins_group = false;
        rows.push_back(row);
    }
    rows.push_back({-1});
    return rows;
}

// Returns false for kCommandHelpPage too, although MakeHelpMenu lists it: whoever calls this must
// handle that command elsewhere.
bool HandleHelpMenuCommand(LWindow& window, int32_t command)
{
    const ServiceHosts& hosts = LServiceHosts();
    switch (command) {
    case kHomePage:
        LOpenURL(hosts.productPage);
        return true;
    case kSitePage:
        OpenSitePage("index");
        return true;
    case kSupportPage:
        LOpenURL(hosts.supportPage);
        return true;
    case kSuggestion:
        OpenSuggestionPage();
        return true;
    case kBugReport:
        OpenProblemReportPage();
        return true;
    case kNewsletter:
        OpenNewsletterPage(hosts.webSite);
        return true;
    case kFacebook:
        LOpenURL(hosts.facebookPage);
        return true;
    case kTwitter:
        LOpenURL(hosts.twitterPage);
        return true;
    case kRelatedTools:
        ShowOptionalProgramsWizard(window.ContentView());
        return true;
    case kNewVersion:
        CheckForUpdatesCommand(window.ContentView());
        return true;
    default:
        return false;
    }
}
