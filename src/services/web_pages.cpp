/*
 * Builds the addresses of the web sites' pages and opens them in the browser. The host names come
 * from LServiceHosts, and an empty one gives an empty address or opens nothing, so callers needn't
 * test for it. Product and usage data are added by the functions of web_queries.h or written into
 * the path itself.
 */
#include "services/web_pages.h"

#include "foundation/network/service_hosts.h"
#include "foundation/program_version.h"
#include "foundation/settings/settings.h"
#include "foundation/system/open_url.h"
#include "foundation/texts/format.h"
#include "foundation/texts/text_utilities.h"
#include "services/consent.h"
#include "services/crash_reports.h"
#include "services/usage.h"
#include "services/web_queries.h"

// The path has to begin with a slash, as none is put between it and the site.
static void OpenPageOf(const std::string& site, const std::string& path)
{
    if (!site.empty())
        LOpenURL(LFormat("https://%s%s", site, path));
}

std::string FormatSitePageUrl(std::string_view page)
{
    const bool is_on_second = page.starts_with('+');
    const std::string& site = is_on_second ? LServiceHosts().secondWebSite : LServiceHosts().webSite;
    // The bool serves as 0 or 1 here and so cuts off the plus: "+news/index" becomes
    // "news/index.html" on the second site.
    return site.empty() ? "" : LFormat("https://%s/%s.html", site, page.substr(is_on_second));
}

void OpenSitePage(std::string_view page)
{
    if (const std::string address = FormatSitePageUrl(page); !address.empty())
        LOpenURL(address);
}

std::string FormatOnlineHelpUrl(std::string_view page)
{
    const std::string& site = LServiceHosts().helpSite;
    if (site.empty())
        return "";
    std::string address = LFormat("https://%s/help/en/orvelle/linux/%U.html", site, page);
    // Has to be the first of the three: it begins the query, and the others continue it with "&".
    AppendProductQuery(address);
    AppendUsageQuery(address);
    int days;
    // The result can be ignored, since an unknown date sets the days to 0.
    GetDaysSinceInstall(days);
    AppendDaysRunsQuery(address, days);
    return address;
}

bool OpenWebAddress(std::string_view address)
{
    const std::string lower = LStrToLower(address);
    if (!(lower.starts_with("http://") || lower.starts_with("https://")) || lower.find("file://") != lower.npos)
        return false;
    LOpenURL(address);
    return true;
}

void OpenNewsletterPage(const std::string& site)
{
    OpenPageOf(
        site, LFormat("/software/newsletter.html?software=Orvelle&appname=Orvelle&version=%sLINUX", kProgramVersion));
}

void OpenSuggestionPage()
{
    OpenPageOf(
        LServiceHosts().webSite, LFormat("/suggestions/index.html?software=Orvelle&version=%sLINUX", kProgramVersion));
}

void OpenProblemReportPage()
{
    // Without consent the parameter stays in the address but is empty.
    const std::string installation = LHasConsent() ? LSettings::GetString("Software", "IID") : "";
    OpenPageOf(LServiceHosts().webSite,
        LFormat("/software/bug.html?software=Orvelle&version=%sLINUX&iid=%U&data=%s&appbits=64", kProgramVersion,
            installation, BuildSystemInfoData()));
}
