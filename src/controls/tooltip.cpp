/*
 * Places, draws and times a small panel with a text that points at an anchor on the screen. The
 * move methods choose m_anchor and m_place by trying frames against the screen, and update() then
 * hands both to the box and the panel. The box computes its size from text, font and place, so
 * text should be set before a move: moveToControl and show do nothing while it is empty. show()
 * starts the timer and the click monitor, and hide() drops both again.
 */
#include "controls/tooltip.h"

#include "painting/gui_font.h"
#include "platform/graphics/canvas.h"
#include "platform/graphics/text_layout.h"
#include "platform/ui/application.h"
#include "windows/content_view.h"
#include "windows/window.h"

#include <cmath>
#include <utility>

using platform::Point;
using platform::Rect;
using platform::Size;

namespace {

constexpr uint32_t kShownFor = 10000; // milliseconds
constexpr double kFontPoints = 11;
constexpr double kArrow = 7;

// The text stands on a light ground on dark desktops too.
constexpr platform::Color kGround{235, 235, 235};
constexpr platform::Color kOutline{142, 142, 142};
constexpr platform::Color kText{0, 0, 0};

// An arrow of 0 marks the plain shape: its box takes the whole panel, has square corners and isn't
// announced as a message.
struct ShapeMeasures {
    double arrow;
    double margin;
    double radius;
};

// What part of the tip lies to the left of its anchor and above it.
struct Shift {
    // Shares of the tip's size: 0 puts the tip wholly to the right of the anchor or below it, 1
    // wholly to the left or above, 0.5 in the middle.
    double left;
    double above;

    bool hasArrowAtSide() const { return above == 0.5; }
    bool hasArrowAtCorner() const { return left != 0.5 && !hasArrowAtSide(); }
};

constexpr Shift ShiftAt(LTooltip::Place place)
{
    // In the order of the values of Place, which serve as the index. A change to one needs the
    // same change to the other.
    constexpr Shift kShifts[] = {{0, 0}, {0.5, 0}, {1, 0}, {0, 1}, {0.5, 1}, {1, 1}, {0, 0.5}, {1, 0.5}};
    return kShifts[size_t(place)];
}

} // namespace

class LTooltip::Box : public platform::View {
public:
    explicit Box(Shape shape)
        : m_measures(shape == Shape::Bubble ? ShapeMeasures{kArrow, 5, 3} : ShapeMeasures{0, 2, 0})
    {
    }

    const std::string& text() const { return m_text; }
    void setText(const std::string& text) { m_text = text; }
    void setMaxWidth(double width)
    {
        // The width includes both margins: 300 leaves a bubble 290 for its text. A width that the
        // margins use up is ignored and the former limit stays.
        if (width > 2 * m_measures.margin)
            m_max_text_width = width - 2 * m_measures.margin;
    }
    void setFontPoints(double points) { m_font = platform::Font(points); }
    void setPlace(Place place)
    {
        m_shift = ShiftAt(place);
        setNeedsDisplay();
    }

    Size sizeAt(Place place) const
    {
        // Works from the given place and not from m_shift, so that places can be tried before one
        // is taken. The arrow adds height below or above, width at a side, and both at a corner.
        const Shift shift = ShiftAt(place);
        Size size = boxSize();
        if (shift.hasArrowAtSide() || shift.hasArrowAtCorner())
            size.width += m_measures.arrow;
        if (!shift.hasArrowAtSide())
            size.height += m_measures.arrow;
        return size;
    }

    // A bubble answers what the person did, such as a name that can't be taken. Plain tips follow the mouse.
    platform::AccessibleContent accessibleContent() const override
    {
        if (m_measures.arrow == 0)
            return {};
        return {.kind = platform::AccessibleContent::Kind::Message, .name = m_text};
    }

    void draw(platform::Canvas& canvas, const Rect&) override
    {
        const Rect box = boxRect();
        platform::Path ground;
        // One point smaller on each side, so that the outer half of the outline still lies inside
        // the view.
        ground.addRoundedRect({box.x + 1, box.y + 1, box.width - 2, box.height - 2}, m_measures.radius);
        const platform::Path arrow = arrowTo(box);

        // Both outlines come before both fills. The fills then cover the line where arrow and box
        // meet, and the two look like one shape.
        canvas.setStrokeColor(kOutline);
        canvas.setLineWidth(2); // the inner half is covered again
        canvas.stroke(ground);
        canvas.stroke(arrow);
        canvas.setFillColor(kGround);
        canvas.fill(ground);
        canvas.fill(arrow);
        layout().draw(canvas, {box.x + m_measures.margin, box.y + m_measures.margin}, {.text = kText});
    }

private:
    platform::TextLayout layout() const { return {m_text, m_font, {.width = m_max_text_width}}; }

