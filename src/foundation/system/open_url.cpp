#include "foundation/system/open_url.h"

#include "foundation/texts/format.h"
#include "platform/base/open_with_desktop.h"

#include <filesystem>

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
    if (text.starts_with('/'))
        platform::openWithDesktop(std::string(text));
    else
        platform::openWithDesktop(
            EscapeUrl(text.find("://") == std::string_view::npos ? LFormat("http://%s", text) : text));
}

static std::string FirstFileIn(const std::string& folder)
{
    std::string first;
    std::error_code unreadable;
    for (const std::filesystem::directory_entry& entry : std::filesystem::directory_iterator(folder, unreadable)) {
        if (!entry.is_symlink(unreadable) && !entry.is_directory(unreadable) &&
            (first.empty() || entry.path().string() < first))
            first = entry.path();
    }
    return first;
}

void LShowInFileManager(const std::string& path)
{
    const std::string file = FirstFileIn(path);
    platform::showInFileManager(file.empty() ? path : file);
}
