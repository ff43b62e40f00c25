/*
 * Starts other programs and, where asked, waits for their end under the control of a task. For
 * that, ChildProcess gets a function that polls its descriptors through the task, so that a cancel
 * ends the waiting. LRunProgram chooses the way: a path that ends with .desktop is started as an
 * application, anything else as a plain command.
 */
#include "foundation/programs/run_program.h"

#include "platform/base/desktop_entries.h"

#include <filesystem>

static LPollSet MakePollSet(std::span<const int> descriptors)
{
    LPollSet set;
    for (int descriptor : descriptors)
        set.Add(descriptor, POLLIN);
    return set;
}

platform::WaitReadable LWaitWithTask(LTaskProgress& progress)
{
    // The task is held by reference and must outlive the function returned here.
    return [&progress](std::span<const int> descriptors) {
        LPollSet set = MakePollSet(descriptors);
        return progress.WaitForPollSetForever(set) == LWaitResult::Ready;
    };
}

static LTaskResult WaitForEnd(LTaskProgress& progress, platform::ChildProcess& program, uint32_t milliseconds)
{
    // The function below only tells wait whether to go on; result keeps why it stopped, cancelled
    // or failed. It stays Done if wait never has to call it.
    LTaskResult result = LTaskResult::Done;
    program.wait([&](std::span<const int> descriptors) {
        LPollSet set = MakePollSet(descriptors);
        result = LResultOfWait(progress.WaitForPollSet(set, milliseconds));
        return result == LTaskResult::Done;
    });
    return result;
}

LTaskResult LRunShellCommand(
    LTaskProgress& progress, const std::vector<std::string>& arguments, uint32_t milliseconds, int& exit_status)
{
    // Set before the first return, so that the caller also finds -1 when the start fails or nobody
    // waits.
    exit_status = -1;
    platform::ChildProcess program;
    if (!program.start(arguments))
        return LTaskResult::Failed;
    if (milliseconds == 0)
        return LTaskResult::Done;
    const LTaskResult result = WaitForEnd(progress, program, milliseconds);
    exit_status = program.exitStatus();
    return result;
}

bool LStartProgram(const std::string& program, const std::string& argument)
{
    std::vector<std::string> arguments{program};
    // An empty argument is left out; passed on, it would reach the program as an argument of no
    // characters.
    if (!argument.empty())
        arguments.push_back(argument);
    return platform::ChildProcess().start(arguments);
}

bool LRunSystemCommand(const std::vector<std::string>& arguments)
{
    return platform::run(arguments).succeeded();
}

std::string LFindApplication(const std::string& name)
{
    return platform::findApplication(name);
}

static bool StartApplication(LTaskProgress& progress, const std::string& path,
    const std::vector<std::string>& arguments, platform::ChildProcess& application)
{
    progress.SetTextF(0, "Launching %s", platform::applicationTitle(path));
    return application.start(platform::applicationCommand(path, arguments));
}

LTaskResult LLaunchApplication(
    LTaskProgress& progress, const std::string& path, const std::vector<std::string>& arguments)
{
    platform::ChildProcess application;
    return StartApplication(progress, path, arguments, application) ? LTaskResult::Done : LTaskResult::Failed;
}

LTaskResult LRunProgram(LTaskProgress& progress, const std::vector<std::string>& arguments, bool wait)
{
    const std::string path = arguments.empty() ? "" : arguments[0];
    std::error_code error;
    // Either a file's path or a name that findProgram knows will do. With an error_code, exists
    // doesn't throw for a folder that can't be read but answers false.
    if (!std::filesystem::exists(path, error) && platform::findProgram(path).empty()) {
        progress.ShowErrorF("%s doesn't exist", path);
        return LTaskResult::Failed;
    }
    if (!path.ends_with(".desktop")) {
        constexpr uint32_t kTwoHours = 7'200'000;
        int exit_status;
        // Done means that the program has ended, or has merely started when wait is false. Its
        // exit status doesn't change the result.
        return LRunShellCommand(progress, arguments, wait ? kTwoHours : 0, exit_status);
    }

    platform::ChildProcess application;
    // The path ends with .desktop here, so there is at least one argument and begin() + 1 is
    // valid.
    if (!StartApplication(progress, path, {arguments.begin() + 1, arguments.end()}, application))
        return LTaskResult::Failed;
    if (!wait)
        return LTaskResult::Done;
    const std::string title = platform::applicationTitle(path);
    progress.SetTextF(0, "Waiting for %s", title);
    progress.SetTextF(1, "%s will resume when %s has exited.", "Orvelle", title);
    // Unlike the two hours for a plain command, an application may stay open for as long as
    // somebody works in it; a cancel still ends the waiting.
    return WaitForEnd(progress, application, kNoTimeLimit);
}
