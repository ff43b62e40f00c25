/*
 * Offers related programs that are not installed yet and installs the chosen ones.
 * FindMissingPrograms picks the rows, OptionalProgramRows shows them in a wizard page or a dialog,
 * and its Mask() turns the checks into bits, one for each place in RelatedPrograms().
 * RelatedInstallPage works through that mask, in the same wizard, in one opened by the dialog, or
 * in a new process that gets it as a hexadecimal argument. The setting "RelatedRuns" keeps the
 * answer: "-1" after a choice or a refusal for good, "0" after a skip or a delay.
 */
#include "services/optional_programs.h"

#include "controls/wizard_progress_page.h"
#include "foundation/settings/settings.h"
#include "foundation/system/component_download.h"
#include "foundation/texts/format.h"
#include "painting/gui_font.h"
#include "platform/base/child_process.h"
#include "platform/base/folders.h"
#include "platform/ui/application.h"
#include "platform/ui/event.h"
#include "platform/ui/keyboard.h"
#include "services/companion_program.h"
#include "services/consent.h"
#include "windows/content_view.h"
#include "windows/dialogs/message_box.h"

#include <charconv>
#include <optional>

namespace {

constexpr size_t kMostRows = 4;
constexpr const char* kTitle = "Optional Programs and Extras";
// The introduction is 76 high and "Select all" reaches from 80 to 100, so rows from 112 on stay
// clear of both.
constexpr double kFirstRow = 112, kRowHeight = 50; // points

enum : int32_t {
    kIntroduction = 101,
    kSelectAll = 103,
    kAskLater = 123,
    kDontAsk = 124,
    // A row adds its index: 310 to 313 for the check boxes, 340 to 343 for the descriptions. The
    // two ranges would meet with more than 30 rows.
    kFirstCheck = 310,
    kFirstDescription = 340,
};

class RelatedInstallPage : public LWizardProgressPage {
public:
    explicit RelatedInstallPage(const unsigned& mask) : m_mask(mask) {}

    void AddTo(LWizard& wizard)
    {
        wizard.AddPage(*this, "Installing Related Programs",
            "Please wait while setup installs the selected related programs on your computer.", 304, 72);
    }

private:
    LTaskResult RunTask(LTaskProgress& progress) override
    {
        constexpr uint32_t kTimeToRead = 1500;
        std::string failures;
        for (size_t i = 0; i < RelatedPrograms().size(); i++) {
            // Bit i stands for program i: a mask of 5 installs programs 0 and 2.
            if (!(m_mask >> i & 1))
                continue;
            const LTaskResult result = Install(progress, RelatedPrograms()[i], failures);
            // Cancelling ends the whole run, while a failure is only collected and the next
            // program gets its turn. The task is therefore Done even when some have failed.
            if (result == LTaskResult::Cancelled)
                return result;
        }
        if (failures.empty())
            progress.Wait(kTimeToRead);
        else
            progress.ShowError(failures);
        return LTaskResult::Done;
    }

    LTaskResult Install(LTaskProgress& progress, const RelatedProgram& program, std::string& failures)
    {
        progress.SetText(program.title, 0);
        std::string reason;
        LTaskResult result = DownloadCompanionProgram(progress, program, reason);
        if (result == LTaskResult::Failed && LCanDownloadComponent(program.package) && TriesAgain(program, reason)) {
            // What goes into the failures depends on this text and not on the result, so the first
            // reason must not outlive a second try that succeeds.
            reason.clear();
            result = DownloadCompanionProgram(progress, program, reason);
        }
        if (!reason.empty())
            failures += (failures.empty() ? "" : "\n\n") + reason;
        return result;
    }

    // The first answer counts for all: without a connection every one of them fails.
    bool TriesAgain(const RelatedProgram& program, const std::string& reason)
    {
        // Empty means not asked yet, which is different from "Skip". After "Try Again" each later
        // failure gets its one more try without a question.
        if (!m_tries_again)
            m_tries_again = LAskTwoButtons(ContentView(),
                LFormat(
                    "Automatic download of the install-on-demand component \"%s\" failed.\n%s", program.title, reason),
                "Component Download Failure", "Try Again", "Skip");
        return *m_tries_again;
    }

    // A reference, because ShowOptionalProgramsWizard builds this page before anything is chosen.
    // It is read when the task runs, and what it refers to has to outlive the page.
    const unsigned& m_mask; // known once the page before is done
    std::optional<bool> m_tries_again;
};

} // namespace

