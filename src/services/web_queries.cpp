/*
 * Adds parameters about the product, the installation and its use to web addresses.
 * AppendProductQuery begins the query with "?" and has to come before the others, which add parts
 * beginning with "&". What identifies the installation or tells of its use is added only with
 * consent, which each of the public functions asks for itself. Of the usage records only one,
 * drawn at random, goes into an address.
 */
#include "services/web_queries.h"

#include "foundation/counters.h"
#include "foundation/network/host_names.h"
#include "foundation/program_version.h"
#include "foundation/settings/settings.h"
#include "foundation/system/system_info.h"
#include "foundation/texts/format.h"
#include "services/command_usage.h"
#include "services/consent.h"
#include "services/usage.h"

#include <algorithm>

namespace {

constexpr int kUnixClass = 2;

// An empty value leaves out the key as well.
void AppendText(std::string& address, const char* key, const std::string& value)
{
    if (!value.empty())
        address += LFormat("&%s=%U", key, value);
}

void AppendCommandUsage(std::string& address)
{
    LCommandUsageTable table;
    table.Load(LCommandUsageTable::GetFilePath());
    const auto& records = table.Records();
    // The first record with command 0 ends the used ones, and the draw is among those before it.
    // When there are none, returning early also avoids a division by zero.
    const auto end =
        std::find_if(records.begin(), records.end(), [](const auto& record) { return record.command == 0; });
    if (end == records.begin())
        return;
    const LCommandUsageTable::Record& record = records[size_t(LRandom()) % size_t(end - records.begin())];
    // Always six hexadecimal digits, four for the command and two for the count, which therefore
    // stops at 255: command 258 used 300 times gives "0102FF".
    address += LFormat("&usage=%04X%02X", uint16_t(record.command), std::min(record.count, 255));
}

void AppendStoredValue(std::string& address, const char* key, const char* section)
{
    // The name is drawn first and its number read from the same section, which gives something
    // like "&usagestats=Name(3)".
    if (const std::string name = PickRandomUsageValue(section); !name.empty())
        address += LFormat("&%s=%U(%d)", key, name, LSettings::GetInt32(section, name));
}

} // namespace

void AppendProductQuery(std::string& address)
{
    address += LFormat("?software=Orvelle&appname=Orvelle&version=%sLINUX&appbits=64&base=burn&domain=tavrin&"
                       "buyoffer=burn&plus=Plus&pclass=free",
        kProgramVersion);
    // What stands above is the same for everyone with this version; what follows belongs to this
    // installation.
    if (!LHasConsent())
        return;
    uint8_t major, minor, bugfix;
    LGetOSVersion(major, minor, bugfix);
    AppendText(address, "ref", LSettings::GetString("Software", "Ref"));
    address += LFormat("&instby=%U&iid=%U&help=%d&osver=%d.%d.%d",
        LSettings::GetString("Software", "InstalledBy", "dl"), LSettings::GetString("Software", "IID"),
        LSettings::GetInt32("Software", "HelpOpens"), major, minor, bugfix);
    AppendText(address, "svar", LSettings::GetSVar());
}

void AppendUsageQuery(std::string& address)
{
    if (!LHasConsent())
        return;
    AppendText(address, "custom", LSettings::GetString("Settings", "ThanksCustom"));
    AppendCommandUsage(address);
    AppendStoredValue(address, "usagestats", "UsageStats");
    AppendStoredValue(address, "usechoice", "UsageStatsChoice");
    // Left out while no day has been counted.
    if (const int days = GetDaysUsedProgram(); days > 0)
        address += LFormat("&daysusedprogram=%d", days);
    AppendText(address, "usedkeys", LSettings::GetString("Settings", "UsedKeys"));
}

void AppendDaysRunsQuery(std::string& address, int days)
{
    // The number of runs goes out one higher than it is stored: 4 becomes 5.
    if (LHasConsent())
        address += LFormat("&days=%d&runs=%d", days, LSettings::GetInt32("Settings", "Runs") + 1);
}

void AppendInstallerSVarQuery(std::string& address)
{
    if (LHasConsent())
        AppendText(address, "instsvar", LSettings::GetInstallerSVar());
}

void AppendOsClassQuery(std::string& address)
{
    if (!LHasConsent())
        return;
    uint32_t own = 0;
    const bool is_known = LGetFirstPrivateIPv4Address(own);
    // Only the class of the private address is sent, not the address. When there is none, the
    // parameter stays with an empty value.
    address += LFormat("&osclass=%d&ipprivclass=%s", kUnixClass, is_known ? LGetIPv4AddressClass(own) : "");
}

void AppendRefDataQuery(std::string& address)
{
    if (LHasConsent())
        AppendText(address, "refdata", LSettings::GetString("Software", "RefData"));
}

// For addresses without AppendProductQuery, which adds these two itself; with both they would
// stand there twice.
void AppendReferrerQuery(std::string& address)
{
    if (!LHasConsent())
        return;
    AppendText(address, "ref", LSettings::GetString("Software", "Ref"));
    AppendText(address, "svar", LSettings::GetSVar());
}
