/*
 * Fetches referral data from a local server on a thread of its own and finds the decoded answer in
 * the settings. Without consent there is no request, and after a successful one a further start
 * sends none.
 */
#include "services/referral_data.h"

#include "foundation/files/standard_folders.h"
#include "foundation/network/servers.h"
#include "foundation/network/service_hosts.h"
#include "foundation/settings/settings.h"
#include "services/consent.h"
#include "support/command.h"

#include <gmock/gmock.h>

TEST(ReferralData, IsFetchedOnceWithConsent)
{
    SecureServer server;
    server.Put("cgi-bin/getrefdata.exe", "refdata=a%20b&country=NL\n");
    LServiceHosts().purchaseServer = server.Address();
    LServiceHosts().packageNames = "orvelle.deb,my orvelle.deb";
    const std::string downloads = LGetDownloadsFolder();
    // The downloads folder gets a file with the second of the two package names, so the request
    // has to say download=my%20orvelle.deb.
    OutputOf("mkdir -p \"$ORVELLE_HOME/.config\"; echo 'XDG_DOWNLOAD_DIR=\"" + downloads +
             "\"' > \"$ORVELLE_HOME/.config/user-dirs.dirs\"; touch '" + downloads + "/my orvelle.deb'");

    const auto start = [] {
        LReferralThread thread;
        thread.StartOnce();
        if (thread.IsRunning())
            thread.Finished().Wait(kNoTimeLimit);
    };
    start();
    EXPECT_EQ(server.Requests(), "");
    LSetConsent(true);
    start();
    start();
    // The pattern must match the whole text, so two starts with consent make one request.
    EXPECT_THAT(server.Requests(),
        testing::MatchesRegex("GET /cgi-bin/getrefdata\\.exe\\?software=Orvelle&lang=EN&platform=Linux&"
                              "download=my%20orvelle\\.deb&iid=&age=[0-9]+ HTTP/1\\.0\n"));
    EXPECT_EQ(LSettings::GetString("Software", "RefData"), "a b");
    EXPECT_EQ(LSettings::GetString("Software", "InstCountry"), "NL");
    LSetConsent(false);
    LServiceHosts() = {};
}