    Size boxSize() const
    {
        const Size text = layout().size();
        // Rounded up, so that a fraction of a point doesn't cut the text or break its last word
        // into a new line.
        return {std::ceil(text.width) + 2 * m_measures.margin, std::ceil(text.height) + 2 * m_measures.margin};
    }

    // The arrow lies on the side of the anchor.
    Rect boxRect() const
    {
        const Size size = boxSize();
        const bool is_right_of_arrow = m_shift.left == 0;
        const bool is_below_arrow = m_shift.above == 0;
        return {
            is_right_of_arrow ? m_measures.arrow : 0, is_below_arrow ? m_measures.arrow : 0, size.width, size.height};
    }

    // A triangle from the anchor to the middle of a side or to a corner of the box, which it overlaps by one point.
    platform::Path arrowTo(const Rect& box) const
    {
        platform::Path path;
        const double size = m_measures.arrow;
        if (size == 0)
            return path;
        // The way into the box.
        const double dx = 1 - 2 * m_shift.left;
        const double dy = 1 - 2 * m_shift.above;
        // For Below with a box of 60 by 20 at (0, 7), the way in is (0, 1) and the edge point (30,
        // 8). The base runs from (23, 8) to (37, 8) and the tip lies at (30, 1), one point inside
        // the view to leave room for the outline.
        const Point edge = {box.x + box.width * m_shift.left + dx, box.y + box.height * m_shift.above + dy};
        if (m_shift.hasArrowAtCorner()) {
            // At a corner the base cuts across it, from a point on the upright side to one on the
            // level side.
            path.moveTo({edge.x, edge.y + dy * size});
            path.lineTo({edge.x + dx * size, edge.y});
        } else {
            path.moveTo({edge.x - std::abs(dy) * size, edge.y - std::abs(dx) * size});
            path.lineTo({edge.x + std::abs(dy) * size, edge.y + std::abs(dx) * size});
        }
        path.lineTo({bounds().width * m_shift.left + dx, bounds().height * m_shift.above + dy});
        path.close();
        return path;
    }

    std::string m_text;
    ShapeMeasures m_measures;
    platform::Font m_font{kFontPoints};
    double m_max_text_width = 290;
    Shift m_shift = ShiftAt(Place::BelowRight);
};

LTooltip::LTooltip(Shape shape)
    : m_panel(std::make_shared<platform::Panel>(Rect{0, 0, 1, 1}, platform::kBorderless))
    , m_box(std::make_shared<Box>(shape))
{
    m_panel->setTransparent(true);
    // The panel may lie over what it describes, and the mouse has to reach that.
    m_panel->setIgnoresMouseEvents(true);
    m_panel->setLevel(platform::WindowLevel::PopUpMenu);
    m_panel->setContentView(m_box);
}

LTooltip::~LTooltip()
{
    // The timer and the monitor call back into this object, so they must go before it does.
    hide();
}

void LTooltip::setParentWindow(LWindow& window)
{
    const LWindow* const top = window.GetTopLevelWindow();
    if (!top)
        return;
    // Held weakly, as the window may go first; show() then finds no parent and does nothing.
    m_parent = top->ContentView()->shared<platform::View>();
    m_parent_notices = top->ContentView()->observe([this](LWindowNotice notice) {
        if (notice == LWindowNotice::ResignedKey || notice == LWindowNotice::Destroyed)
            hide();
    });
}

void LTooltip::setText(const std::string& text)
{
    if (text == m_box->text())
        return;
    m_box->setText(text);
    // A new text has a new size, so the frame is computed again around the same anchor. The place
    // stays and isn't checked for room, and a tip that is shown keeps its running time.
    update();
    if (m_shown)
        m_panel->orderFront();
}

