#include "foundation/system/system_info.h"

#include "foundation/programs/run_program.h"
#include "platform/base/administrator.h"
#include "platform/base/system_facts.h"

void LGetOSVersion(uint8_t& major, uint8_t& minor, uint8_t& bugfix)
{
    const platform::SystemVersion version = platform::systemVersion();
    major = uint8_t(version.major);
    minor = uint8_t(version.minor);
    bugfix = uint8_t(version.bugfix);
}

std::string LGetCPUBrand()
{
    return platform::processorName();
}

std::vector<std::string> LGetGraphicsCardNames()
{
    return platform::graphicsCardNames();
}

bool LIsProcessRunning(std::string_view name)
{
    return platform::isProcessRunning(name);
}

bool LIsAdminUser()
{
    return platform::isAdministrator();
}

LTaskResult LRunPrivilegedCommand(LTaskProgress& progress, const std::vector<std::string>& arguments)
{
    const platform::Ended ended = platform::runAsAdministrator(arguments, LWaitWithTask(progress));
    if (ended.how == platform::Ended::cancelled)
        return LTaskResult::Cancelled;
    return ended.succeeded() ? LTaskResult::Done : LTaskResult::Failed;
}

void LGetSystemMailAccount(std::string& smtp_host, std::string& mail_account)
{
    smtp_host.clear();
    mail_account.clear();
}
