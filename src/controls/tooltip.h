#pragma once

#include "platform/base/loop.h"
#include "platform/ui/window.h"

#include <memory>
#include <string>

class LWindow;

// The small panel of a tip: a light box with a text, and in a bubble an arrow to what the text is about. It stands
// where there is room for it on the screen, and goes by itself: after ten seconds, at a click anywhere, and when its
// window is left.
class LTooltip {
public:
    enum class Shape { Plain, Bubble };
    explicit LTooltip(Shape shape);
    ~LTooltip();

    void setParentWindow(LWindow& window);
    void setText(const std::string& text);
    void setMaxWidthPts(double width);   // longer texts go on in the next line
    void setFontSizePts(int32_t height); // of a line, as LGuiFont::Create takes it

    // Beside what it points at. Where there is no room, another place is taken.
    enum class Place { BelowRight, Below, BelowLeft, AboveRight, Above, AboveLeft, Right, Left };
    void setTooltipPlace(Place place);

    void moveToControl(const platform::View& control);
    void moveToPoint(platform::Point point, const platform::View& control); // of the control
    void moveToScreenPoint(platform::Point point);

    void show(); // unless its window can't be used just now
    void hide();
    bool isShown() const { return m_shown; }
    platform::Rect frame() const { return m_panel->frame(); }

private:
    class Box;

    platform::Rect frameAt(Place place) const;
    bool fits(Place place) const;
    void update();

    std::shared_ptr<platform::Panel> m_panel;
    std::shared_ptr<Box> m_box;
    std::weak_ptr<platform::View> m_parent; // the content of its window
    platform::Point m_anchor;
    Place m_place = Place::BelowRight;
    bool m_shown = false;
    platform::Token m_parent_notices;
    platform::Token m_timer;
    platform::Token m_clicks;
};
