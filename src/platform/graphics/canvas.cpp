#include "platform/graphics/canvas_qt.h"
#include "platform/graphics/picture_qt.h"

#include <QPainterPath>
#include <algorithm>
#include <cmath>
#include <numeric>

namespace platform {

namespace {

QRectF toQt(const Rect& rect)
{
    return {rect.x, rect.y, rect.width, rect.height};
}
QPointF toQt(Point point)
{
    return {point.x, point.y};
}
QColor toQt(Color color)
{
    return QColor(color.red, color.green, color.blue, color.alpha);
}
QTransform toQt(const Transform& t)
{
    return {t.a, t.b, t.c, t.d, t.tx, t.ty};
}

QPainterPath toQt(const Path& path, FillRule rule = FillRule::EvenOdd)
{
    QPainterPath result;
    result.setFillRule(rule == FillRule::EvenOdd ? Qt::OddEvenFill : Qt::WindingFill);
    for (const Path::Element& element : path.elements()) {
        switch (element.kind) {
        case Path::Kind::Move:
            result.moveTo(toQt(element.end));
            break;
        case Path::Kind::Line:
            result.lineTo(toQt(element.end));
            break;
        case Path::Kind::Curve:
            result.cubicTo(toQt(element.control1), toQt(element.control2), toQt(element.end));
            break;
        case Path::Kind::Close:
            result.closeSubpath();
            break;
        }
    }
    return result;
}

// Qt keeps only the last of several stops at one position, so each moves on by the least that tells it from the one
// before.
QBrush toBrush(QGradient&& gradient, const std::vector<GradientStop>& stops)
{
    constexpr double step = 1e-9;
    const double last = 1 - step * static_cast<double>(stops.size());
    QGradientStops moved;
    double least = 0;
    for (const GradientStop& stop : stops) {
        const double position = std::clamp(stop.position, least, std::max(least, last));
        moved.append({position, toQt(stop.color)});
        least = position + step;
    }
    gradient.setInterpolationMode(QGradient::ComponentInterpolation);
    gradient.setStops(moved);
    return gradient;
}

void fillClip(QPainter& painter, const QBrush& brush)
{
    painter.fillRect(painter.worldTransform().inverted().mapRect(QRectF(painter.viewport())), brush);
}

} // namespace

Canvas::Surface::Surface(const Pixels& pixels) : image(wrapPixels(pixels))
{
    if (image.isNull()) {
        // What is painted then goes to a pixel of our own that nobody sees.
        valid = false;
        image = QImage(1, 1, QImage::Format_ARGB32_Premultiplied);
        image.fill(0);
    }
    own = std::make_unique<QPainter>(&image);
    painter = own.get();
}

Canvas::Surface::Surface(QPainter& painter) : painter(&painter) {}

Canvas::Surface::~Surface()
{
    while (saved > 0)
        restore();
}

void Canvas::Surface::save()
{
    painter->save();
    ++saved;
}

void Canvas::Surface::restore()
{
    if (saved == 0)
        return;
    painter->restore();
    --saved;
}

Canvas canvasOn(QPainter& painter)
{
    return Canvas(std::make_unique<Canvas::Surface>(painter));
}

Canvas::Canvas(const Pixels& pixels) : Canvas(std::make_unique<Surface>(pixels)) {}

Canvas::Canvas(std::unique_ptr<Surface> surface) : m_surface(std::move(surface))
{
    m_surface->save();
    m_surface->painter->setRenderHints(QPainter::Antialiasing | QPainter::SmoothPixmapTransform);
    m_surface->painter->setBrush(Qt::black);
    QPen pen(Qt::black, 1, Qt::SolidLine, Qt::FlatCap, Qt::MiterJoin);
    pen.setMiterLimit(5);
    m_surface->painter->setPen(pen);
}

Canvas::~Canvas() = default;
Canvas::Canvas(Canvas&&) noexcept = default;
Canvas& Canvas::operator=(Canvas&&) noexcept = default;

bool Canvas::isValid() const
{
    return m_surface->valid;
}

void Canvas::save()
{
    m_surface->save();
}

void Canvas::restore()
{
    // The first saved state is the painter's owner's.
    if (m_surface->saved > 1)
        m_surface->restore();
}

void Canvas::setFillColor(Color color)
{
    m_surface->painter->setBrush(toQt(color));
}

void Canvas::setStrokeColor(Color color)
{
    QPen pen = m_surface->painter->pen();
    pen.setColor(toQt(color));
    m_surface->painter->setPen(pen);
}

// A pen's dashes count in widths of its line, ours in units of the canvas.
void Canvas::setLineWidth(double width)
{
    QPen pen = m_surface->painter->pen();
    if (pen.style() == Qt::CustomDashLine && width > 0 && pen.widthF() > 0) {
        const double factor = pen.widthF() / width;
        QList<qreal> dashes = pen.dashPattern();
        for (qreal& length : dashes)
            length *= factor;
        const double offset = pen.dashOffset() * factor;
        pen.setDashPattern(dashes);
        pen.setDashOffset(offset);
    }
    pen.setWidthF(std::max(width, 0.0));
    m_surface->painter->setPen(pen);
}

void Canvas::setDash(std::span<const double> lengths, double phase)
{
    QPen pen = m_surface->painter->pen();
    const double width = pen.widthF() > 0 ? pen.widthF() : 1;
    if (std::accumulate(lengths.begin(), lengths.end(), 0.0) > 0) {
        QList<qreal> dashes;
        for (int round = 0; round < (lengths.size() % 2 ? 2 : 1); ++round)
            for (const double length : lengths)
                dashes.append(length / width);
        pen.setDashPattern(dashes);
        pen.setDashOffset(phase / width);
    } else {
        pen.setStyle(Qt::SolidLine);
    }
    m_surface->painter->setPen(pen);
}

void Canvas::setSquareCaps(bool square)
{
    QPen pen = m_surface->painter->pen();
    pen.setCapStyle(square ? Qt::SquareCap : Qt::FlatCap);
    m_surface->painter->setPen(pen);
}

void Canvas::setAlpha(double alpha)
{
    m_surface->painter->setOpacity(alpha);
}

void Canvas::setAntialiasing(bool smooth)
{
    m_surface->painter->setRenderHint(QPainter::Antialiasing, smooth);
}

Transform Canvas::transform() const
{
    const QTransform& t = m_surface->painter->worldTransform();
    return {t.m11(), t.m12(), t.m21(), t.m22(), t.dx(), t.dy()};
}

void Canvas::setTransform(const Transform& transform)
{
    m_surface->painter->setWorldTransform(toQt(transform));
}

void Canvas::concat(const Transform& transform)
{
    m_surface->painter->setWorldTransform(toQt(transform), true);
}

void Canvas::clip(const Rect& rect)
{
    m_surface->painter->setClipRect(toQt(rect), Qt::IntersectClip);
}

void Canvas::clip(const Path& path, FillRule rule)
{
    m_surface->painter->setClipPath(toQt(path, rule), Qt::IntersectClip);
}

void Canvas::fill(const Rect& rect)
{
    m_surface->painter->fillRect(toQt(rect), m_surface->painter->brush());
}

void Canvas::fill(const Path& path, FillRule rule)
{
    m_surface->painter->fillPath(toQt(path, rule), m_surface->painter->brush());
}

void Canvas::fillEllipse(const Rect& box)
{
    Path path;
    path.addEllipse(box);
    fill(path);
}

void Canvas::stroke(const Path& path)
{
    // To Qt a width of 0 is the thinnest line that can be seen.
    if (m_surface->painter->pen().widthF() > 0)
        m_surface->painter->strokePath(toQt(path), m_surface->painter->pen());
}

void Canvas::strokeRect(const Rect& rect)
{
    Path path;
    path.addRect(rect);
    stroke(path);
}

void Canvas::strokeLine(Point from, Point to)
{
    Path path;
    path.moveTo(from);
    path.lineTo(to);
    stroke(path);
}

void Canvas::paint(const LinearGradient& gradient)
{
    fillClip(*m_surface->painter, toBrush(QLinearGradient(toQt(gradient.start), toQt(gradient.end)), gradient.stops));
}

void Canvas::paint(const RadialGradient& gradient)
{
    if (gradient.radiusX == 0 || gradient.radiusY == 0)
        return;
    std::vector<GradientStop> from_center(gradient.stops.rbegin(), gradient.stops.rend());
    for (GradientStop& stop : from_center)
        stop.position = 1 - stop.position;
    QBrush brush = toBrush(QRadialGradient(0, 0, 1), from_center);
    brush.setTransform(
        QTransform::fromTranslate(gradient.center.x, gradient.center.y).scale(gradient.radiusX, gradient.radiusY));
    fillClip(*m_surface->painter, brush);
}

void Canvas::paintTiles(const Picture& picture, double rotation)
{
    if (picture.isEmpty())
        return;
    const Size size = picture.size();
    QBrush brush(toImage(picture, QSizeF(size.width, size.height).toSize()));
    brush.setTransform(QTransform().rotateRadians(rotation));
    fillClip(*m_surface->painter, brush);
}

void Canvas::clear(const Rect& rect)
{
    QPainter& painter = *m_surface->painter;
    const auto mode = painter.compositionMode();
    painter.setCompositionMode(QPainter::CompositionMode_Clear);
    painter.fillRect(toQt(rect), Qt::transparent);
    painter.setCompositionMode(mode);
}

void Canvas::draw(const Picture& picture, const Rect& target)
{
    const Size size = picture.size();
    draw(picture, target, {0, 0, size.width, size.height});
}

void Canvas::draw(const Picture& picture, const Rect& target, const Rect& source)
{
    if (picture.isEmpty() || target.isEmpty() || source.isEmpty())
        return;
    QPainter& painter = *m_surface->painter;
    const QTransform transform = painter.worldTransform();
    QRectF place = toQt(target);
    double scale_x = std::hypot(transform.m11(), transform.m12());
    double scale_y = std::hypot(transform.m21(), transform.m22());

    // Edges lie on whole pixels where nothing turns: pictures are sharp then, and neighbours meet.
    const bool is_upright = transform.type() <= QTransform::TxScale && transform.m11() > 0 && transform.m22() > 0;
    if (is_upright) {
        const QRectF pixels = transform.mapRect(place);
        place.setCoords(std::round(pixels.left()), std::round(pixels.top()), std::round(pixels.right()),
            std::round(pixels.bottom()));
        scale_x = scale_y = 1;
        painter.setWorldTransform({});
    }

    const Size size = picture.size();
    const QImage image = imageForDrawing(picture,
        {size.width * scale_x * place.width() / source.width, size.height * scale_y * place.height() / source.height});
    const QTransform to_image = QTransform::fromScale(image.width() / size.width, image.height() / size.height);
    painter.drawImage(place, image, to_image.mapRect(toQt(source)));
    painter.setWorldTransform(transform);
}

} // namespace platform
