/*
 * Shows the parts of a dialog that divide or adorn it. GroupBox leaves its drawing to a Qt widget,
 * while Separator and PictureView paint on the canvas and work out their place from their current
 * size at each drawing.
 */
#include "platform/ui/decorations.h"

#include "platform/graphics/canvas.h"
#include "platform/graphics/desktop.h"
#include "platform/ui/view_qt.h"

#include <QGroupBox>
#include <algorithm>
#include <cmath>

namespace platform {

static std::unique_ptr<Peer> makePeer(const std::string& title)
{
    auto peer = std::make_unique<Peer>(); // not native: it paints itself, but handles no events
    // Qt reads a single & as the mark of a shortcut; doubled, "A & B" appears as written.
    peer->widget = std::make_unique<QGroupBox>(QString::fromStdString(title).replace("&", "&&"));
    return peer;
}

GroupBox::GroupBox(const Rect& frame, const std::string& title) : Decoration(frame, makePeer(title)) {}

void Separator::draw(Canvas& canvas, const Rect&)
{
    Color color = desktopColors().windowText;
    color.alpha = 60;
    canvas.setFillColor(color);
    const Rect room = bounds();
    // Rounding down keeps the line on a whole unit: a width of 5 puts it at 2. A square gets a
    // horizontal line.
    if (room.height > room.width)
        canvas.fill({std::floor(room.width / 2), 0, 1, room.height});
    else
        canvas.fill({0, std::floor(room.height / 2), room.width, 1});
}

void PictureView::setPicture(const Picture& picture)
{
    m_picture = picture;
    setNeedsDisplay();
}

void PictureView::draw(Canvas& canvas, const Rect&)
{
    const Size size = m_picture.size();
    // An empty picture must leave here, before its size becomes a divisor.
    if (m_picture.isEmpty() || frame().width <= 0 || frame().height <= 0)
        return;
    // The smaller ratio fits both sides and keeps the proportions. A picture of 200 by 100 in a
    // frame of 100 by 100 gets 0.5, so it is shown as 100 by 50, 25 below the top.
    const double factor = std::min({1.0, frame().width / size.width, frame().height / size.height});
    const Size shown = {size.width * factor, size.height * factor};
    canvas.draw(
        m_picture, {(frame().width - shown.width) / 2, (frame().height - shown.height) / 2, shown.width, shown.height});
}

} // namespace platform
