/*
 * Runs a dialog whose pages are embedded windows under tabs. The sheet works out the current page
 * from the selected tab, and the tab view asks the sheet for it, so neither keeps a copy. Opening
 * the sheet creates the pages, then activates the one shown and fits the window to it.
 */
#include "controls/property_sheet.h"

#include "controls/tab_view.h"
#include "windows/content_view.h"

#include <algorithm>

constexpr int32_t kTabs = 100;

// Tells the pages when they come and go.
class LPropertyTabViewImpl : public LTabView {
public:
    // The sheet finds the tab view again by this tag.
    LPropertyTabViewImpl() : LTabView({}) { setTag(kTabs); }

    void willSelect() override
    {
        if (LPropertyPage* const page = CurrentPage())
            page->OnDeactivate();
    }

    void didSelect() override
    {
        LPropertyPage* const page = CurrentPage();
        if (!page)
            return;
        page->OnActivate();
        // OnActivate can end the sheet or choose another tab; the rest must not run for this page
        // then.
        if (CurrentPage() != page)
            return;
        page->m_activated = true;
        page->OnUpdate();
        if (Sheet())
            Sheet()->FitToPage();
    }

private:
    // Null when a page has ended it.
    LPropertySheet* Sheet() const { return static_cast<LPropertySheet*>(LGetOwnerWindow(this)); }
    LPropertyPage* CurrentPage() const { return Sheet() ? Sheet()->CurrentPage() : nullptr; }
};

void LPropertyPage::EndDialog(int32_t result)
{
    if (auto* const sheet = dynamic_cast<LPropertySheet*>(GetParentWindow()))
        sheet->EndDialog(result);
}

LPropertyPage* LPropertySheet::CurrentPage() const
{
    const auto* const tabs = dynamic_cast<const LTabView*>(GetItem(kTabs));
    const bool has_page = IsAlive() && tabs && tabs->selectedTab() >= 0;
    // Tab and page share an index because OnInitDialog inserts the tabs in the order of m_pages.
    return has_page ? m_pages[tabs->selectedTab()].second : nullptr;
}

void LPropertySheet::OnInitDialog()
{
    const auto tabs = std::make_shared<LPropertyTabViewImpl>();
    ContentView()->addSubview(tabs);
    const double scale = GetScaleFactor();
    for (const auto& [title, page] : m_pages) {
        // The page belongs to the caller and may still carry the mark of an earlier opening.
        page->m_activated = false;
        const LPixelSize size = page->WantedSize();
        page->Create(*this, int32_t(size.width * scale), int32_t(size.height * scale));
        tabs->insertTab(tabs->tabCount(), title, page->ContentView()->shared<platform::View>());
    }
    CreatePushButton(kCommandOK, "OK");
    ButtonSetDefault(kCommandOK);
    CreatePushButton(kCommandCancel, "Cancel");
    ButtonSetCancel(kCommandCancel);
    // Called directly so that the first page gets its OnActivate and the sheet its size.
    tabs->didSelect();
}

void LPropertySheet::OnDestroy()
{
    for (const auto& [title, page] : m_pages)
        page->Destroy();
}

void LPropertySheet::FitToPage()
{
    const LPropertyPage* const page = CurrentPage();
    if (!page)
        return;
    const double scale = GetScaleFactor();
    int32_t labels = 0;
    // Room for all titles, so that a narrow page does not make the sheet narrower than its tabs.
    for (const auto& [title, other] : m_pages)
        labels += MeasureText(title) + int32_t(24 * scale);

    const int32_t margin = LCharactersWide(*this, 2);
    const int32_t gap = LCharactersHigh(*this, 0.94f);
    const int32_t border = int32_t(14 * scale); // what the tabs draw round the page
    const int32_t inner_width = std::max(labels, int32_t(page->WantedSize().width * scale));
    const int32_t tabs_height = int32_t(page->WantedSize().height * scale) + 4 * gap;
    // The border lies outside the page: at scale 1 the tab view starts 7 pixels left of the margin
    // and is 14 wider than the page area.
    SetViewFrame(GetItem(kTabs), margin - border / 2, gap / 2, inner_width + border, tabs_height);

    const int32_t width = inner_width + 2 * margin;
    const int32_t height = tabs_height + LCharactersHigh(*this, 1.23f) + 2 * gap;
    PlaceDialogButtons(0, 0, width, height);
    SetWindowSize(width, height);
}
