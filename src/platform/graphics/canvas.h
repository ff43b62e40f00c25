#pragma once

#include "platform/graphics/color.h"
#include "platform/graphics/geometry.h"
#include "platform/graphics/gradient.h"
#include "platform/graphics/path.h"
#include "platform/graphics/picture.h"
#include "platform/graphics/transform.h"

#include <memory>
#include <span>

namespace platform {

// A surface to paint on: a view while it paints, or pixels in memory, on any thread. Coordinates count to the right and
// downwards from the upper left corner. What is painted blends with what is there.
class Canvas {
public:
    // Paints straight into the caller's memory, which outlives the canvas. Rows begin at multiples of four bytes.
    explicit Canvas(const Pixels& pixels);
    ~Canvas();
    Canvas(Canvas&&) noexcept;
    Canvas& operator=(Canvas&&) noexcept;

    // False when the pixels could not be used; everything below then does nothing.
    bool isValid() const;

    // Everything below this line that is set, up to the clip, comes back with restore.
    void save();
    void restore();

    void setFillColor(Color color);
    void setStrokeColor(Color color);
    void setLineWidth(double width);
    void setDash(std::span<const double> lengths, double phase = 0); // none: a solid line
    void setSquareCaps(bool square);                                 // else lines end where they end
    void setAlpha(double alpha);                                     // takes the place of the one before
    void setAntialiasing(bool smooth);

    Transform transform() const;
    void setTransform(const Transform& transform);
    void concat(const Transform& transform); // acts before what is already set
    void translate(double x, double y) { concat(Transform::translation(x, y)); }
    void scale(double x, double y) { concat(Transform::scaling(x, y)); }

    // Only what lies inside the old clip and the new one is painted.
    void clip(const Rect& rect);
    void clip(const Path& path, FillRule rule = FillRule::EvenOdd);

    void fill(const Rect& rect);
    void fill(const Path& path, FillRule rule = FillRule::EvenOdd);
    void fillEllipse(const Rect& box);
    void stroke(const Path& path);
    void strokeRect(const Rect& rect);
    void strokeLine(Point from, Point to);

    // These fill the whole clip.
    void paint(const LinearGradient& gradient);
    void paint(const RadialGradient& gradient); // with a radius of 0: nothing
    void paintTiles(const Picture& picture, double rotation);

    // Makes the pixels transparent.
    void clear(const Rect& rect);

    void draw(const Picture& picture, const Rect& target);
    void draw(const Picture& picture, const Rect& target, const Rect& source); // the source in the picture's points

    struct Surface;
    explicit Canvas(std::unique_ptr<Surface> surface);
    Surface& surface() { return *m_surface; }

private:
    std::unique_ptr<Surface> m_surface;
};

} // namespace platform
