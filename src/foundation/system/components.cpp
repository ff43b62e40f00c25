#include "foundation/system/components.h"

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
    if (package.empty())
        progress.ShowErrorF("This needs the component \"%s\", which is not available.", component);
    else
        progress.ShowErrorF(
            "This needs the package \"%s\", which is not installed. Please install it and try again.", package);
    return false;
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
