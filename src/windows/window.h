#pragma once

#include "windows/command_ids.h"
#include "windows/content_view.h"
#include "windows/key.h"
#include "windows/window_lists.h"

#include <cstdint>
#include <deque>
#include <memory>
#include <span>
#include <string>
#include <string_view>

class LMenu;

// The base of every window and dialog. What a person does in it arrives as one call of OnCommand, on the main thread;
// controls are made and read by their id (see the base classes), and refreshed in OnUpdate, which follows every
// command.
//
// The object may live before and after its window on the screen. A handler may close the window, or delete the object,
// from inside any of the calls below.
class LWindow : public LWindowLists {
public:
    LWindow();
    ~LWindow() override;

    // To be overridden; where nothing else is said, the base does nothing.

    virtual void OnInitDialog() {}           // at the first show, before the window is placed
    virtual void FitToScreen() {}            // after OnInitDialog
    virtual void OnWindowReady() {}          // after the first show
    virtual void OnDestroy() {}              // the controls can still be read
    virtual bool OnOK() { return true; }     // false keeps the window open
    virtual bool OnCancel() { return true; } // false keeps the window open
    virtual void OnUpdate() {}               // enable, check and fill the controls
    virtual void OnCommand(int32_t command, int32_t extra);
    virtual void OnHelp(); // opens the help page "index"
    virtual void OnMinimize() {}
    virtual void OnRestore() {}
    virtual void OnActivate() {}
    virtual void OnDeactivate() {}
    virtual void OnDesktopColorsChanged() {} // to light or dark
    virtual void OnHScroll() {}              // of an embedded window
    virtual void OnVScroll() {}

    // Ends a modal run with this result, or destroys the window.
    virtual void EndDialog(int32_t result);
    virtual void Close(); // the window's close box, and other requests to close

    virtual void SaveWindowState(const std::string& section);

    // The menu bar. The window that owns it overrides these; the others have none.
    virtual void EnableMenuItem(int32_t /* command */, bool /* enable */) {}
    virtual void EnableMenuItems(std::span<const int32_t> /* commands */, bool /* enable */) {}
    virtual void EnableMenuItemRange(int32_t /* first */, int32_t /* last */, bool /* enable */) {}
    virtual void CheckMenuItem(int32_t /* command */, bool /* checked */) {}
    virtual void CheckMenuRadioItem(int32_t /* first */, int32_t /* last */, int32_t /* checked */) {}
    virtual void SetMenuItemTitle(int32_t /* command */, std::string_view /* title */) {}
    virtual void SetMenuItemTextAndShortcut(
        int32_t /* command */, std::string_view /* title */, LAcceleratorTable /* shortcuts */)
    {
    }
    virtual void RemoveMenuItem(int32_t /* command */) {}
    virtual void InsertMenuItem(int32_t /* before */, int32_t /* command */, std::string_view /* title */) {}
    virtual void InsertMenuSeparator(int32_t /* before */) {}

    // Creating. Sizes are those of the content, in pixels; the owner's screen is used, and commands posted to the
    // window's parent go to it. Nothing is shown yet.

    void CreateNativeWindow(int32_t width, int32_t height, unsigned style, bool panel, platform::View* owner);
    void CreateDialogWindow(int32_t width, int32_t height, platform::View* owner);
    void CreateResizableWindow(int32_t width, int32_t height, platform::View* owner);
    void CreateDialogPanel(int32_t width, int32_t height, platform::View* owner);

    // Showing and ending.

    enum class ShowAt { Unchanged, CentredOnParent, CentredOnScreen };

    bool InitAndShow(ShowAt place, bool show); // false when the window ended itself meanwhile; it is destroyed then
    void CenterOnParent();
    void CenterOnScreen();
    virtual void Show(bool show);
    virtual bool RunModal(LWindow* parent, ShowAt place); // true when it ended with 'ok  '; the window is gone then
    bool ShowModeless(LWindow* parent, ShowAt place, bool show);
    virtual void Destroy();

    // Objects that go with the window, the first one first, while its controls can still be read.
    void Own(std::shared_ptr<void> object);
    void DeleteChildren();

    bool WaitWhileOpen(uint32_t milliseconds); // handles events meanwhile; true when the window is still open

    void SetParentWindow(LWindow* parent);
    LWindow* GetParentWindow() const;

    void SetTitle(std::string_view title);
    void SetClosable(bool closable);
    void SetNormalLevel();
    void SetModalPanelLevel();
    bool IsFullScreen() const;
    bool IsActive() const;

    // The application was hidden or is back.
    void NotifyApplicationHidden();
    void NotifyApplicationUnhidden();

    void CommitText(); // ends the editing of a text, so that it can be read

    bool HoldsMouseCapture() const;

    // Commands.

    void SendCommand(int32_t command); // handled before this returns
    void PostCommand(int32_t command); // from any thread; handled later, unless the window is closed by then
    void PostCommandToParent(int32_t command);
    bool TranslateAccelerator(uint32_t key, LAcceleratorTable table);

    // Context menus: see LMenu::PopupAt.
    void PopupMenuAtCursor(LMenu& menu, bool align_right = false); // its right edge at the pointer
    void PopupMenuAtPixel(LMenu& menu, LPixelPoint point);         // its right edge at a pixel of the client area

    // Power.

    void PreventSystemSleep();             // from now on the computer doesn't fall asleep by itself
    void SetSleepCommand(int32_t command); // sent before it sleeps, to the first window that called either of these

protected:
    void PutOverParent(); // whose window comes to the front first

private:
    void TearDown();
    void RegisterPowerNotifications();
    void ForgetPowerNotifications();

    std::deque<std::shared_ptr<void>> m_children;
    bool m_in_first_show = false;
    bool m_destroying = false;
};

// Also brings a miniaturised window back.
void LBringViewWindowToFront(platform::View* view);

// Neither hidden, miniaturised nor covered completely.
bool LIsViewWindowOnScreen(const platform::View* view);

std::string LGetViewWindowTitle(const platform::View* view);
void LSetViewWindowEnabled(platform::View* view, bool enabled);
