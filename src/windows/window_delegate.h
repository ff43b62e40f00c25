#pragma once

#include "platform/ui/application.h"
#include "platform/ui/window.h"
#include "windows/window_base.h"

#include <memory>
#include <optional>
#include <vector>

// Stands between a native window and its LWindow: turns what happens to the one into calls of the other.
class LWindowDelegate : public platform::WindowDelegate {
public:
    LWindowDelegate(std::shared_ptr<platform::Window> native, LWindow* window);

    LWindow* ownerWindow() const { return m_window; }
    void setResizableHandler(LResizable* handler) { m_resizable = handler; }
    void setCloseWindowByEsc(bool close) { m_close_by_escape = close; }

    // Shown inside this window; they share its measures.
    void addEmbeddedWindow(LWindow* window);
    void removeEmbeddedWindow(LWindow* window);

    // Sent to the window when the program comes to the front, or another one does.
    void handleAppActivation(int32_t command);
    void handleAppDeactivation(int32_t command);

    void relayoutControls();
    void updateCharacterSize();

    // From now on the window hears nothing more. A full-screen window closes once it has left full screen.
    void closeWindow();

    // Leaving full screen takes a while. What is asked for meanwhile is done afterwards.
    bool isWindowInFullScreen() const { return m_native->isFullScreen(); }
    bool isWindowTogglingFullScreen() const { return m_leaving_full_screen; }
    void hideWindowOnExitingFullScreen() { m_after_full_screen.hide = true; }
    void redrawWindowOnExitingFullScreen() { m_after_full_screen.redraw = true; }
    void setWindowSizeOnExitingFullScreen(LPixelSize client) { m_after_full_screen.size = client; }

    bool cancelOperation() override;
    void windowDidBecomeKey(platform::Window& native) override;
    void windowDidResignKey(platform::Window& native) override;
    bool windowShouldClose(platform::Window& native) override;
    void windowWillMiniaturize(platform::Window& native) override;
    void windowDidDeminiaturize(platform::Window& native) override;
    bool windowShouldZoom(platform::Window& native) override;
    void windowDidResize(platform::Window& native, const platform::Rect& previous_frame) override;
    void windowDidChangeScale(platform::Window& native, double previous_scale) override;
    void windowDidChangeColors(platform::Window& native) override;
    void windowDidEnterFullScreen(platform::Window& native) override;
    void windowWillExitFullScreen(platform::Window& native) override;
    void windowDidExitFullScreen(platform::Window& native) override;
    std::shared_ptr<platform::FieldEditor> fieldEditorFor(
        platform::Window& native, platform::TextField& field) override;

private:
    class ActivationCommands;
    struct AfterFullScreen {
        bool close = false;
        bool hide = false;
        bool redraw = false;
        std::optional<LPixelSize> size;
    };

    void leaveFullScreenToClose();
    void finishFullScreen();

    std::shared_ptr<platform::Window> m_native;
    LWindow* m_window;
    LResizable* m_resizable = nullptr;
    std::vector<LWindow*> m_embedded;
    std::shared_ptr<ActivationCommands> m_activation_commands;
    AfterFullScreen m_after_full_screen;
    std::shared_ptr<LWindowDelegate> m_until_closed; // this object, while it still has to close the window
    bool m_leaving_full_screen = false;
    bool m_close_by_escape = false;
};
