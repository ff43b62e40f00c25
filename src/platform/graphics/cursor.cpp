/*
 * Keeps one pointer for the whole program and shows it through Qt's override cursor. The chosen
 * cursor and the hidden flag are kept apart, and set, hide and show each change one of them and
 * then call showOverride, which works out from both what Qt should display. So a cursor set while
 * hidden is remembered and appears with the next show. Pictures are turned into pixels only when
 * Qt needs a QCursor.
 */
#include "platform/graphics/cursor_qt.h"
#include "platform/graphics/picture_qt.h"

#include <QGuiApplication>
#include <QPixmap>
#include <QScreen>
#include <algorithm>

namespace platform {

struct Cursor::Look {
    CursorShape shape = CursorShape::Arrow;
    Picture picture;
    Point hot_spot;
};

namespace {

Cursor current_cursor;
bool hidden = false;

Qt::CursorShape toQt(CursorShape shape)
{
    switch (shape) {
    case CursorShape::Arrow:
        return Qt::ArrowCursor;
    case CursorShape::Text:
        return Qt::IBeamCursor;
    case CursorShape::PointingHand:
        return Qt::PointingHandCursor;
    case CursorShape::ResizeLeftRight:
        return Qt::SizeHorCursor;
    case CursorShape::ResizeUpDown:
        return Qt::SizeVerCursor;
    case CursorShape::Crosshair:
        return Qt::CrossCursor;
    case CursorShape::OpenHand:
        return Qt::OpenHandCursor;
    case CursorShape::ClosedHand:
        return Qt::ClosedHandCursor;
    case CursorShape::Forbidden:
        return Qt::ForbiddenCursor;
    }
    return Qt::ArrowCursor;
}

// Never below 1: 144 dpi gives 1.5, while 72 dpi would give 0.75 and is raised to 1. Without any
// screen it is 1 too.
double scaleUnderPointer()
{
    const QScreen* screen = QGuiApplication::screenAt(QCursor::pos());
    if (!screen)
        screen = QGuiApplication::primaryScreen();
    return screen ? std::max(screen->logicalDotsPerInch() / 96, 1.0) : 1.0;
}

// The program keeps one override cursor at most: the pointer that was set, or none to see.
void showOverride()
{
    // Without an application object the choice is only stored; a later set, hide or show applies
    // it.
    if (!qGuiApp)
        return;
    // Compares contents, so any plain arrow counts, not just the initial one. It means no override
    // at all, which lets widgets show their own cursors.
    const bool plain = current_cursor == Cursor();
    if (plain && !hidden) {
        QGuiApplication::restoreOverrideCursor();
        return;
    }
    const QCursor cursor = hidden ? QCursor(Qt::BlankCursor) : toQt(current_cursor);
    // Qt stacks override cursors. Replacing the top one keeps the stack at one entry, so that the
    // single restore above empties it.
    if (QGuiApplication::overrideCursor())
        QGuiApplication::changeOverrideCursor(cursor);
    else
        QGuiApplication::setOverrideCursor(cursor);
}

} // namespace

Cursor::Cursor(CursorShape shape) : m_look(std::make_shared<Look>(Look{shape, {}, {}})) {}

Cursor::Cursor(const Picture& picture, Point hot_spot)
    : m_look(std::make_shared<Look>(Look{CursorShape::Arrow, picture, hot_spot}))
{
}

bool Cursor::operator==(const Cursor& other) const
{
    return m_look->shape == other.m_look->shape && m_look->picture == other.m_look->picture &&
           m_look->hot_spot == other.m_look->hot_spot;
}

void Cursor::set() const
{
    current_cursor = *this;
    showOverride();
}

Cursor Cursor::current()
{
    return current_cursor;
}

void Cursor::hide()
{
    hidden = true;
    showOverride();
}

void Cursor::show()
{
    hidden = false;
    showOverride();
}

bool Cursor::isHidden()
{
    return hidden;
}

QCursor toQt(const Cursor& cursor)
{
    const Cursor::Look& look = cursor.look();
    if (look.picture.isEmpty())
        return toQt(look.shape);
    // Picture and hot spot must grow by the same factor, or clicks would miss the drawn tip. At
    // 1.5 a picture 16 points wide becomes 24 pixels, and a hot spot at 5 lands on 7, as the cast
    // drops the fraction of 7.5.
    const double scale = scaleUnderPointer();
    const Size size = look.picture.size();
    const QImage image = toImage(look.picture, (QSizeF(size.width, size.height) * scale).toSize());
    return QCursor(QPixmap::fromImage(image), static_cast<int>(look.hot_spot.x * scale),
        static_cast<int>(look.hot_spot.y * scale));
}

} // namespace platform
