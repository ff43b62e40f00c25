/*
 * Runs the main window from the start of the program to its end. Start first settles whether this
 * process goes on at all, then creates the window and queues its own command line. Those of later
 * starts join the same queue, m_waiting_command_lines, which HandleWaitingCommandLines works off
 * once no task or question keeps the menus disabled. Leaving goes through RequestQuit, which may
 * be refused, to Close, which carries it out. m_asks_at_close tells Close whether to hand on
 * waiting files and show prompts. m_instance is opened before the window exists and closed before
 * files are handed on.
 */
#include "app/main_window.h"

#include "app/help_menu.h"
#include "app/prompts.h"
#include "app/survey.h"
#include "foundation/application_events.h"
#include "foundation/files/paths.h"
#include "foundation/files/standard_folders.h"
#include "foundation/files/work_folder.h"
#include "foundation/programs/run_program.h"
#include "foundation/settings/settings.h"
#include "foundation/system/program_start.h"
#include "foundation/system/standard_error.h"
#include "platform/base/files.h"
#include "platform/ui/application.h"
#include "platform/ui/window.h"
#include "services/crash_reports.h"
#include "services/sharing.h"
#include "services/usage.h"
#include "services/version_check.h"
#include "services/web_pages.h"
#include "windows/dialogs/message_box.h"
#include "windows/dialogs/modal_session.h"
#include "windows/help.h"
#include "windows/modal_menus.h"
#include "windows/screens.h"

#include <ctime>
#include <thread>
#include <utility>

using platform::Application;

namespace {

constexpr const char* kProductName = "Orvelle Disc Burning";
// RestorePlacement and SaveWindowState must use the same section, or the window forgets its place.
constexpr const char* kPlacementSection = "MainWindow";
// While something blocks the queue, HandleWaitingCommandLines looks again after this time, about
// five times a second.
constexpr uint32_t kTryAgainAfter = 200; // milliseconds

// kOptions and kClose are also written as bare letters in main_tables.cpp, so a change here must
// be made there too. kRunCommandLine and kCloseLater are in no menu; the window posts them to
// itself.
enum : int32_t {
    kRunCommandLine = 3332,
    kAbout = 'abou',
    kOptions = 'pref',
    kQuit = 'quit',
    kClose = 'clos',
    kHide = 'hide',
    kShowAll = 'shal',
    kMaximize = 'maxi',
    kMinimize = 'mini',
    kMinimizeAll = 'mina',
    kBringToFront = 'bfrt',
    kCloseLater = 'QtNc',
};

constexpr LMenuRow kApplicationMenu[] = {{-1, "&Orvelle"}, {kAbout, "About Orvelle"}, {0}, {kOptions, "Settings..."},
    {0}, {kHide, "Hide Orvelle"}, {kShowAll, "Show All"}, {0}, {kQuit, "Quit Orvelle"}, {-1}};

constexpr LMenuRow kWindowMenu[] = {{-1, "&Window"}, {kMaximize, "Maximize"}, {kMinimize, "Minimize"},
    {kMinimizeAll, "Minimize All"}, {0}, {kBringToFront, "Bring All to Front"}, {-1}};

// Goes with the application, Window and Help menus. OnKeyDown doesn't search this table, just the
// one kept in m_accelerators.
const LAccelerator kWindowKeys[] = {
    {{platform::kCtrl | ','}, kOptions},
    {{platform::kCtrl | 'H'}, kHide},
    {{platform::kCtrl | 'Q'}, kQuit},
    {{platform::kCtrl | 'M'}, kMinimize},
    {{platform::kCtrl | platform::kAlt | 'M'}, kMinimizeAll},
    {{platform::kCtrl | platform::kShift | '/'}, kCommandHelpPage},
};

} // namespace

LMainWindow::LMainWindow() : m_start_time(time(nullptr))
{
    // The same file is written again by RecordRun when the window closes.
    m_command_usage.Load(LCommandUsageTable::GetFilePath());
}

LMainWindow::~LMainWindow()
{
    // Needed for starts that end before Close is reached. After a normal Close this is a repeated
    // call, which LInstance has to bear.
    m_instance.Close();
}

