#pragma once

#include "app/command_line_handler.h"
#include "app/command_usage.h"
#include "app/instance_listener.h"
#include "controls/info_bar.h"
#include "controls/status_bar.h"
#include "controls/tabbed_tool_bar.h"
#include "windows/dialogs/dialog.h"
#include "windows/key_handler.h"
#include "windows/menus/main_menu.h"
#include "windows/resizable.h"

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

    static LMainWindow* Current(); // null before and after

    // False when the program must end at once: a running instance has taken over, or there can be no window.
    bool Start();

    // The command line of this start or of another one; on the main thread, when no modal window is open.
    void HandleCommandLineRecord(const std::vector<std::string>& arguments);

    void Close() override; // waits until an open modal window has gone
    void OnCommand(int32_t command, int32_t extra) override;
    void OnHelp() override;
    void SaveWindowState(const std::string& section) override;
    bool RequestQuit(); // false when the person wants to stay

    void EnableMenuItem(int32_t command, bool enable) override;
    void EnableMenuItems(std::span<const int32_t> commands, bool enable) override;
    void EnableMenuItemRange(int32_t first, int32_t last, bool enable) override;
    void CheckMenuItem(int32_t command, bool checked) override;
    void CheckMenuRadioItem(int32_t first, int32_t last, int32_t checked) override;
    void SetMenuItemTitle(int32_t command, std::string_view title) override;

    virtual bool OnKey(LKey key); // what no text field takes
    virtual bool OnOptions() = 0;
    virtual void OpenDocumentPath(const std::string& path) = 0;
    virtual void OnFilesDropped(const std::vector<std::string>& paths) = 0;
    bool OnResize(int32_t width, int32_t height) override; // places the bars; a subclass fills what is left

protected:
    // Builds the menu bar: this table, then Window and Help.
    void SetMainMenu(std::span<const LMenuRow> rows, LAcceleratorTable accelerators);
    void SetWindowTitle(const std::string& project_path);
    LRectangle LayOutBars(int32_t width, int32_t height); // answers what they leave

    LTabbedToolBar m_tool_bar;
    LStatusBar m_status_bar;
    LInfoBar m_info_bar;

private:
    bool OnKeyDown(LKey key) override { return OnKey(key); }
    void CreateMainWindow();
    void RecordRun();

    LAcceleratorTable m_accelerators;
    LCommandUsageTable m_command_usage;
    LInstanceListener m_listener;
    LDateTime m_start_time = 0;
};