void LTooltip::setMaxWidthPts(double width)
{
    // Like the font size, this reaches the panel's frame only with the next update(), by a move or
    // a new text.
    m_box->setMaxWidth(width);
}

void LTooltip::setFontSizePts(int32_t height)
{
    if (height > 0)
        m_box->setFontPoints(LGuiFontHeightToPoints(height));
}

void LTooltip::setTooltipPlace(Place place)
{
    m_place = place;
}

Rect LTooltip::frameAt(Place place) const
{
    const Size size = m_box->sizeAt(place);
    const Shift shift = ShiftAt(place);
    // A tip of 60 by 27 placed Above the anchor (100, 200) starts at (70, 173) and ends at the
    // anchor's height.
    return {m_anchor.x - size.width * shift.left, m_anchor.y - size.height * shift.above, size.width, size.height};
}

bool LTooltip::fits(Place place) const
{
    // The screen is the one of the anchor, and the whole tip must lie on it.
    return platform::screenOfPoints({m_anchor.x, m_anchor.y, 1, 1}).frame.contains(frameAt(place));
}

void LTooltip::update()
{
    // Both change together: the arrow is drawn from the view's bounds and the box's place, and
    // would miss the anchor if they differed.
    m_box->setPlace(m_place);
    m_panel->setFrame(frameAt(m_place));
}

void LTooltip::moveToControl(const platform::View& control)
{
    const platform::Window* const native = control.window();
    if (!native || m_box->text().empty())
        return;
    const Rect inside = control.toWindow(control.bounds());
    const Point corner = native->toScreen(inside.origin());
    const Rect rect = {corner.x, corner.y, inside.width, inside.height};
    const Point middle = {rect.x + rect.width / 2, rect.y + rect.height / 2};

    // In order of preference, each with the middle of the edge that the tip would touch. A place
    // set before is overwritten here.
    const std::pair<Point, Place> choices[] = {
        {{middle.x, rect.bottom()}, Place::Below},
        {{middle.x, rect.y}, Place::Above},
        {{rect.x, middle.y}, Place::Left},
        {{rect.right(), middle.y}, Place::Right},
    };
    for (const auto& [anchor, place] : choices) {
        // Set before the test, because fits() reads the anchor from the member.
        m_anchor = anchor;
        m_place = place;
        if (fits(place)) {
            update();
            return;
        }
    }
    // No side has room. The tip now points into the control, starting with Right, the place tried
    // last.
    moveToScreenPoint(middle);
}

void LTooltip::moveToPoint(Point point, const platform::View& control)
{
    if (const platform::Window* const native = control.window())
        moveToScreenPoint(native->toScreen(control.toWindow(point)));
}

void LTooltip::moveToScreenPoint(Point point)
{
    m_anchor = point;
    if (!fits(m_place)) {
        // The place in use is kept if it fits; otherwise the first with room is taken, and
        // BelowRight if none has. The choice also stays for later moves until another place is
        // set.
        m_place = Place::BelowRight;
        for (const Place place :
            {Place::BelowRight, Place::Below, Place::BelowLeft, Place::AboveRight, Place::Above, Place::AboveLeft}) {
            if (fits(place)) {
                m_place = place;
                break;
            }
        }
    }
    update();
}

void LTooltip::show()
{
    const auto parent = m_parent.lock();
    platform::Window* const native = parent ? parent->window() : nullptr;
    if (!native || !native->isVisible() || m_box->text().empty())
        return;
    platform::Application& application = platform::Application::shared();
    const bool is_behind_modal_window = application.modalWindow() && application.modalWindow() != native;
    // While another window is modal, only a tip whose own window is a panel may appear.
    if (is_behind_modal_window && !dynamic_cast<const platform::Panel*>(native))
        return;
    // Showing a tip again replaces the timer, so its ten seconds start anew.
    m_timer = platform::timer(kShownFor, [this] { hide(); });
    m_clicks = application.addEventMonitor([this](const platform::Event& event) {
        if (event.type == platform::EventType::LeftMouseDown || event.type == platform::EventType::RightMouseDown ||
            event.type == platform::EventType::OtherMouseDown)
            hide();
        return false;
    });
    m_panel->orderFront();
    m_shown = true;
}

void LTooltip::hide()
{
    m_shown = false;
    m_timer.reset();
    m_clicks.reset();
    m_panel->orderOut();
}
