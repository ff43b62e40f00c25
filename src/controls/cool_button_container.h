#pragma once

#include <cstdint>
#include <memory>

class LButton;
class LPaintContext;
class LWindow;
namespace platform {
class Canvas;
struct Rect;
} // namespace platform

// Drives the flat buttons of a window by their ids; other ids are ignored.
class LCoolButtonContainer {
public:
    LCoolButtonContainer() = default;
    LCoolButtonContainer(const LCoolButtonContainer&) = delete;
    LCoolButtonContainer& operator=(const LCoolButtonContainer&) = delete;
    virtual ~LCoolButtonContainer() = default;

    void SetWindow(LWindow* window) { m_window = window; }

    void SetButtonChecked(int32_t id, bool checked); // it stays down while it is
    void CheckButton(int32_t id) { SetButtonChecked(id, true); }
    void UncheckButton(int32_t id) { SetButtonChecked(id, false); }
    bool IsButtonDown(int32_t id) const; // also while it is pressed

    void SetBorderOnHover(int32_t id, bool border_on_hover); // else the border is always there
    void SetButtonCommands(int32_t id, int32_t release, int32_t press, bool border_on_hover);

    // From now on the button is painted by OnDrawButton, in pixels and with the button's font.
    void SetOwnerDrawn(int32_t id);
    virtual void OnDrawButton(LPaintContext& /* context */, int32_t /* id */) {}

private:
    LButton* Find(int32_t id) const;
    void DrawButton(int32_t id, platform::Canvas& canvas, const platform::Rect& dirty);

    LWindow* m_window = nullptr;
    std::shared_ptr<LCoolButtonContainer> m_self{this, [](auto*) {}}; // for the buttons, which may live on
};
