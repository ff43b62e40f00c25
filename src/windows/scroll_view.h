#pragma once

#include "platform/ui/scroll_view.h"
#include "windows/window_base.h"

#include <memory>

class LNativeScrollView;

// Couples a window, or one of its controls, with a scroll view.
class LScrollView {
public:
    LScrollView() = default;
    virtual ~LScrollView();
    LScrollView(const LScrollView&) = delete;
    LScrollView& operator=(const LScrollView&) = delete;

    void AttachToControl(LWindow* window, int32_t id);
    void SetDocumentView(int32_t id);
    void Adopt(LWindow* window, LNativeScrollView* scroll_view, platform::View* document);
    void Detach();

    virtual void SetRect(int32_t x, int32_t y, int32_t width, int32_t height);
    virtual void OnScroll() {} // the visible part has changed

    LRectangle GetRect() const;
    LPixelSize ContentSize() const { return m_content_size; }
    void SetContentSize(int32_t width, int32_t height);
    LPixelSize VisibleSize() const;
    bool IsVerticalScrollerShown() const;
    bool IsHorizontalScrollerShown() const;
    void ScrollToY(int32_t y);

    LNativeScrollView* NativeScrollView() const { return m_scroll_view.lock().get(); }
    platform::View* DocumentView() const { return m_document.lock().get(); }

protected:
    LWindow* m_window = nullptr;

private:
    LPixelSize m_content_size;
    std::weak_ptr<LNativeScrollView> m_scroll_view;
    std::weak_ptr<platform::View> m_document;
};

// The scroll view of scrolling controls and of embedded windows with scrollers; it carries the control's id.
class LNativeScrollView : public platform::ScrollView {
public:
    LNativeScrollView(const platform::Rect& frame, int64_t id, bool horizontal = true, bool vertical = true);

    LScrollView* ownerScrollView() const { return m_owner; }
    void setOwnerScrollView(LScrollView* owner) { m_owner = owner; }

    // Of what it shows, and the scrollers.
    void setEnabled(bool enabled) override;
    bool isEnabled() const override;

    void didScroll() override;

private:
    LScrollView* m_owner = nullptr;
};
