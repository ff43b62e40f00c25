/*
 * Fills the one ServiceHosts object from the build's ORVELLE_ options at the first call and hands
 * out a reference to it. Whatever a caller changes there holds for all later calls; the language
 * guards only its construction against other threads.
 */
#include "foundation/network/service_hosts.h"

ServiceHosts& LServiceHosts()
{
    static ServiceHosts hosts = {
        .componentServer = ORVELLE_COMPONENT_SERVER,
        .templateServer = ORVELLE_TEMPLATE_SERVER,
        .webSite = ORVELLE_WEB_SITE,
        .secondWebSite = ORVELLE_SECOND_WEB_SITE,
        .helpSite = ORVELLE_HELP_SITE,
        .purchaseServer = ORVELLE_PURCHASE_SERVER,
        .reportServer = ORVELLE_REPORT_SERVER,
        .crashReportServer = ORVELLE_CRASH_REPORT_SERVER,
        .productPage = ORVELLE_PRODUCT_PAGE,
        .supportPage = ORVELLE_SUPPORT_PAGE,
        .forumPage = ORVELLE_FORUM_PAGE,
        .facebookPage = ORVELLE_FACEBOOK_PAGE,
        .twitterPage = ORVELLE_TWITTER_PAGE,
        .componentDigests = ORVELLE_COMPONENT_DIGESTS,
        .packageNames = ORVELLE_PACKAGE_NAMES,
    };
    return hosts;
}
