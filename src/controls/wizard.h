#pragma once

#include "foundation/threads/task_progress.h"
#include "windows/dialogs/embedded_window.h"
#include "windows/dialogs/modal_session.h"

#include <string>
#include <string_view>
#include <vector>

class LWizard;

// One page of a wizard: its controls are made in OnInitDialog, at the first show. OnOK is asked when the person moves
// on or finishes; OnCancel when the wizard is to be cancelled. False keeps the page.
class LWizardPage : public LEmbeddedWindow {
public:
    void OnInitDialog() override {}
    virtual void OnSetActive() {}  // the page is shown now
    virtual void OnKillActive() {} // another one will be

    // The wizard's buttons, while this page is shown.
    void ShowNext(bool show);
    void EnableNext(bool enable);
    void EnableBack(bool enable);
    void ShowFinish(bool show);
    void ShowFinishOnly(); // no other button
    void ShowCancel(bool show);

    // What the page's own controls can ask for; also before the page is shown: it is left as soon as it is.
    void Next();
    void Finish();

protected:
    LWizard* Wizard() const { return m_wizard; }

private:
    friend class LWizard;
    LWizard* m_wizard = nullptr;
};

// A dialog that leads through its pages with Back, Next, Finish and Cancel.
class LWizard : public LDialog {
public:
    // The page outlives the wizard's run. Its size is in dialog units of half a point. A page that isn't enabled is
    // passed over.
    void AddPage(LWizardPage& page, std::string_view title, std::string_view subtitle, int32_t width, int32_t height,
        bool enabled = true);
    void AddPageFromLayout(LWizardPage& page, const LDialogGenData& description, std::string_view title,
        std::string_view subtitle, bool enabled = true);
    void EnablePage(const LWizardPage& page, bool enable);

    bool DoModal(platform::View* parent, std::string_view title); // true when it was finished

    void Next(); // after the last page it finishes
    void Back();
    void Finish();

    // Until another page is shown.
    void SetFinishText(std::string_view text);
    void SetCancelText(std::string_view text);

private:
    struct Page {
        LWizardPage* page;
        LDialogGenData description;
        std::string title;
        std::string subtitle;
        bool enabled;
    };

    std::vector<Page> m_pages;
    int32_t m_current = -1;
};

// A page that runs a task as soon as it is shown, and shows how far it is: three lines of text and a bar. Meanwhile
// only Cancel works.
class LWizardProgressPage : public LWizardPage, public LModalSession {
public:
    LWizardProgressPage();

    virtual LTaskResult Run(LTaskProgress& progress) = 0;
    virtual void OnTaskDone(LTaskResult /* result */) { Next(); }

    void ShowError(std::string_view text) override;
    void SetText(std::string_view text, int line) override;
    void SetProgress(double fraction) override;
    void SetIndeterminate() override;
    void SetDeterminate() override;
};
