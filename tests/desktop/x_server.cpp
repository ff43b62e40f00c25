#include "x_server.h"

#include "support/command.h"
#include "support/desktop.h"

#include <csignal>
#include <cstdio>
#include <cstdlib>
#include <gtest/gtest.h>
#include <sys/prctl.h>
#include <sys/wait.h>
#include <unistd.h>
#include <vector>

namespace {

pid_t start(const std::vector<const char*>& command)
{
    const pid_t child = fork();
    if (child != 0)
        return child;
    prctl(PR_SET_PDEATHSIG, SIGKILL);
    std::freopen("/dev/null", "w", stderr);
    std::vector<char*> arguments;
    for (const char* argument : command)
        arguments.push_back(const_cast<char*>(argument));
    arguments.push_back(nullptr);
    execvp(arguments[0], arguments.data());
    _exit(127);
}

class Desktop : public testing::Environment {
public:
    void SetUp() override
    {
        int number[2];
        ASSERT_EQ(pipe(number), 0);
        const std::string descriptor = std::to_string(number[1]);
        m_children.push_back(start({"Xvfb", "-displayfd", descriptor.c_str(), "-screen", "0", "1280x1024x24",
            "-nolisten", "tcp", "-noreset"}));
        close(number[1]);
        char text[16] = {};
        ASSERT_GT(read(number[0], text, sizeof(text) - 1), 0) << "Xvfb did not start";
        close(number[0]);
        setenv("DISPLAY", (":" + std::to_string(std::atoi(text))).c_str(), 1);
        setenv("QT_QPA_PLATFORM", "xcb", 1);
        m_children.push_back(start({"openbox", "--sm-disable"}));
        // What it says last before it begins to work.
        OutputOf("until xprop -root _NET_WORKAREA | grep -q =; do sleep 0.02; done");
    }

    void TearDown() override
    {
        for (auto child = m_children.rbegin(); child != m_children.rend(); ++child) {
            kill(*child, SIGKILL);
            waitpid(*child, nullptr, 0);
        }
    }

private:
    std::vector<pid_t> m_children;
};

[[maybe_unused]] const auto* const desktop_for_all = testing::AddGlobalTestEnvironment(new Desktop);

} // namespace

std::string idOf(const platform::Window& window)
{
    return std::to_string(desktop::nativeId(window));
}

bool hasKeyboard(const platform::Window& window)
{
    char id[32];
    std::snprintf(id, sizeof(id), "0x%llx", static_cast<unsigned long long>(desktop::nativeId(window)));
    return comesToSay("xprop -root _NET_ACTIVE_WINDOW", id);
}

std::string ask(const std::string& shell_line)
{
    desktop::handleEvents();
    const std::string answer = OutputOf(shell_line);
    desktop::handleEvents();
    return answer;
}

bool comesToSay(const std::string& shell_line, const std::string& text)
{
    return desktop::waitUntil([&] { return ask(shell_line).find(text) != std::string::npos; });
}
