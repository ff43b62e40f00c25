/*
 * Shows the templates of the MenuEditor as a grid of pictures with a description below, and offers
 * to download more. A selection arrives as kSelected in OnCommand, which chooses the template in
 * the editor first and then calls m_on_choice, so the host finds the new one there. Open creates
 * and fills the window, and Place then fits it into the host.
 */
#include "authoring/menucreator/template_chooser.h"

#include "authoring/menucreator/template_download_dialog.h"
#include "foundation/network/service_hosts.h"
#include "painting/gui_image.h"
#include "windows/content_view.h"
#include "windows/dialogs/dialog.h"

#include <algorithm>

namespace {

constexpr int32_t kWidth = 297;
constexpr int32_t kHeight = 599;
constexpr int32_t kPictureSize = 64;

enum : int32_t { kGrid = 10002, kDescription = 10005, kSeparator = 10006, kDownload = 10009, kSelected = 5000 };

} // namespace

void TemplateChooser::Open(LWindow& host)
{
    CreateFromGenData(host,
        {.title = {}, .width = kWidth, .height = kHeight, .createControls = [this](LWindow&, int32_t, int32_t, bool) {
             CreateControls();
         }});
}

void TemplateChooser::CreateControls()
{
    const bool can_download = !LServiceHosts().templateServer.empty();
    // Without a server for templates there is no download button, and the grid takes its room. The
    // description then starts at 518 instead of 458 and ends at 598, just within kHeight.
    const int32_t grid_height = can_download ? 420 : 480;
    CreateGridViewAt(kGrid, 18, 26, 265, grid_height);
    SetItemToolTip(kGrid, "How the menu looks", {});
    CreateStaticTextAt(kDescription, {}, {}, 18, 26 + grid_height + 12, 265, 80);
    if (can_download) {
        CreateSeparatorAt(kSeparator, 18, 551, 265);
        CreatePushButtonAt(kDownload, "Check for New Templates...", 18, 567, 264, 21);
    }
}

void TemplateChooser::OnInitDialog()
{
    const double scale = GetScaleFactor();
    GridAttach(kGrid);
    // Set before RefreshGrid, so that its first selection can already be reported.
    GridSetSelectionCommand(kGrid, kSelected);
    GridSetCellSize(kGrid, int32_t(88 * scale), 2 * LCharactersHigh(*this, 1.23f) + int32_t(68 * scale));
    PlaceDownloadButton(int32_t(264 * scale));
    RefreshGrid();
}

void TemplateChooser::Place(const LRectangle& place)
{
    SetRect(place.left, place.top, place.Width(), place.Height());
    const double scale = GetScaleFactor();
    // Tells by how much the place falls short of the design, in unscaled units: a width of 260 at
    // scale 1 lacks 37. A larger place gives 0.
    LGiveWay(*ContentView(), {100, 100}, // within the grid
        {std::max(0.0, kWidth - place.Width() / scale), std::max(0.0, kHeight - place.Height() / scale)});
}

void TemplateChooser::PlaceDownloadButton(int32_t maximum_width)
{
    const LRectangle rect = GetItemRect(kDownload);
    const int32_t text_width = GetItemTextWidth(kDownload);
    const int32_t wanted = text_width + 4 * LCharactersWide(*this, 1.25f);
    // If the title with its margin is too wide, the margin is given up: 240 + 40 is more than 264,
    // so the button becomes 240 wide.
    const int32_t width = wanted > maximum_width ? text_width : wanted;
    SetItemRect(kDownload, rect.left + (rect.Width() - width) / 2, rect.top, width, rect.Height());
}

void TemplateChooser::FocusTemplates()
{
    SetFocusView(GetControlView(kGrid));
}

void TemplateChooser::RefreshGrid()
{
    // Kept as a name, because after LoadTemplates the templates are new objects. It has to be read
    // before the grid is emptied.
    const std::string chosen = GridGetSelectedText(kGrid);
    GridDeleteAll(kGrid);
    const int32_t size = int32_t(kPictureSize * GetScaleFactor());
    for (const auto& menu_template : m_editor.GetTemplates()) {
        // Stands in for a template without an icon.
        LGuiImage picture = LGuiIcon(395);
        if (menu_template->icon)
            picture.SetFromImageBuffer(*menu_template->icon);
        // Each cell carries a bare pointer to its template, good until the next LoadTemplates.
        GridAddImageItem(kGrid, menu_template->name, picture, menu_template.get(), size, size, -1);
    }
    // At first nothing is selected, so the template that was saved last is tried; if the name
    // isn't found, the first cell is taken.
    GridSelectText(kGrid, chosen.empty() ? MenuEditor::kCurrentName : chosen);
    if (GridGetSelection(kGrid) < 0)
        GridSelect(kGrid, 0);
    GridEnsureVisible(kGrid, GridGetSelection(kGrid));
}

void TemplateChooser::OnCommand(int32_t command, int32_t extra)
{
    if (command == kDownload) {
        if (RunTemplateDownload(ContentView())) {
            // This drops unsaved changes and leaves the cells with pointers to destroyed
            // templates, so the grid must be filled again at once.
            m_editor.LoadTemplates();
            RefreshGrid();
        }
        return;
    }
    if (command != kSelected)
        return LEmbeddedWindow::OnCommand(command, extra);
    m_editor.Choose(static_cast<DiscMenuTemplate*>(GridGetItemData(kGrid, GridGetSelection(kGrid))));
    SetItemText(kDescription, m_editor.GetChosen() ? m_editor.GetChosen()->description : "");
    m_on_choice();
}
