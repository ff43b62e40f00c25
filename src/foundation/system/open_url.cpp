#include "foundation/system/open_url.h"

#include "foundation/files/folder_iterator.h"
#include "foundation/texts/format.h"
#include "platform/base/open_with_desktop.h"

#include <filesystem>

static std::function<void(const std::string& address)> tell_opening_failed;

void LSetOpeningFailed(std::function<void(const std::string& address)> tell)
{
    tell_opening_failed = std::move(tell);
}

using Opener = bool (*)(const std::string& address, std::function<void()> failed);

static void OpenOrTell(Opener open, const std::string& address)
{
    const auto failed = [address] {
        if (tell_opening_failed)
            tell_opening_failed(address);
    };
    if (!open(address, failed))
        failed();
}

// Escapes what may not stand in an address; what is escaped already stays so.
static std::string EscapeUrl(std::string_view url)
{
    std::string escaped;
    for (char c : url) {
        const bool allowed =
            uint8_t(c) > ' ' && uint8_t(c) < 0x7F && std::string_view("\"<>\\^`{|}").find(c) == std::string_view::npos;
        escaped += allowed ? std::string(1, c) : LFormat("%%%.2X", uint8_t(c));
    }
    return escaped;
}

void LOpenURL(std::string_view text)
{
    constexpr std::string_view kFileScheme = "file://";
    if (const size_t file = text.find(kFileScheme); file != std::string_view::npos)
        text.remove_prefix(file + kFileScheme.size());
    const bool is_path = text.starts_with('/');
    const bool has_scheme = text.find("://") != std::string_view::npos || text.starts_with("mailto:");
    OpenOrTell(platform::openWithDesktop,
        is_path ? std::string(text) : EscapeUrl(has_scheme ? std::string(text) : LFormat("http://%s", text)));
}

static std::string FirstFileIn(const std::string& folder)
{
    std::string first;
    LFolderIterator entry;
    for (bool more = entry.Open(folder); more; more = entry.Next()) {
        std::error_code unreadable;
        const std::string path = entry.Path();
        if (is_regular_file(std::filesystem::symlink_status(path, unreadable)) && (first.empty() || path < first))
            first = path;
    }
    return first;
}

void LShowInFileManager(const std::string& path)
{
    const std::string file = FirstFileIn(path);
    OpenOrTell(platform::showInFileManager, file.empty() ? path : file);
}
