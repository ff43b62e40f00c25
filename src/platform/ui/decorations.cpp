#include "platform/ui/decorations.h"

#include "platform/graphics/canvas.h"
#include "platform/ui/view_qt.h"

#include <QFrame>
#include <QGroupBox>
#include <algorithm>

namespace platform {

namespace {

// Paints itself, but handles no events.
std::unique_ptr<Peer> peerThatPaints(std::unique_ptr<QWidget> widget)
{
    auto peer = std::make_unique<Peer>();
    peer->widget = std::move(widget);
    return peer;
}

class Line : public QFrame {
public:
    Line() { setFrameShadow(Sunken); }

protected:
    void paintEvent(QPaintEvent* event) override
    {
        const QFrame::Shape shape = height() > width() ? VLine : HLine;
        if (frameShape() != shape)
            setFrameShape(shape);
        QFrame::paintEvent(event);
    }
};

} // namespace

GroupBox::GroupBox(const Rect& frame, const std::string& title)
    : View(frame, peerThatPaints(std::make_unique<QGroupBox>(QString::fromStdString(title).replace("&", "&&"))))
{
}

Separator::Separator(const Rect& frame) : View(frame, peerThatPaints(std::make_unique<Line>())) {}

void PictureView::setPicture(const Picture& picture)
{
    m_picture = picture;
    setNeedsDisplay();
}

void PictureView::draw(Canvas& canvas, const Rect&)
{
    const Size size = m_picture.size();
    if (m_picture.isEmpty() || frame().width <= 0 || frame().height <= 0)
        return;
    const double factor = std::min({1.0, frame().width / size.width, frame().height / size.height});
    const Size shown = {size.width * factor, size.height * factor};
    canvas.draw(
        m_picture, {(frame().width - shown.width) / 2, (frame().height - shown.height) / 2, shown.width, shown.height});
}

} // namespace platform
