#include "platform/base/open_with_desktop.h"

#include "platform/base/child_process.h"
#include "platform/base/loop.h"

#include <chrono>
#include <cstdio>
#include <cstdlib>
#include <filesystem>
#include <thread>

namespace platform {

static bool hasDesktop()
{
    return std::getenv("DISPLAY") || std::getenv("WAYLAND_DISPLAY");
}

bool openWithDesktop(const std::string& address, std::function<void()> failed)
{
    const auto opener = std::make_shared<ChildProcess>();
    if (!hasDesktop() || !opener->start({"xdg-open", address}, {}, Output::discard))
        return false;
    std::thread([opener, failed = std::move(failed)] {
        // On some desktops the opener lives as long as the browser, and ends with whatever that says when it is closed.
        constexpr std::chrono::seconds kLongestSearch{30};
        const auto start = std::chrono::steady_clock::now();
        opener->wait();
        if (failed && opener->exitStatus() != 0 && std::chrono::steady_clock::now() - start < kLongestSearch)
            post(failed);
    }).detach();
    return true;
}

static std::string fileAddress(const std::string& path)
{
    std::string address = "file://";
    for (const unsigned char c : path) {
        char escaped[4];
        std::snprintf(escaped, sizeof escaped, "%%%02X", c);
        const bool plain = std::isalnum(c) || std::string_view("/-._~").find(c) != std::string_view::npos;
        address += plain ? std::string(1, c) : escaped;
    }
    return address;
}

bool showInFileManager(const std::string& path, std::function<void()> failed)
{
    std::error_code error;
    const std::filesystem::path full = std::filesystem::absolute(path, error);
    if (error || !std::filesystem::exists(full, error) || !hasDesktop())
        return false;

    // The file manager may have to be started before it answers.
    std::thread([full, failed = std::move(failed)] {
        const Arguments call{"dbus-send", "--session", "--print-reply", "--reply-timeout=10000",
            "--dest=org.freedesktop.FileManager1", "/org/freedesktop/FileManager1",
            "org.freedesktop.FileManager1.ShowItems", "array:string:" + fileAddress(full), "string:"};
        if (!run(call, {}, Output::discard).succeeded())
            openWithDesktop(full.parent_path(), failed);
    }).detach();
    return true;
}

} // namespace platform
