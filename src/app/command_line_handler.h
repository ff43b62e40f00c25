#pragma once

#include "foundation/program_version.h"

#include <string>
#include <vector>

// Takes arguments that were given to the program, or to a further start of it. The program's path is not among them.
class LCommandLineHandler {
public:
    virtual ~LCommandLineHandler() = default;

    // 0 when all went well; the result is a text for the person.
    int Execute(const std::vector<std::string>& arguments, std::string& result);

protected:
    virtual int HandleArguments(const std::vector<std::string>& arguments, std::string& result) = 0;
};
