/*
 * Gives the test program a desktop of its own, made before the first test and removed after the
 * last, and runs shell programs on it whose answers the tests read. The waiting functions repeat
 * such a program through ask until its answer fits.
 */
#include "x_server.h"

#include "support/command.h"
#include "support/desktop.h"
#include "support/own_desktop.h"

#include <cstdio>
#include <gtest/gtest.h>
#include <optional>

namespace {

std::optional<OwnDesktop> own_desktop;

class DesktopForAll : public testing::Environment {
public:
    void SetUp() override { own_desktop.emplace(); }
    void TearDown() override { own_desktop.reset(); }
};

// Registered before main runs; googletest owns the environment and deletes it.
[[maybe_unused]] const auto* const desktop_for_all = testing::AddGlobalTestEnvironment(new DesktopForAll);

} // namespace

void changeWindowManager(const std::vector<const char*>& command)
{
    own_desktop->ChangeWindowManager(command);
}

std::string idOf(const platform::Window& window)
{
    return std::to_string(desktop::nativeId(window));
}

std::string idOf(const std::string& title)
{
    constexpr size_t kLength = 10; // 0x01400003
    return ask("wmctrl -l | grep -m1 -F '" + title + "'").substr(0, kLength);
}

bool hasKeyboard(const platform::Window& window)
{
    // Without leading zeros, as xprop prints ids; wmctrl pads them.
    char id[32];
    std::snprintf(id, sizeof(id), "0x%llx", static_cast<unsigned long long>(desktop::nativeId(window)));
    return comesToSay("xprop -root _NET_ACTIVE_WINDOW", id);
}

std::string ask(const std::string& shell_line)
{
    // Handles pending events before the program looks, and its effects afterwards.
    desktop::handleEvents();
    const std::string answer = OutputOf(shell_line);
    desktop::handleEvents();
    return answer;
}

bool comesToSay(const std::string& shell_line, const std::string& text)
{
    return desktop::waitUntil([&] { return ask(shell_line).find(text) != std::string::npos; });
}
