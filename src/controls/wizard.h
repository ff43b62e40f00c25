#pragma once

#include "windows/dialogs/embedded_window.h"

#include <memory>
#include <string>
#include <string_view>
#include <vector>

class LWizard;
class LWizardHeader;

// One page of a wizard. Its controls are made in OnInitDialog, just before it is shown for the first time. OnOK is
// asked when the person moves on or finishes, OnCancel when the wizard is to be cancelled; false keeps the page.
class LWizardPage : public LEmbeddedWindow {
public:
    void OnInitDialog() override {}
    virtual void OnSetActive() {}  // the page is shown now
    virtual void OnKillActive() {} // another one will be

    // The wizard's buttons, until another page is shown. Next and Finish take each other's place.
    void ShowNext(bool show = true);
    void ShowFinish(bool show = true);
    void ShowFinishOnly(); // no other button
    void ShowCancel(bool show = true);
    void EnableNext(bool enable = true);
    void EnableFinish(bool enable = true);
    void EnableBack(bool enable = true);

protected:
    LWizard* Wizard() const { return m_wizard; } // null when it isn't open

private:
    friend class LWizard;
    LWizard* m_wizard = nullptr;
};

// A dialog that leads through its pages with Back, Next, Finish and Cancel.
class LWizard : public LDialog {
public:
    LWizard();
    ~LWizard() override;

    // The page must outlive the dialog. Its size is in quarters of a character's width and eighths of its height. A
    // page that isn't enabled is passed over.
    void AddPage(LWizardPage& page, std::string_view title, std::string_view subtitle, int32_t width, int32_t height,
        bool enabled = true);
    void AddPageFromLayout(LWizardPage& page, const LDialogGenData& description, std::string_view title,
        std::string_view subtitle, bool enabled = true);

    bool DoModal(platform::View* parent, std::string_view title); // true when it was finished

    // Both ask the page first. Before the wizard is on the screen they wait until it is.
    void Next(); // after the last page it finishes
    void Finish();
    void Back();

    void SetFinishText(std::string_view text);
    void SetCancelText(std::string_view text);

protected:
    void OnInitDialog() override;
    void OnWindowReady() override;
    void OnDestroy() override;
    bool OnOK() override;
    bool OnCancel() override;
    void OnCommand(int32_t command, int32_t extra) override;

private:
    friend class LWizardPage;

    struct Page {
        LWizardPage* page;
        std::string title;
        std::string subtitle;
        LPixelSize size;            // as AddPage has it
        LDialogGenData description; // in its place, for AddPageFromLayout
        bool enabled;
    };

    LPixelSize SizeOf(const Page& page) const;
    int FindPage(int from, int step) const; // -1: none
    LWizardPage* CurrentPage() const { return m_current < 0 ? nullptr : m_pages[size_t(m_current)].page; }
    void ShowPage(int index);
    void ShowButton(int32_t id, bool show);
    void PlaceButtons();

    std::vector<Page> m_pages;
    int m_current = -1;
    std::string m_title;
    std::string m_finish_text = "Finish";
    std::string m_cancel_text = "Cancel";
    std::unique_ptr<LWizardHeader> m_header;
    enum class Waiting { No, Next, Finish } m_waiting = Waiting::No;
    bool m_is_on_screen = false;
};
