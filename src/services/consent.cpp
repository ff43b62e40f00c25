/*
 * Decides from the servers that the build names and from two saved settings whether the person may
 * be asked; a saved yes counts for nothing without a server.
 */
#include "services/consent.h"

#include "foundation/network/service_hosts.h"
#include "foundation/settings/settings.h"

bool LCanAskForConsent()
{
    // The server for crash reports is left out: a build that names only that one asks nobody.
    const ServiceHosts& hosts = LServiceHosts();
    return !hosts.componentServer.empty() || !hosts.webSite.empty() || !hosts.secondWebSite.empty() ||
           !hosts.helpSite.empty() || !hosts.purchaseServer.empty() || !hosts.reportServer.empty();
}

bool LHasConsent()
{
    return LCanAskForConsent() && LSettings::GetBool("Settings", "LookForNews");
}

void LSetConsent(bool consent)
{
    LSettings::SetString("Settings", "LookForNews", consent ? "1" : "0");
}

bool LMayAsk()
{
    return !LServiceHosts().webSite.empty() && LHasConsent() && !LSettings::GetBool("Settings", "DontAsk");
}

void LStopAsking()
{
    LSettings::SetString("Settings", "DontAsk", "1");
}
