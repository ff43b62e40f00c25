/*
 * Subtracts 9021 from a command to get an index, so 9022 opens the second address that was added.
 */
#include "controls/help_links.h"

#include "foundation/system/open_url.h"

static constexpr int32_t kFirstCommand = 9021;

bool LHelpLinks::OnCommand(int32_t command) const
{
    if (command < kFirstCommand || size_t(command - kFirstCommand) >= m_addresses.size())
        return false;
    LOpenURL(m_addresses[size_t(command - kFirstCommand)]);
    return true;
}