bool LMainWindow::Start(int& exit_status)
{
    const std::vector<std::string>& arguments = LGetProgramArguments();
    std::string refusal;
    const auto on_command_line = [this](std::vector<std::string> line, LInstance::Sender sender) {
        HandleCommandLine(std::move(line), std::move(sender));
    };
    // Comes before anything is shown, so a process that hands its arguments to a running instance
    // ends without a window of its own.
    switch (m_instance.Open(arguments, on_command_line, refusal)) {
    case LInstance::Start::First:
        break;
    case LInstance::Start::HandedOver:
        exit_status = 0;
        return false;
    case LInstance::Start::Refused:
        LPrintError("orvelle: " + refusal);
        LMessageBox(nullptr, refusal, kProductName).Run(); // a file manager has no terminal
        exit_status = 1;
        return false;
    case LInstance::Start::Failed:
        LPrintError("orvelle: " + refusal);
        exit_status = 1;
        return false;
    }
    // The survey has to come first in this condition: command lines may arrive while it is open,
    // and then the program goes on to the main window for them. When it ends here, exit_status
    // keeps the caller's value.
    if (HandleSurveyLaunch() && m_waiting_command_lines.empty()) // nobody has called the program meanwhile
        return false;
    LSetOnlineHelp(FormatOnlineHelpUrl);
    CheckVersionAtStartup();
    CreateMainWindow();
    CheckPreviousRunEnded(ContentView());
    // The folder is read on this thread and copied into the closure, because the detached thread
    // may outlive this function.
    const auto clean_up = [image_folder = LSettings::GetString("Settings", "SaveAsDir")] {
        LDeleteAbandonedWork();
        platform::deleteUnfinished(image_folder);
    };
    std::thread(clean_up).detach(); // the films and images of a crash may fill the disk
    ShowThanksPageAfterLogin(ContentView());
    m_notifications.Start(*this, m_info_bar);
    m_referral.StartOnce();
    // Queued behind whatever arrived during the start. Nobody waits for an answer to it, but
    // HandleWaitingCommandLines calls tell without checking, so it gets one that does nothing.
    m_waiting_command_lines.push_back({arguments, {.tell = [](const std::string&) {}}});
    PostCommand(kRunCommandLine);
    return true;
}

void LMainWindow::CreateMainWindow()
{
    const LRectangle screen = LGetScreenRect(1);
    CreateResizableWindow(screen.Width(), screen.Height(), nullptr);
    GetNativeWindow()->setStyle(GetNativeWindow()->style() | platform::kMiniaturizable);
    LSetMainMenu(*this);
    m_status_bar.Create(*this);
    m_info_bar.Create(*this);

    // Sizes are counted in characters and so follow the font: at least 133 wide and 30 high, with
    // 43 lines handed to RestorePlacement beside that minimum.
    const LPixelSize minimum{LCharactersWide(*this, 133), LCharactersHigh(*this, 30)};
    LResizable::window = this;
    minimumSize = minimum;
    SetResizableHandler(this);
    SetMinClientSize(minimum.width, minimum.height);
    RestorePlacement(kPlacementSection, {minimum.width, LCharactersHigh(*this, 43)}, minimum, false);

    LKeyHandler::Attach(this);
    // This handler, like the resize and key handlers above, refers to this window; Close takes all
    // three back before Destroy.
    Application::shared().setSessionEndHandler([this] { return OnSessionEnd(); });
    InitAndShow(ShowAt::Unchanged, true);
    if (LSettings::GetString("Settings", "MainWindowShownAtStartup") == "0")
        GetNativeWindow()->miniaturize(); // in the task bar, where the person finds it
    LSettings::SetString("Settings", "FirstRun", "1");
}

void LMainWindow::SetMainMenu(std::span<const LMenuRow> rows, LAcceleratorTable accelerators)
{
    m_accelerators = accelerators;
    // The order of these loads is the order of the menus in the bar.
    LLoadMainMenuFromTable(kApplicationMenu, kWindowKeys);
    LLoadMainMenuFromTable(rows, accelerators);
    LLoadMainMenuFromTable(kWindowMenu, kWindowKeys);
    LLoadMainMenuFromTable(MakeHelpMenu(), kWindowKeys);
}

void LMainWindow::SetWindowTitle(const std::string& project_path)
{
    std::string title = "Orvelle by Tavrin Software";
    if (!project_path.empty())
        title += " - " + LGetFileNameFromPath(project_path);
    SetTitle(title);
}

bool LMainWindow::OnResize(int32_t, int32_t)
{
    LayOut();
    return true;
}

void LMainWindow::LayOut()
{
    // A resize may be reported while there is no window to lay out.
    if (!IsAlive())
        return;
    const auto [width, height] = GetClientSize();
    // The toolbar takes the top, the status bar the bottom, and the info bar a part of what lies
    // between. With a height of 700, a toolbar down to 90 and a status bar from 676, the info bar
    // is offered 586; if it leaves 540, the controls get 90 to 630.
    const int32_t top = m_tool_bar.Layout(0, width);
    const int32_t above_status = LLayoutStatusBarView(ContentView(), width, height);
    const int32_t left = m_info_bar.Layout(0, top, width, above_status - top);
    PlaceControls({0, top, width, top + left});
}

