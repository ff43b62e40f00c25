#pragma once

#include "platform/graphics/geometry.h"
#include "platform/graphics/picture.h"

#include <memory>

namespace platform {

enum class CursorShape {
    Arrow,
    Text,
    PointingHand,
    ResizeLeftRight,
    ResizeUpDown,
    Crosshair,
    OpenHand,
    ClosedHand,
    Forbidden,
};

// A mouse pointer. Main thread only.
class Cursor {
public:
    Cursor(CursorShape shape = CursorShape::Arrow);

    // The hot spot is in points of the picture.
    Cursor(const Picture& picture, Point hotSpot);

    // Shown over all windows of the program from now on, until another is set. With the arrow, views and controls show
    // their own again.
    void set() const;
    static Cursor current();

    // One show ends any number of calls of hide.
    static void hide();
    static void show();
    static bool isHidden();

    bool operator==(const Cursor& other) const;

    struct Look;
    const Look& look() const { return *m_look; }

private:
    std::shared_ptr<const Look> m_look;
};

} // namespace platform
