/*
 * Checks a path, makes sure that FFmpeg is there and hands out a reader that has opened the file.
 * Each failure gives null, with or without a message.
 */
#include "media/reader/media_file.h"

#include "foundation/files/file_kind.h"
#include "foundation/system/components.h"
#include "media/reader/encrypted_packets.h"
#include "media/reader/ffmpeg_reader.h"

#include <filesystem>

std::unique_ptr<FFmpegReader> OpenMediaFile(LTaskProgress& progress, const std::string& path)
{
    std::error_code missing;
    // With an error_code a missing file makes this false instead of throwing.
    const bool is_file =
        std::filesystem::is_regular_file(path, missing) && std::filesystem::file_size(path, missing) > 0;
    const LFileKind kind = LGetFileKind(path);
    if (!is_file || kind == LFileKind::NoMedia || kind == LFileKind::NoFilm || !EnsureFFmpegComponent(progress))
        return nullptr;
    auto film = std::make_unique<FFmpegReader>();
    if (film->Open(path))
        return film;
    // At most one message appears: the reader's own reason goes first, and the file is examined
    // for encryption only when nothing else explains the failure.
    if (!film->GetFailureReason().empty())
        progress.ShowError(film->GetFailureReason());
    else if (const std::string reason = LExplainMissingComponent("ffmpeg"); !reason.empty())
        progress.ShowError(reason);
    else if (IsBluRayFileEncrypted(path))
        ShowProtectedError(progress, path);
    return nullptr;
}

void ShowProtectedError(LTaskProgress& progress, const std::string& path)
{
    progress.ShowErrorF("\"%s\" is DRM or copy protected. %s is not authorized to use it.", path, "Orvelle");
}