bool LMainWindow::OnKeyDown(LKey key)
{
    return TranslateAccelerator(key.key, m_accelerators);
}

void LMainWindow::HandleCommandLine(std::vector<std::string> arguments, LInstance::Sender sender)
{
    if (IsSurveyLaunch(arguments)) { // who is at work isn't disturbed
        PutOffSurvey();
        sender.tell({});
        return;
    }
    // Somebody looks for the window: that can be answered while it works.
    if (arguments.size() < 2 || arguments[1] == "-show")
        BringToFront();
    WaitingCommandLine line{.arguments = std::move(arguments), .sender = std::move(sender)};
    // Asks line.arguments, as arguments has been moved from. Lines that aren't scripts keep the
    // default, time_point::max(), and so don't run out.
    if (IsScript(line.arguments))
        line.until = std::chrono::steady_clock::now() + patience_of_scripts;
    m_waiting_command_lines.push_back(std::move(line));
    HandleWaitingCommandLines();
}

std::string LMainWindow::ReasonToWait() const
{
    const platform::Window* const modal = Application::shared().modalWindow();
    // A modal window owned by an LModalSession is a running task; disabled menus without one mean
    // an open dialog. That reason goes before m_busy, since the person can do something about it.
    const bool is_task = modal && dynamic_cast<LModalSession*>(LGetOwnerWindow(modal->contentView()));
    if (LMenusAreDisabled() && !is_task)
        return "Orvelle Disc Burning has a dialog open, try again once it is closed";
    return m_busy ? "Orvelle Disc Burning is busy burning a disc, try again once it is finished"
                  : "Orvelle Disc Burning is busy, try again once it is finished";
}

// A question may stay open overnight. Nobody wants in the morning what a script has asked for in the evening, or what
// one has asked for that was ended since.
void LMainWindow::ForgetScriptsThatGaveUp()
{
    const auto now = std::chrono::steady_clock::now();
    // remove_if, on which this rests, asks the predicate once per line, so no sender is told
    // twice. With 50 seconds of patience, a script that came at 10:00:00 is told the reason at the
    // first look from 10:00:50 on. One whose sender has left is dropped without an answer.
    std::erase_if(m_waiting_command_lines, [this, now](const WaitingCommandLine& line) {
        if (now >= line.until)
            line.sender.tell(ReasonToWait());
        return now >= line.until || (IsScript(line.arguments) && !line.sender.is_there());
    });
}

void LMainWindow::HandleWaitingCommandLines()
{
    ForgetScriptsThatGaveUp();
    if (LMenusAreDisabled()) { // a task runs, or a question is open
        // Close resets this timer, so no look comes after the window is gone.
        m_try_again = platform::timer(kTryAgainAfter, [this] { HandleWaitingCommandLines(); });
        return;
    }
    // Scripts are sorted out again after each line, because Execute may have taken longer than the
    // next ones were willing to wait.
    for (; !m_waiting_command_lines.empty(); ForgetScriptsThatGaveUp()) {
        // Moved out and erased before Execute: a command line arriving meanwhile changes the
        // vector and may enter this method again, which would leave a reference dangling or run
        // the line twice.
        const auto [arguments, sender, until] = std::move(m_waiting_command_lines.front());
        m_waiting_command_lines.erase(m_waiting_command_lines.begin());
        if (arguments.size() < 2)
            continue;
        std::string result;
        const int answer = Execute({arguments.begin() + 1, arguments.end()}, result);
        if (answer != 0 && !result.empty())
            LPrintError("orvelle: " + result);
        sender.tell(answer != 0 ? result : "");
        // The command may have closed the window, and with it this queue's work is over.
        if (!IsAlive())
            return;
    }
}

// Whoever has opened files while the person was asked whether to leave gets a window of his own.
void LMainWindow::HandOnWaitingCommandLines()
{
    // Called after m_instance.Close(), so that the new process becomes an instance itself instead
    // of handing its files back to this one. Bare starts and -show wanted the window that is now
    // gone, and scripts are left out too.
    for (WaitingCommandLine& line : std::exchange(m_waiting_command_lines, {})) {
        if (line.arguments.size() < 2 || line.arguments.back() == "-show" || IsScript(line.arguments))
            continue;
        // What the caller put in the first argument need not be a usable path.
        line.arguments[0] = LGetProgramPath();
        LNullTaskProgress progress;
        LRunProgram(progress, line.arguments, false);
    }
}