std::vector<const RelatedProgram*> FindMissingPrograms()
{
    std::vector<const RelatedProgram*> missing;
    // The limit counts missing programs, not all: installed ones are passed over and the first
    // four others are taken. The pointers lead into RelatedPrograms() itself, which Mask() relies
    // on.
    for (const RelatedProgram& program : RelatedPrograms())
        if (missing.size() < kMostRows && !IsRelatedProgramInstalled(program))
            missing.push_back(&program);
    return missing;
}

void ShowOptionalProgramsWizard(platform::View* parent)
{
    if (FindMissingPrograms().empty()) {
        LMessageBox(parent, "All related tools are installed already.", kTitle).Run();
        return;
    }
    OptionalProgramsPage choice(false);
    RelatedInstallPage installation(choice.Mask());
    LWizard wizard;
    choice.AddTo(wizard);
    installation.AddTo(wizard);
    wizard.DoModal(parent, kTitle);
}

void RunRelatedInstallWizard(unsigned mask, platform::View* parent)
{
    if (mask == 0)
        return;
    RelatedInstallPage page(mask);
    LWizard wizard;
    page.AddTo(wizard);
    wizard.DoModal(parent, kTitle);
}

bool StartRelatedInstallProcess(unsigned mask)
{
    platform::ChildProcess process;
    // Written without "0x", as the reader on the other side expects: programs 1 and 3 make 10,
    // sent as "a". True only says that the process has started.
    return process.start({platform::executablePath(), "-installrelated", LFormat("%x", mask)});
}

void HandleInstallRelatedSwitch(std::string_view hexadecimal)
{
    unsigned mask = 0;
    // Text without a hexadecimal number leaves the mask at 0, and then no wizard opens.
    std::from_chars(hexadecimal.data(), hexadecimal.data() + hexadecimal.size(), mask, 16);
    RunRelatedInstallWizard(mask);
}

void OptionalProgramRows::Create(double x, double y, double width)
{
    m_programs = FindMissingPrograms();
    m_window.CreateStaticTextAt(kIntroduction,
        "These options are not required for Orvelle to function. They are optional extras that may complement Orvelle "
        "and provide additional functionality.\n\nSelect the tools you would like to use:",
        {}, x, y, width, 76);
    m_window.CreateCheckBoxAt(kSelectAll, "Select all", x, y + 80, width, 20);
    // With a single row it would only repeat that row's check box.
    m_window.ShowItem(kSelectAll, m_programs.size() > 1);
    const LGuiFont bold = m_window.CreateScaledFont({.bold = true}, 1.1);
    for (size_t i = 0; i < m_programs.size(); i++) {
        const int32_t check = kFirstCheck + int32_t(i);
        const double top = y + kFirstRow + kRowHeight * double(i);
        m_window.CreateCheckBoxAt(check, m_programs[i]->title, x, top, width, 22);
        m_window.SetItemFont(m_window.GetItem(check), bold);
        m_window.CreateStaticTextAt(
            kFirstDescription + int32_t(i), m_programs[i]->description, {}, x + 24, top + 22, width - 24, 20);
    }
}

bool OptionalProgramRows::OnCommand(int32_t command)
{
    if (command != kSelectAll)
        return false;
    for (size_t i = 0; i < m_programs.size(); i++)
        m_window.SetItemCheck(kFirstCheck + int32_t(i), m_window.GetItemCheck(kSelectAll));
    return true;
}

void OptionalProgramRows::Update()
{
    // "Select all" follows the rows: taking the check from one of them clears it, and checking the
    // last one sets it.
    bool all = true;
    for (size_t i = 0; i < m_programs.size(); i++)
        all &= m_window.GetItemCheck(kFirstCheck + int32_t(i));
    m_window.SetItemCheck(kSelectAll, all);
}

double OptionalProgramRows::Height() const
{
    return kFirstRow + kRowHeight * double(m_programs.size());
}

void OptionalProgramRows::Clear()
{
    for (size_t i = 0; i < m_programs.size(); i++)
        m_window.SetItemCheck(kFirstCheck + int32_t(i), false);
}

unsigned OptionalProgramRows::Mask() const
{
    unsigned mask = 0;
    for (size_t i = 0; i < m_programs.size(); i++)
        if (m_window.GetItemCheck(kFirstCheck + int32_t(i)))
            mask |= 1u << (m_programs[i] - RelatedPrograms().data());
    return mask;
}

void OptionalProgramsPage::AddTo(LWizard& wizard)
{
    wizard.AddPage(*this, kTitle, "Optional useful programs and utilities", 325, 176);
}

void OptionalProgramsPage::OnInitDialog()
{
    constexpr double kLeft = 44, kRight = 14;
    // The client size is divided by the scale because the rows are laid out in points.
    m_rows.Create(kLeft, 0, GetClientSize().width / GetScaleFactor() - kLeft - kRight);
}

