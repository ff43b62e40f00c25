#include "foundation/system/tools.h"

#include "platform/base/child_process.h"

#include <unistd.h>

std::string LLookupToolPath(const std::string& name)
{
    return platform::findProgram(name);
}

bool LIsRootUser()
{
    return getuid() == 0;
}
