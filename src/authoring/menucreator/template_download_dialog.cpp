/*
 * Fetches the list of templates from the server, lets the person check those wanted, and installs
 * them. RunTemplateDownload handles the cases that need no window, namely a cancel, a failure, an
 * unusable list or nothing new, and opens the dialog only when there are offers. The dialog keeps
 * no record of the checks: it reads them from the list's rows whenever it needs them.
 */
#include "authoring/menucreator/template_download_dialog.h"

#include "authoring/menucreator/template_offers.h"
#include "windows/content_view.h"
#include "windows/dialogs/message_box.h"
#include "windows/dialogs/progress_dialog.h"
#include "windows/help.h"

#include <algorithm>

namespace {

enum : int32_t { kIntroduction = 102, kList = 103, kSelectAll = 104, kCheckChanged = 1000 };

void Tell(platform::View* parent, const char* text, const char* caption, LMessageBox::Style style)
{
    LMessageBox box(parent, text, caption);
    box.style = style;
    box.Run();
}

class TemplateDownloadDialog : public LDialog {
public:
    explicit TemplateDownloadDialog(std::vector<TemplateDownloadItem> offers) : m_offers(std::move(offers)) {}

    void CreateControls();

private:
    void OnInitDialog() override
    {
        const LPixelSize size = GetClientSize();
        PlaceDialogButtonsWithExtra(kSelectAll, 0, 0, size.width, size.height);
    }
    void OnUpdate() override;
    void OnCommand(int32_t command, int32_t extra) override;
    void OnHelp() override { ShowHelpPage(ContentView(), "selecttemplatedownload"); }
    bool OnOK() override;

    std::vector<TemplateDownloadItem> FindChecked() const;
    // Comparing the numbers is enough, as FindChecked returns an offer at most once.
    bool AreAllChecked() const { return FindChecked().size() == m_offers.size(); }

    // Row i belongs to offer i, so the rows must stay in this order and none may be added or
    // removed.
    const std::vector<TemplateDownloadItem> m_offers; // one a row
};

void TemplateDownloadDialog::CreateControls()
{
    static constexpr LVColDynamicGlobal kColumns[] = {{.title = "Menu Name", .stretches = true}, {}};
    CreateStaticTextAt(kIntroduction,
        "The following templates are available.  Check the templates to download and install and click the Download "
        "button when finished.",
        {}, 18, 14, 564, 55);
    CreateListViewAt(kList, {}, 18, 81, 564, 238);
    ListSetColumns(kList, kColumns);
    ListEnableCheckBoxes(kList);
    ListSetCheckCommand(kList, kCheckChanged);
    for (const TemplateDownloadItem& offer : m_offers)
        ListAddRow(kList, offer.is_update ? LFormat("%s (new version)", offer.name) : offer.name);
    CreateSeparatorAt(kButtonRowSeparator, 18, 329, 564);
    CreatePushButtonAt(kSelectAll, "Unselect All", 212, 345, 144, 21); // the longer one of its titles
    CreateHelpButtonAt(18, 345);
    CreateOkButtonAt(370, 345, 100, "Download");
    CreateCancelButtonAt(484, 345, 100);
}

// Returns copies, which OnOK may hand to the installation without touching m_offers.
std::vector<TemplateDownloadItem> TemplateDownloadDialog::FindChecked() const
{
    std::vector<TemplateDownloadItem> checked;
    for (size_t i = 0; i < m_offers.size(); i++)
        if (ListGetRowCheck(kList, int32_t(i)))
            checked.push_back(m_offers[i]);
    return checked;
}

void TemplateDownloadDialog::OnUpdate()
{
    // With nothing checked there is nothing to download.
    LSetViewEnabled(GetItem(kCommandOK), !FindChecked().empty());
    // The title says what the next click does. With two of three offers checked it is "Select
    // All", and the click checks the third.
    ButtonSetText(kSelectAll, AreAllChecked() ? "Unselect All" : "Select All");
}

void TemplateDownloadDialog::OnCommand(int32_t command, int32_t extra)
{
    if (command != kSelectAll)
        return LDialog::OnCommand(command, extra);
    // Determined once before the loop, because each row that is set can change the answer.
    const bool is_checked = !AreAllChecked();
    for (size_t i = 0; i < m_offers.size(); i++)
        ListSetRowCheck(kList, int32_t(i), is_checked);
}

bool TemplateDownloadDialog::OnOK()
{
    // The task gets this list itself, not a copy, and the report is made from what the list holds
    // afterwards.
    std::vector<TemplateDownloadItem> items = FindChecked();
    LProgressDialog progress("Installing Templates");
    // If the installation fails or is cancelled, the window stays open, so the person can try
    // again or change the checks.
    if (items.empty() || progress.Run(ContentView(), [&items](LTaskProgress& task) {
            return InstallTemplates(task, items);
        }) != LTaskResult::Done)
        return false;
    std::string report = "Update complete.  ";
    // The list wasn't empty before the task, so this is for a task that ended well but left no
    // item in it.
    report += items.empty() ? "No templates were installed."
                            : "The following templates\r\nwere successfully installed:\r\n\r\n";
    for (const TemplateDownloadItem& item : items)
        report += item.name + "\r\n";
    Tell(ContentView(), report.c_str(), "Update Complete", LMessageBox::Style::Information);
    return true;
}

} // namespace

// True when the dialog was accepted, which tells the chooser to load the templates again. The
// other ways out give false, and the chooser keeps its templates and their changes.
bool RunTemplateDownload(platform::View* parent)
{
    LXmlNode document;
    LProgressDialog progress("Downloading manifest");
    const LTaskResult result =
        progress.Run(parent, [&document](LTaskProgress& task) { return DownloadTemplateList(task, document); });
    // The person knows of a cancel, so no message follows.
    if (result == LTaskResult::Cancelled)
        return false;
    const LXmlNode* const templates = document.FindChild("templates");
    if (result == LTaskResult::Failed) {
        Tell(parent,
            "Could not connect to server. Make sure this computer has an active internet connection or try again at a "
            "later time.",
            "Network Error", LMessageBox::Style::Critical);
        return false;
    }
    // The download succeeded, but the document has no "templates" element to read offers from.
    if (!templates) {
        Tell(parent, "Could not resolve templates to download at this time. Please try again at a later time.", "Error",
            LMessageBox::Style::Critical);
        return false;
    }
    std::vector<TemplateDownloadItem> offers = FindTemplateOffers(*templates);
    // Keeps the dialog from opening with an empty list, where AreAllChecked would be true with no
    // rows at all.
    if (offers.empty()) {
        Tell(parent, "All templates are up to date.", "Update Complete", LMessageBox::Style::Information);
        return false;
    }
    TemplateDownloadDialog dialog(std::move(offers));
    return dialog.DoModal(
        parent, {.title = "Select Templates",
                    .width = 600,
                    .height = 382,
                    .createControls = [&dialog](LWindow&, int32_t, int32_t, bool) { dialog.CreateControls(); }});
}
