#pragma once

#include "windows/dialogs/embedded_window.h"

#include <string>
#include <utility>
#include <vector>

class LPropertySheet;

// What lies under one tab of a property sheet. OnActivate and OnDeactivate tell when it is shown and hidden; closing it
// ends the sheet.
class LPropertyPage : public LEmbeddedWindow {
public:
    LPropertyPage(int32_t width, int32_t height) : m_wanted_size{width, height} {} // points

    LPixelSize WantedSize() const { return m_wanted_size; }
    bool WasActivated() const { return m_activated; } // false still in its first OnActivate

    void OnInitDialog() override {}
    void EndDialog(int32_t result) override;
    void Close() override { EndDialog(kCommandCancel); }

private:
    friend LPropertySheet;
    friend class LPropertyTabViewImpl;

    LPixelSize m_wanted_size;
    bool m_activated = false;
};

// A dialog with tabs that takes the size of the page shown.
class LPropertySheet : public LDialog {
public:
    // Before the sheet is opened, which makes the page's window. The page lives as long as the sheet is open.
    void AddPage(std::string title, LPropertyPage& page) { m_pages.emplace_back(std::move(title), &page); }

    LPropertyPage* CurrentPage() const; // null while the sheet is closed

protected:
    void OnInitDialog() override;
    void OnDestroy() override; // ends the pages

private:
    friend class LPropertyTabViewImpl;
    void FitToPage();

    std::vector<std::pair<std::string, LPropertyPage*>> m_pages;
};
