/*
 * Runs a modal dialog whose placement is kept in a section of the settings. DoModal turns dialog
 * units into pixels, restores the placement and runs the window; Destroy saves it under the same
 * section.
 */
#include "windows/dialogs/resizable_dialog.h"

#include "foundation/settings/settings.h"
#include "windows/content_view.h"
#include "windows/screens.h"

bool LResizableDialog::DoModal(platform::View* parent, const std::string& section, LPixelSize size, LPixelSize minimum)
{
    // A dialog that is already open is only brought up again, and the second caller gets false.
    if (IsAlive()) {
        Show(true);
        return false;
    }
    CreateResizableWindow(1, 1, parent);
    const auto pixels = [this](LPixelSize units) {
        return LPixelSize{LCharactersWide(*this, float(units.width)), LCharactersHigh(*this, float(units.height))};
    };
    LKeyHandler::Attach(this);
    m_section = section;
    LResizable::window = this;
    minimumSize = pixels(minimum);
    SetResizableHandler(this);
    SetMinClientSize(minimumSize.width, minimumSize.height);
    RestorePlacement(section, pixels(size), minimumSize, false);
    // Without a stored "X" there is no earlier position, so the window is centred.
    const bool was_placed = !LSettings::GetString(section, "X").empty();
    // The layout stays for the next time.
    return LWindow::RunModal(LGetOwnerWindow(parent), was_placed ? ShowAt::Unchanged : ShowAt::CentredOnParent);
}

void LResizableDialog::Destroy()
{
    // The state must be read while the window still exists.
    if (IsInitialised())
        SaveWindowState(m_section);
    LDialog::Destroy();
}

bool LResizableDialog::OnResize(int32_t width, int32_t height)
{
    LayoutControls(0, 0, width, LLayoutStatusBarView(ContentView(), width, height));
    return true;
}
