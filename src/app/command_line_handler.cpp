#include "app/command_line_handler.h"

#include "foundation/program_version.h"
#include "foundation/texts/format.h"

int LCommandLineHandler::Execute(const std::vector<std::string>& arguments, std::string& result)
{
    if (arguments.empty()) {
        result = "Command Not Specified.";
        return -2;
    }
    if (arguments[0] == "-testapi") {
        const bool has_data = arguments.size() > 1;
        result = has_data ? LFormat("API Test OK [%s].", arguments[1]) : "API Test Fail (No data).";
        return has_data ? 0 : -1;
    }
    if (arguments[0] == "-version") {
        result = kProgramVersion;
        return 0;
    }
    return HandleArguments(arguments, result);
}
