#pragma once

#include "windows/view_base.h"

#include <memory>
#include <vector>

class LCocoaRadioButtonGroupImpl;

// Paints what lies behind a window's controls.
class LContentPainter {
public:
    virtual void DrawRect(platform::Canvas& canvas, const platform::Rect& bounds) = 0;
    virtual void OnFrameChanged() = 0;

protected:
    ~LContentPainter() = default;
};

// The view that holds a window's controls.
class LCocoaWindowContentView : public LCocoaViewBase {
public:
    using LCocoaViewBase::LCocoaViewBase;

    // Null from the window's destruction on: what arrives later finds nobody.
    LWindow* attachedWindow() const { return m_window; }
    void attachWindow(LWindow* window) { m_window = window; }

    LWindow* parentWindow() const { return m_parent; }
    void setParentWindow(LWindow* parent) { m_parent = parent; }

    // The view whose window gets what this one's window posts to its parent; null: the nearest one around it.
    platform::View* routeView() const { return m_route.lock().get(); }
    void setRouteView(platform::View* view);

    LContentPainter* contentPainter() const { return m_painter; }
    void setContentPainter(LContentPainter* painter);

    // The group that new radio buttons join.
    LCocoaRadioButtonGroupImpl* currentRadioButtonGroup() const { return m_radio_group.lock().get(); }
    void setCurrentRadioButtonGroup(const std::shared_ptr<LCocoaRadioButtonGroupImpl>& group) { m_radio_group = group; }

    // Disables all controls; enabling gives each its own earlier state back.
    void setEnabled(bool enabled) override;
    bool isEnabled() const override;

    void draw(platform::Canvas& canvas, const platform::Rect& dirty) override;
    void frameDidChange() override;

private:
    LWindow* m_window = nullptr;
    LWindow* m_parent = nullptr;
    std::weak_ptr<platform::View> m_route;
    LContentPainter* m_painter = nullptr;
    std::weak_ptr<LCocoaRadioButtonGroupImpl> m_radio_group;
    std::vector<std::weak_ptr<platform::View>> m_disabled_before;
    bool m_enabled = true;
    bool m_in_relayout = false;
};

// The window whose content the view is, or null.
LWindow* LGetWindowOfView(const platform::View* view);

// The window that a control belongs to: the one whose content view is the nearest around it, or null. Controls ask each
// time, because a command may have ended their window.
LWindow* LGetOwnerWindow(const platform::View* view);

void LRedrawWindowOfView(const platform::View* view);
bool LIsViewWindowVisible(const platform::View* view);
