#pragma once

#include "support/temporary_folder.h"

#include <string>
#include <vector>

// Stands in PATH before the system's programs while it lives, does nothing but what a shell is told here, and tells how
// it has been called.
class FakeProgram {
public:
    explicit FakeProgram(const std::string& name, int exit_status = 0, const std::string& work = "");
    ~FakeProgram();

    // Waits for the next call; empty when none comes within ten seconds.
    std::vector<std::string> NextArguments();
    bool WasCalled() const;

private:
    TemporaryFolder m_folder;
    std::string m_path_before;
    int m_calls = -1;
};
