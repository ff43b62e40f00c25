#pragma once

#include "platform/base/loop.h"
#include "windows/view_base.h"

#include <functional>
#include <memory>
#include <vector>

// Paints what lies behind a window's controls.
class LContentPainter {
public:
    virtual void DrawRect(platform::Canvas& canvas, const platform::Rect& bounds) = 0;
    virtual void OnFrameChanged() = 0;

protected:
    ~LContentPainter() = default;
};

// What a window tells those who follow it, such as its tool windows.
enum class LWindowNotice { WillMiniaturize, DidDeminiaturize, Resizing, ResignedKey, Destroyed };

// The view that holds a window's controls.
class LContentView : public LViewBase {
public:
    using LViewBase::LViewBase;

    // Null from the window's destruction on: what arrives later finds nobody.
    LWindow* attachedWindow() const { return m_window; }
    void attachWindow(LWindow* window) { m_window = window; }

    // Null also when the parent was destroyed first.
    LWindow* parentWindow() const;
    void setParentWindow(const LWindow* parent);

    // The view whose window gets what this one's window posts to its parent; null: the nearest one around it.
    platform::View* routeView() const { return m_route.lock().get(); }
    void setRouteView(platform::View* view);

    // Called until the token goes, or the window.
    platform::Token observe(std::function<void(LWindowNotice)> observer);
    void notify(LWindowNotice notice);

    LContentPainter* contentPainter() const { return m_painter; }
    void setContentPainter(LContentPainter* painter);

    // Disables all controls; enabling gives each its own earlier state back.
    void setEnabled(bool enabled) override;
    bool isEnabled() const override;

    void draw(platform::Canvas& canvas, const platform::Rect& dirty) override;
    void frameDidChange() override;

private:
    LWindow* m_window = nullptr;
    std::weak_ptr<LContentView> m_parent;
    std::weak_ptr<platform::View> m_route;
    LContentPainter* m_painter = nullptr;
    std::vector<std::weak_ptr<platform::View>> m_disabled_before;
    std::vector<std::weak_ptr<std::function<void(LWindowNotice)>>> m_observers;
    bool m_enabled = true;
    bool m_in_relayout = false;
};

// An object kept with a content view under this key ends with the window.
inline const platform::Key LVolumeWatcherKey;

// A view whose own subviews are controls with ids.
class LControlGroup {
protected:
    ~LControlGroup() = default;
};

// The control with this id among the views in parent and in its groups, or null.
platform::View* LFindViewById(const platform::View* parent, int32_t id);

// The window whose content the view is, or null.
LWindow* LGetWindowOfView(const platform::View* view);

// The window that a control belongs to: the one whose content view is the nearest around it, or null. Controls ask each
// time, because a command may have ended their window.
LWindow* LGetOwnerWindow(const platform::View* view);

platform::View* LGetModalWindowContentView();               // of the innermost modal window; null without one
bool LIsModalWindowContentView(const platform::View* view); // also for null while no modal window runs

void LRedrawWindowOfView(const platform::View* view);
bool LIsViewWindowVisible(const platform::View* view);
