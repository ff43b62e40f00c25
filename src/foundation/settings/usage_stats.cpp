#include "foundation/settings/usage_stats.h"

#include "foundation/settings/settings.h"

void IncrementUsageStat(std::string_view name)
{
    LSettings::SetInt("UsageStats", name, LSettings::GetInt("UsageStats", name) + 1);
}

void SetLastFailure(std::string_view what, std::string_view reason)
{
    LSettings::SetString("UsageStats", "LastFailed", what);
    LSettings::SetString("UsageStats", "LastFailedReason", reason);
}
