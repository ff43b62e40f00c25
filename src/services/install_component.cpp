/*
 * Searches for a component, downloads it under a progress window if need be, and then searches
 * again to fill in the path.
 */
#include "services/install_component.h"

#include "foundation/system/component_download.h"
#include "foundation/system/components.h"
#include "windows/dialogs/message_box.h"
#include "windows/dialogs/progress_dialog.h"

bool LInstallComponentWithDialog(const std::string& component, std::string& path, platform::View* parent)
{
    constexpr const char* kTitle = "Install-on-Demand";
    std::string package;
    if (LGetComponentPath(component, path, &package))
        return true;
    if (!LCanDownloadComponent(component)) {
        LMessageBox(parent, LDescribeMissingComponent(component, package), kTitle).Run();
        return false;
    }
    const LTaskResult result = LProgressDialog(kTitle).Run(
        parent, [&component](LTaskProgress& progress) { return LDownloadAndInstallComponent(progress, component); });
    // The second search has the last word: a finished download that leaves no component to be
    // found still gives false, as do failure and cancelling.
    return result == LTaskResult::Done && LGetComponentPath(component, path);
}