void OptionalProgramsPage::OnSetActive()
{
    // Set back each time the page is shown, so an earlier skip doesn't count for a choice made
    // after coming back.
    m_is_skipped = false;
    if (!m_is_first_run)
        return;
    Wizard()->SetCancelText(m_rows.Count() == 1 ? "Skip" : "Skip All");
    EnableBack(false);
}

void OptionalProgramsPage::OnUpdate()
{
    m_rows.Update();
    EnableNext(m_rows.Mask() != 0);
    EnableFinish(m_rows.Mask() != 0);
}

void OptionalProgramsPage::OnCommand(int32_t command, int32_t extra)
{
    if (!m_rows.OnCommand(command))
        LWizardPage::OnCommand(command, extra);
}

bool OptionalProgramsPage::OnOK()
{
    // Kept here because the mask is needed after the page is done, by the installing page or by
    // RunWizard.
    m_mask = m_rows.Mask();
    LSettings::SetString("Settings", "RelatedRuns", m_is_skipped ? "0" : "-1");
    return true;
}

// "Skip" never cancels an installation, and Escape doesn't skip: the page has come unasked, and it would be missed.
bool OptionalProgramsPage::OnCancel()
{
    if (!m_is_first_run)
        return true;
    const platform::Event* const event = platform::Application::shared().currentEvent();
    if (event && event->isKey() && event->keyCode == platform::kKeyEscape)
        return false;
    // The rows and the flag have to be set before Next(), as OnOK reads both: it then stores an
    // empty mask and "0".
    m_rows.Clear();
    m_is_skipped = true;
    Wizard()->Next();
    return false;
}

void OptionalProgramsDialog::OnInitDialog()
{
    constexpr double kWidth = 690, kMargin = 20, kButton = 104, kButtonHeight = 21;
    SetTitle(LGetSVarSwitch("Zt5f") ? "Optional Extras for Orvelle"
                                    : "Optional Programs and Extras for Orvelle Disc Burning");
    m_rows.Create(kMargin, kMargin, kWidth - 2 * kMargin);
    const double line = kMargin + m_rows.Height();
    const double buttons = line + 16;
    CreateSeparatorAt(kButtonRowSeparator, kMargin, line, kWidth - 2 * kMargin);
    CreatePushButtonAt(kAskLater, "Ask Me Later", kMargin, buttons, 112, kButtonHeight);
    // Placed from the right edge, 12 points before the OK button: 690 - 20 - 104 - 12 - 130 = 424.
    CreatePushButtonAt(kDontAsk, "Don't Ask Again", kWidth - kMargin - kButton - 12 - 130, buttons, 130, kButtonHeight);
    CreateOkButtonAt(kWidth - kMargin - kButton, buttons, kButton);
    const double scale = GetScaleFactor();
    // The height follows the rows: one row puts the separator at 182 and the buttons at 198, which
    // makes 239 points before scaling.
    SetWindowSize(int32_t(kWidth * scale), int32_t((buttons + kButtonHeight + kMargin) * scale));
}

void OptionalProgramsDialog::OnUpdate()
{
    m_rows.Update();
    const bool has_chosen = m_rows.Mask() != 0;
    // Either the installation or a refusal can be pressed, never both, so a choice can't be thrown
    // away by "Ask Me Later".
    LSetViewEnabled(GetItem(kCommandOK), has_chosen);
    LSetViewEnabled(GetItem(kAskLater), !has_chosen);
    LSetViewEnabled(GetItem(kDontAsk), !has_chosen);
}

void OptionalProgramsDialog::OnCommand(int32_t command, int32_t extra)
{
    // Has to come before the cancel command: OnCancel asks LMayAsk() to tell "Don't Ask Again"
    // from "Ask Me Later".
    if (command == kDontAsk)
        LStopAsking();
    if (command == kDontAsk || command == kAskLater)
        SendCommand(kCommandCancel);
    else if (!m_rows.OnCommand(command))
        LDialog::OnCommand(command, extra);
}

bool OptionalProgramsDialog::OnOK()
{
    // Stored before the wizard runs, so the answer counts even if the installation is cancelled or
    // fails.
    LSettings::SetString("Settings", "RelatedRuns", "-1");
    RunRelatedInstallWizard(m_rows.Mask(), ContentView());
    return true;
}

bool OptionalProgramsDialog::OnCancel()
{
    LSettings::SetString("Settings", "RelatedRuns", LMayAsk() ? "0" : "-1");
    return true;
}
