#include "services/referral_data.h"

#include "foundation/files/paths.h"
#include "foundation/files/standard_folders.h"
#include "foundation/network/http.h"
#include "foundation/network/service_hosts.h"
#include "foundation/settings/settings.h"
#include "foundation/texts/format.h"
#include "foundation/texts/tokens.h"
#include "foundation/texts/url_encoding.h"
#include "platform/base/folders.h"
#include "services/consent.h"

#include <ctime>
#include <sys/stat.h>

namespace {

// "&download=NAME" and the age of the first of our packages that is newer than the installed program.
void FindPackage(std::string& name, std::string& age)
{
    const std::string folder = platform::userFolder(platform::UserFolder::downloads);
    std::string_view names = LServiceHosts().packageNames;
    struct stat program, package;
    if (folder.empty() || stat(LGetProgramPath().c_str(), &program) != 0)
        return;
    while (!names.empty()) {
        const std::string next(LTakeUntilAny(names, ","));
        names.remove_prefix(names.empty() ? 0 : 1);
        if (stat(LMakePath(folder, next).c_str(), &package) == 0 && S_ISREG(package.st_mode) &&
            package.st_mtime > program.st_mtime) {
            name = next;
            age = LFormat("&age=%d", time(nullptr) - package.st_mtime);
            return;
        }
    }
}

std::string FindValue(std::string_view text, std::string_view key)
{
    const size_t position = text.find(key);
    if (position == text.npos)
        return "";
    text.remove_prefix(position + key.size());
    return std::string(text.substr(0, text.find_first_of("&\r\n")));
}

} // namespace

LTaskResult FetchReferralData(LTaskProgress& progress)
{
    constexpr size_t kMostBytes = 4096;
    constexpr uint32_t kTimeLimit = 20'000;
    std::string package, age, answer;
    FindPackage(package, age);
    const std::string address =
        LFormat("https://%s/cgi-bin/getrefdata.exe?software=Orvelle&lang=EN&platform=Linux&download=%U&iid=%U%s",
            LServiceHosts().purchaseServer, package, LSettings::GetString("Software", "IID"), age);
    if (const LTaskResult result = LHttpsGet(progress, address, answer, kMostBytes, kTimeLimit);
        result != LTaskResult::Done)
        return result;
    if (LHttpParseStatus(answer) != 200)
        return LTaskResult::Failed;
    if (answer.find("refdata=") != answer.npos)
        LSettings::SetString("Software", "RefData", LUrlDecode(FindValue(answer, "refdata=")));
    if (const std::string country = FindValue(answer, "country="); !country.empty())
        LSettings::SetString("Software", "InstCountry", country);
    return LTaskResult::Done;
}

void LReferralThread::StartOnce()
{
    if (LHasConsent() && !LServiceHosts().purchaseServer.empty() && !LSettings::GetBool("Software", "RefDataAsked"))
        Start();
}

void LReferralThread::Run()
{
    if (FetchReferralData(*this) != LTaskResult::Cancelled)
        LSettings::SetString("Software", "RefDataAsked", "1");
}
