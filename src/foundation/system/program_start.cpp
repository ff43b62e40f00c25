#include "foundation/system/program_start.h"

#include <utility>

namespace {

std::vector<std::string> program_arguments;
bool is_scheduled_launch = false;

} // namespace

void LSetProgramArguments(std::vector<std::string> arguments)
{
    program_arguments = std::move(arguments);
}

const std::vector<std::string>& LGetProgramArguments()
{
    return program_arguments;
}

void LRemoveProgramArgument(size_t index)
{
    if (index < program_arguments.size())
        program_arguments.erase(program_arguments.begin() + long(index));
}

void LSetScheduledLaunch()
{
    is_scheduled_launch = true;
}

bool LIsScheduledLaunch()
{
    return is_scheduled_launch;
}
