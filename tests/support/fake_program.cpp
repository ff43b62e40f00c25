/*
 * Puts a shell script in front of PATH that writes its arguments into a named pipe, from which the
 * test reads them back. Each argument takes a line, and an empty line ends the call.
 */
#include "support/fake_program.h"

#include <cstdlib>
#include <fcntl.h>
#include <fstream>
#include <poll.h>
#include <sys/stat.h>
#include <unistd.h>

// PATH must be set, since a string can't be made from null.
FakeProgram::FakeProgram(const std::string& name, int exit_status, const std::string& work)
    : m_path_before(std::getenv("PATH"))
{
    const std::string calls = m_folder / "calls";
    mkfifo(calls.c_str(), 0600);
    // Open for writing too, so that opening doesn't wait for a caller and the pipe doesn't report
    // its end between calls.
    m_calls = open(calls.c_str(), O_RDWR | O_CLOEXEC);

    const std::string program = m_folder / name;
    // printf repeats its format for each argument: a call with a and b writes "a", "b" and an
    // empty line.
    std::ofstream(program) << "#!/bin/sh\nprintf '%s\\n' \"$@\" '' > '" << calls << "'\n"
                           << work << "\nexit " << exit_status << "\n";

    // So that RunAsOtherUser can call it.
    chmod(m_folder.Path().c_str(), 0755);
    chmod(program.c_str(), 0755);
    chmod(calls.c_str(), 0666);
    setenv("PATH", (m_folder.Path() + ":" + m_path_before).c_str(), 1);
}

FakeProgram::~FakeProgram()
{
    setenv("PATH", m_path_before.c_str(), 1);
    close(m_calls);
}

// The last element is the one being filled: after "a", "b" and the empty line it is empty, and is
// dropped at the end. A call without arguments gives an empty list as well.
std::vector<std::string> FakeProgram::NextArguments()
{
    std::vector<std::string> arguments{""};
    pollfd call{m_calls, POLLIN, 0};
    for (char c; poll(&call, 1, 10'000) == 1 && read(m_calls, &c, 1) == 1;) {
        if (c != '\n')
            arguments.back() += c;
        else if (arguments.back().empty())
            break;
        else
            arguments.emplace_back();
    }
    arguments.pop_back();
    return arguments;
}

// Looks without waiting and reads nothing, so NextArguments still gets the call.
bool FakeProgram::WasCalled() const
{
    pollfd call{m_calls, POLLIN, 0};
    return poll(&call, 1, 0) == 1;
}
