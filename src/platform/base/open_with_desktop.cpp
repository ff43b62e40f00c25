#include "platform/base/open_with_desktop.h"

#include "platform/base/child_process.h"

#include <cstdio>
#include <cstdlib>
#include <filesystem>
#include <thread>

namespace platform {

static bool hasDesktop()
{
    return std::getenv("DISPLAY") || std::getenv("WAYLAND_DISPLAY");
}

bool openWithDesktop(const std::string& address)
{
    ChildProcess opener;
    return hasDesktop() && opener.start({"xdg-open", address}, {}, Output::discard);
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

bool showInFileManager(const std::string& path)
{
    std::error_code error;
    const std::filesystem::path full = std::filesystem::absolute(path, error);
    if (error || !std::filesystem::exists(full, error) || !hasDesktop())
        return false;

    // The file manager may have to be started before it answers.
    std::thread([full] {
        const Arguments call{"dbus-send", "--session", "--print-reply", "--reply-timeout=10000",
            "--dest=org.freedesktop.FileManager1", "/org/freedesktop/FileManager1",
            "org.freedesktop.FileManager1.ShowItems", "array:string:" + fileAddress(full), "string:"};
        if (!run(call, {}, Output::discard).succeeded())
            openWithDesktop(full.parent_path());
    }).detach();
    return true;
}

} // namespace platform
