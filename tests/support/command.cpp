/*
 * Runs a shell line through popen, collects its output and reports a test failure if it can't
 * start or ends with anything but 0.
 */
#include "support/command.h"

#include <cstdio>
#include <gtest/gtest.h>

std::string OutputOf(const std::string& shell_line)
{
    std::string output;
    FILE* pipe = popen(shell_line.c_str(), "r");
    if (!pipe) {
        ADD_FAILURE() << "cannot run: " << shell_line;
        return output;
    }
    char buffer[4096];
    while (const size_t count = fread(buffer, 1, sizeof buffer, pipe))
        output.append(buffer, count);
    EXPECT_EQ(pclose(pipe), 0) << shell_line << "\n" << output;
    return output;
}
