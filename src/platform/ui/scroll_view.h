#pragma once

#include "platform/ui/view.h"

namespace platform {

// Shows a part of a larger view. The scrollers take room beside it and hide when all of it fits.
class ScrollView : public View {
public:
    ScrollView(const Rect& frame, bool horizontal, bool vertical);

    void setDocumentView(std::shared_ptr<View> view); // its own frame size says how much there is to scroll
    View* documentView() const { return m_document.get(); }

    bool hasHorizontalScroller() const;
    bool hasVerticalScroller() const;
    void setScrollers(bool horizontal, bool vertical);
    void enableScrollers(bool enabled);
    bool isHorizontalScrollerShown() const;
    bool isVerticalScrollerShown() const;
    static double scrollerWidth(); // points

    Size contentSize() const;         // the room that the scrollers leave
    Rect documentVisibleRect() const; // in the document's coordinates
    void scrollTo(Point origin);
    void reveal(const View& view); // a view in the document: scrolls no more than it takes to see it

    virtual void didScroll() {}
    void scrolled(); // for this folder only

protected:
    Point subviewOffset() const override;
    void subviewDidResize(View& view) override;

private:
    std::shared_ptr<View> m_document;
};

// The same in each scroll view around it.
void revealInScrollViews(const View& view);

} // namespace platform
