#include "foundation/system/components.h"

#include "foundation/system/component_download.h"
#include "platform/base/components.h"

bool LGetComponentPath(std::string_view component, std::string& path, std::string* package)
{
    const platform::Component found = platform::findComponent(component);
    path = found.path;
    if (package)
        *package = found.package;
    return !path.empty();
}

bool LEnsureComponent(LTaskProgress& progress, std::string_view component, std::string& path)
{
    std::string package;
    if (LGetComponentPath(component, path, &package))
        return true;
    const std::string name(component);
    if (LCanDownloadComponent(name))
        return LDownloadAndInstallComponent(progress, name) == LTaskResult::Done && LGetComponentPath(name, path);
    progress.ShowError(LDescribeMissingComponent(component, package));
    return false;
}

std::string LDescribeMissingComponent(std::string_view component, std::string_view package)
{
    if (package.empty())
        return LFormat("This needs the component \"%s\", which is not available.", component);
    return LFormat("This needs the package \"%s\", which is not installed. Please install it and try again.", package);
}

std::string LExplainMissingComponent(std::string_view component)
{
    std::string path, package;
    if (!LGetComponentPath(component, path, &package))
        return LDescribeMissingComponent(component, package);
    const std::string reason = platform::whyNotOpened(component);
    return reason.empty() ? ""
                          : LFormat("This needs the package \"%s\", which is damaged (%s). Please install it again.",
                                package, reason);
}

bool EnsureFFmpegComponent(LTaskProgress& progress)
{
    std::string path;
    return LEnsureComponent(progress, "ffmpeg", path);
}

bool IsFFmpegComponentPresent()
{
    std::string path;
    return LGetComponentPath("ffmpeg", path);
}
