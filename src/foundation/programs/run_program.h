#pragma once

#include "foundation/threads/task_progress.h"
#include "platform/base/child_process.h"

#include <string>
#include <vector>

// Starting other programs. Each gets a list of arguments, the program first; no shell ever reads them. For a program
// that turns what it reads into what it writes, such as a codec, see platform::ChildProcess::startPiped.

// For platform::run and ChildProcess::wait: gives the waiting up when the task is cancelled.
platform::WaitReadable LWaitWithTask(LTaskProgress& progress);

// Waits for the program's end; 0 milliseconds does not wait. exit_status is -1 when there is none. When cancelled or
// out of time (a failure), the program runs on.
LTaskResult LRunShellCommand(
    LTaskProgress& progress, const std::vector<std::string>& arguments, uint32_t milliseconds, int& exit_status);

// Doesn't wait. False when the program can't be started.
bool LStartProgram(const std::string& program, const std::string& argument = {});

// Waits; true when the program has ended with 0.
bool LRunSystemCommand(const std::vector<std::string>& arguments);

// An installed application by its name. The path is for LLaunchApplication and LRunProgram; empty when there is none.
std::string LFindApplication(const std::string& name);

LTaskResult LLaunchApplication(
    LTaskProgress& progress, const std::string& path, const std::vector<std::string>& arguments);

// A program or application by its path, with its arguments. Tells the task what is missing or waited for.
LTaskResult LRunProgram(LTaskProgress& progress, const std::vector<std::string>& arguments, bool wait);