void LMainWindow::BringToFront()
{
    // Goes through a copy, since restoring a window may change the application's list.
    for (platform::Window* window : std::vector(Application::shared().windows()))
        if (window->isMiniaturized())
            window->deminiaturize();
    LBringViewWindowToFront(ContentView());
    Application::shared().activate();
}

void LMainWindow::OnCommand(int32_t command, int32_t extra)
{
    platform::Window* const native = GetNativeWindow();
    switch (command) {
    case kRunCommandLine:
        HandleWaitingCommandLines();
        break;
    case kCommandHelpPage:
    case kCommandHelp:
        OnHelp();
        break;
    case kAbout:
        m_about.Open(ContentView());
        break;
    case kOptions:
        OnOptions();
        break;
    case kCommandCancel:
    case kQuit:
        RequestQuit();
        break;
    // Goes straight to Close, because the question of leaving was settled before Close put itself
    // off.
    case kCloseLater:
        Close();
        break;
    case kClose:
    case kHide:
    case kMinimize:
        native->miniaturize();
        break; // nothing would bring a hidden window back
    case kMinimizeAll:
        Application::shared().hide();
        break;
    case kShowAll:
    case kBringToFront:
        BringToFront();
        break;
    case kMaximize:
        if (native->isMiniaturized())
            native->deminiaturize();
        else if (!native->isZoomed())
            native->zoom();
        break;
    default:
        // The handlers are asked in turn, and the first that knows the command ends the search;
        // LDialog gets what is left.
        if (!HandleHelpMenuCommand(*this, command) && !HandleShareCommand(m_tool_bar, command) &&
            !m_notifications.OnCommand(command))
            LDialog::OnCommand(command, extra);
    }
}

bool LMainWindow::RequestQuit()
{
    // While another modal window has the input, a question from OnCancel couldn't be answered, so
    // the request is refused.
    if (!Application::shared().takesInput(*GetNativeWindow()))
        return false;
    if (GetNativeWindow()->isMiniaturized())
        BringToFront(); // there may be a question
    if (!OnCancel())
        return false;
    Close();
    return true;
}

bool LMainWindow::OnSessionEnd()
{
    // Has to be cleared before RequestQuit, which runs Close: at the end of a session there is no
    // time for prompts or new processes. If the person stays, the former value returns, which
    // CloseQuietly may already have made false.
    const bool asked_before = std::exchange(m_asks_at_close, false);
    const bool may_end = RequestQuit();
    if (may_end) {
        PutOffThanksPage();
    } else {
        m_asks_at_close = asked_before;
        BringToFront(); // what is open there is the reason, and most desktops don't tell it
    }
    return may_end;
}

void LMainWindow::Close()
{
    // Another modal window must end first. It is told to cancel, and Close comes back through
    // kCloseLater; with two dialogs on top of each other this takes two rounds.
    if (const platform::Window* const modal = Application::shared().modalWindow();
        modal && modal != GetNativeWindow()) {
        if (LWindow* const open = LGetOwnerWindow(modal->contentView()))
            open->PostCommand(kCommandCancel);
        PostCommand(kCloseLater);
        return;
    }
    m_try_again.reset();
    m_notifications.Stop();
    m_referral.RequestStop();
    // Must happen before Destroy, while the window still has a place and size to save.
    SaveWindowState(kPlacementSection);
    RecordRun();
    SetResizableHandler(nullptr);
    LKeyHandler::Detach();
    Application::shared().setSessionEndHandler({});
    m_instance.Close();
    Destroy();
    // After a quiet close, command lines still waiting are dropped here.
    if (m_asks_at_close) {
        HandOnWaitingCommandLines();
        RunClosePrompts();
    }
    LSetApplicationClosing();
    Application::shared().terminate(0);
}

void LMainWindow::RecordRun()
{
    const int64_t seconds = time(nullptr) - m_start_time;
    // Written while the value is 0, so later runs leave the first duration alone.
    if (LSettings::GetInt("Settings", "FirstRunDurationSeconds") == 0)
        LSettings::SetInt("Settings", "FirstRunDurationSeconds", seconds);
    // Rounds to the nearest minute: 89 seconds give 119 / 60 = 1, 90 give 2, and a run of less
    // than 30 adds nothing.
    const int64_t minutes = LSettings::GetInt("Settings", "MinutesRunSinceLastInstall") + (seconds + 30) / 60;
    LSettings::SetInt("Settings", "MinutesRunSinceLastInstall", minutes);
    m_command_usage.Save(LCommandUsageTable::GetFilePath());
    CountRun();
}
