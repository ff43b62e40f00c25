#include "media/reader/media_file.h"

#include "foundation/files/paths.h"
#include "foundation/system/components.h"
#include "foundation/texts/text_utilities.h"
#include "media/reader/ffmpeg_reader.h"

#include <algorithm>
#include <filesystem>

// Never films, whatever is in them.
static bool IsNonMediaExtension(const std::string& extension)
{
    constexpr const char* kExtensions[] = {".com", ".dll", ".exe", ".pdf", ".spj", ".txt", ".vpj", ".wpp"};
    return std::ranges::any_of(kExtensions, [&](const char* other) { return LCompareNoCase(extension, other) == 0; });
}

std::unique_ptr<FFmpegReader> OpenMediaFile(LTaskProgress& progress, const std::string& path)
{
    std::error_code missing;
    const bool is_file =
        std::filesystem::is_regular_file(path, missing) && std::filesystem::file_size(path, missing) > 0;
    if (!is_file || IsNonMediaExtension(LGetFileExtension(path)) || !EnsureFFmpegComponent(progress))
        return nullptr;
    auto film = std::make_unique<FFmpegReader>();
    if (film->Open(path))
        return film;
    if (!film->GetFailureReason().empty())
        progress.ShowError(film->GetFailureReason());
    return nullptr;
}

void ShowProtectedError(LTaskProgress& progress, const std::string& path)
{
    progress.ShowErrorF("\"%s\" is DRM or copy protected. %s is not authorized to use it.", path, "Orvelle");
}
