#pragma once

#include "app/command_line_handler.h"
#include "app/instance.h"
#include "controls/info_bar.h"
#include "controls/status_bar.h"
#include "controls/tabbed_tool_bar.h"
#include "foundation/texts/dates.h"
#include "services/about_box.h"
#include "services/command_usage.h"
#include "services/push_notification_client.h"
#include "services/referral_data.h"
#include "windows/dialogs/dialog.h"
#include "windows/key_handler.h"
#include "windows/menus/main_menu.h"
#include "windows/resizable.h"

#include <chrono>
#include <span>
#include <string>
#include <vector>

// What every main window of the program has, whatever it shows: the application, Window and Help menus, toolbar, status
// bar and info bar, its place on the screen, the keys of the whole application, and the ear for further starts of the
// program. There is one; MainDialog derives from it.
class LMainWindow : public LDialog, public LCommandLineHandler, private LKeyHandler, private LResizable {
public:
    LMainWindow();
    ~LMainWindow() override;

    // False when the program must end at once, with the exit status: a running instance has taken over.
    bool Start(int& exit_status);
    void StopTakingCommandLines() { m_instance.Close(); }

    // Of this start, or of a further one. Waits while a task or a question is open: the window is not touched then.
    void HandleCommandLine(std::vector<std::string> arguments, LInstance::Sender sender);
    std::chrono::milliseconds patience_of_scripts = std::chrono::seconds(50);

    void Close() override; // after any other modal window
    void OnCommand(int32_t command, int32_t extra) override;
    bool RequestQuit(); // false when the person wants to stay

    // Of the menu bar.
    void EnableMenuItem(int32_t command, bool enable) override { LMainMenuEnableItem(command, enable); }
    void EnableMenuItems(std::span<const int32_t> commands, bool enable) override
    {
        LMainMenuEnableItems(commands, enable);
    }
    void EnableMenuItemRange(int32_t first, int32_t last, bool enable) override
    {
        LMainMenuEnableItemRange(first, last, enable);
    }
    bool IsMenuItemEnabled(int32_t command) const { return LMainMenuIsItemEnabled(command); }
    void CheckMenuItem(int32_t command, bool checked) override { LMainMenuCheckItem(command, checked); }
    void CheckMenuRadioItem(int32_t first, int32_t last, int32_t checked) override
    {
        LMainMenuCheckRadioItem(first, last, checked);
    }
    void SetMenuItemTitle(int32_t command, std::string_view title) override { LMainMenuSetItemTitle(command, title); }
    void SetMenuItemTextAndShortcut(int32_t command, std::string_view title, LAcceleratorTable shortcuts) override
    {
        LMainMenuSetItemTitle(command, title);
        LMainMenuSetItemShortcut(command, shortcuts);
    }
    void SetMenuItemToolTip(int32_t command, std::string_view text) { LMainMenuSetItemToolTip(command, text); }
    void RemoveMenuItem(int32_t command) override { LMainMenuRemoveItem(command); }
    void InsertMenuItem(int32_t before, int32_t command, std::string_view title) override
    {
        LMainMenuInsertItemBefore(command, before, title);
    }
    void InsertMenuItemAfter(int32_t after, int32_t command, std::string_view title)
    {
        LMainMenuInsertItemAfter(command, after, title);
    }
    void InsertMenuSeparator(int32_t before) override { LMainMenuInsertSeparatorBefore(before); }

protected:
    virtual void OnOptions() = 0;
    virtual void OpenDocumentPath(const std::string& path) = 0;
    virtual void PlaceControls(const LRectangle& area) = 0; // below the toolbar, above the other bars

    // Builds the menu bar: the application's menu, this table, then Window and Help.
    void SetMainMenu(std::span<const LMenuRow> rows, LAcceleratorTable accelerators);
    void SetWindowTitle(const std::string& project_path);
    void LayOut();
    void BringToFront(); // also from the task bar
    void CountCommand(int32_t command) { m_command_usage.Count(command); }
    std::string ReasonToWait() const;                // for a script
    void CloseQuietly() { m_asks_at_close = false; } // from now on: whoever closes it isn't there, or has no time

    LTabbedToolBar m_tool_bar;
    LStatusBar m_status_bar;
    LInfoBar m_info_bar;
    bool m_busy = false; // a job uses a drive

private:
    bool OnResize(int32_t width, int32_t height) override;
    bool OnKeyDown(LKey key) override;

    void CreateMainWindow();
    void HandleWaitingCommandLines();
    void HandOnWaitingCommandLines();
    bool OnSessionEnd();
    void RecordRun();

    LAboutBox m_about;
    LAcceleratorTable m_accelerators;
    LCommandUsageTable m_command_usage;
    LInstance m_instance;
    LPushNotificationClient m_notifications;
    LReferralThread m_referral;
    LDateTime m_start_time;
    bool m_asks_at_close = true;

    struct WaitingCommandLine {
        std::vector<std::string> arguments;
        LInstance::Sender sender;
        std::chrono::steady_clock::time_point until = std::chrono::steady_clock::time_point::max();
    };
    void ForgetScriptsThatGaveUp();
    std::vector<WaitingCommandLine> m_waiting_command_lines;
    platform::Token m_try_again;
};
