#pragma once

#include "simulated_burner/simulated_burner.h"
#include "support/command.h"

#include <string>

// What another program prints that uses the same recorder.
inline std::string OutputOfProgram(const SimulatedBurner& burner, const std::string& command)
{
    return OutputOf(
        "SIMULATED_BURNER=" + burner.Folder() + " LD_PRELOAD=" BURNER_FOR_OTHERS " " + command + " 2>/dev/null");
}
