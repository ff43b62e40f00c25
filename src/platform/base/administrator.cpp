/*
 * Tells whether the user is root or in a group "sudo" or "admin", and runs programs with root's
 * rights. A process that is root already starts the program directly; any other goes through
 * pkexec, whose own exit statuses are translated into how the run ended.
 */
#include "platform/base/administrator.h"

#include <grp.h>
#include <unistd.h>

namespace platform {

bool isAdministrator()
{
    if (geteuid() == 0)
        return true;
    // The first call only counts the groups, the second fetches them; a failure (-1) counts as
    // none.
    std::vector<gid_t> groups(std::max(getgroups(0, nullptr), 0));
    groups.resize(std::max(getgroups(groups.size(), groups.data()), 0));
    for (const char* name : {"sudo", "admin"}) {
        const group* administrators = getgrnam(name);
        if (administrators && std::find(groups.begin(), groups.end(), administrators->gr_gid) != groups.end())
            return true;
    }
    return false;
}

Ended runAsAdministrator(const Arguments& arguments, const WaitReadable& wait)
{
    const std::string program = arguments.empty() ? "" : findProgram(arguments[0]);
    if (program.empty())
        return {};
    if (geteuid() == 0)
        return run(arguments, {}, Output::inherit, wait);

    // Without a desktop that asks, it would ask on the terminal that we may have been started from.
    Arguments command{"pkexec", "--disable-internal-agent", program};
    // Skips arguments[0], which the full path found above replaces.
    command.insert(command.end(), arguments.begin() + 1, arguments.end());
    Ended ended = run(command, {}, Output::inherit, wait);
    constexpr int kDismissed = 126;
    constexpr int kNotAuthorized = 127;
    if (ended.exitStatus == kDismissed)
        ended.how = Ended::cancelled;
    if (ended.exitStatus == kNotAuthorized)
        ended.how = Ended::notStarted;
    return ended;
}

} // namespace platform
