/*
 * Starts Xvfb and a window manager as child processes and points this process's environment at
 * them, so that windows opened later appear there. The children are kept in the order of their
 * start, with the window manager last, which both changing it and shutting down rely on.
 */
#include "support/own_desktop.h"

#include "support/command.h"

#include <csignal>
#include <cstdio>
#include <cstdlib>
#include <gtest/gtest.h>
#include <string>
#include <sys/prctl.h>
#include <sys/wait.h>
#include <unistd.h>

static pid_t start(const std::vector<const char*>& command)
{
    const pid_t child = fork();
    if (child != 0)
        return child;
    // Holds on through execvp, so the server and window manager don't stay behind when the tests
    // crash.
    prctl(PR_SET_PDEATHSIG, SIGKILL);
    std::freopen("/dev/null", "w", stderr);
    std::vector<char*> arguments;
    for (const char* argument : command)
        arguments.push_back(const_cast<char*>(argument));
    arguments.push_back(nullptr);
    execvp(arguments[0], arguments.data());
    // Reached only when execvp fails. Unlike exit, it doesn't run the exit handlers copied from
    // the parent.
    _exit(127);
}

OwnDesktop::OwnDesktop()
{
    int number[2];
    if (pipe(number) != 0)
        return;
    // Xvfb picks a free display itself and writes its number to this descriptor, which it
    // inherits.
    const std::string descriptor = std::to_string(number[1]);
    m_children.push_back(start(
        {"Xvfb", "-displayfd", descriptor.c_str(), "-screen", "0", "1280x1024x24", "-nolisten", "tcp", "-noreset"}));
    // With this copy open, read would wait forever if Xvfb ended without writing.
    close(number[1]);
    // Zeroed, and read one byte short, so the text stays terminated: "5" and a line break become
    // display ":5".
    char text[16] = {};
    EXPECT_GT(read(number[0], text, sizeof(text) - 1), 0) << "Xvfb did not start";
    close(number[0]);
    // Must be set before the window manager starts, as it and xprop inherit the variable.
    setenv("DISPLAY", (":" + std::to_string(std::atoi(text))).c_str(), 1);
    setenv("QT_QPA_PLATFORM", "xcb", 1);
    StartWindowManager({"openbox", "--sm-disable"});
}

void OwnDesktop::StartWindowManager(const std::vector<const char*>& command)
{
    m_children.push_back(start(command));
    // What it says last before it begins to work.
    OutputOf("until xprop -root _NET_WORKAREA | grep -q =; do sleep 0.02; done");
}

void OwnDesktop::ChangeWindowManager(const std::vector<const char*>& command)
{
    kill(m_children.back(), SIGKILL);
    waitpid(m_children.back(), nullptr, 0);
    m_children.pop_back();
    // Otherwise the wait in StartWindowManager would find the old manager's value and end too
    // early.
    OutputOf("xprop -root -remove _NET_WORKAREA");
    if (!command.empty())
        StartWindowManager(command);
}

OwnDesktop::~OwnDesktop()
{
    // Backwards, so that the window manager goes before the server it is connected to; waitpid
    // leaves no zombies.
    for (auto child = m_children.rbegin(); child != m_children.rend(); ++child) {
        kill(*child, SIGKILL);
        waitpid(*child, nullptr, 0);
    }
}
